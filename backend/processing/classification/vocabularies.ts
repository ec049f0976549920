import type { ClassificationKind } from '#contract/kit/text-patterns.ts';

/** Where each vocabulary keeps its values, and which record bears which of them. */
export const VOCABULARIES = {
  categories: { values: 'taxonomie_categories', assignments: 'classement_categories', value_id: 'categorie_id' },
  etiquettes: { values: 'etiquettes', assignments: 'classement_etiquettes', value_id: 'etiquette_id' },
} as const satisfies Record<ClassificationKind, object>;

/** A category or a tag. */
export type VocabularyValue = { id: string; label: string };

/** A person set or approved it: nothing but a person takes it off. */
export const IS_PROTECTED = `(provenance = 'manuelle' or approbation is not distinct from 'humaine')`;
