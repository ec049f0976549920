import type { ClassificationKind } from '#contract/kit/text-patterns.ts';

/** For each vocabulary, the tables of its values and of their assignments. */
export const VOCABULARIES = {
  categories: { values: 'taxonomie_categories', assignments: 'classement_categories', value_id: 'categorie_id' },
  etiquettes: { values: 'etiquettes', assignments: 'classement_etiquettes', value_id: 'etiquette_id' },
} as const satisfies Record<ClassificationKind, object>;

/** A category or a tag. */
export type VocabularyValue = { id: string; label: string };

/** Set or approved by a person: only a person can remove it. */
export const IS_PROTECTED = `(provenance = 'manuelle' or approbation is not distinct from 'humaine')`;
