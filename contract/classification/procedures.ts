import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { listed_name, text } from '#contract/kit/text-limits.ts';
import { ClassificationKind, UUID } from '#contract/kit/text-patterns.ts';

/** The arguments of `set_plafond_vocabulaire`, which returns the saved cap. */
export const SetVocabularyCapRequest = closed(() => ({
  /** The id of a declared table, or of one of the firm's own. */
  p_table: text({ min: 1, max: 128 }),
  p_vocabulaire: ClassificationKind,
  p_valeur: z.number(),
}));
export type SetVocabularyCapRequest = z.infer<typeof SetVocabularyCapRequest>;

export const SET_VOCABULARY_CAP_PROCEDURE = define_procedure({
  path: 'set_plafond_vocabulaire',
  request: SetVocabularyCapRequest,
  response: z.int(),
  replaces: true,
});

const LABELS = z.array(listed_name(120)).max(20).nullable();

/** The arguments of `update_document_taxonomy`. Null fields are left unchanged. */
export const UpdateDocumentTaxonomyRequest = closed(() => ({
  p_document_id: UUID,
  p_categories_primary: LABELS,
  p_tags: LABELS,
  p_description: z.string().nullable(),
}));
export type UpdateDocumentTaxonomyRequest = z.infer<typeof UpdateDocumentTaxonomyRequest>;

export const UPDATE_DOCUMENT_TAXONOMY_PROCEDURE = define_procedure({
  path: 'update_document_taxonomy',
  request: UpdateDocumentTaxonomyRequest,
  response: z.null(),
  replaces: true,
});
