/*
 * Turns usage rows and equivalence proposals into the flat rows that the tag tables display. Both
 * row types are inferred from their converters, so changing a returned object changes the type for
 * its users. Missing usage dates are passed on as empty text.
 */
import type { EquivalenceProposal } from '#contract/classification/tag-merges.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { TaxonomyUsageRow } from './taxonomy-usage.ts';

export type TagRow = ReturnType<typeof to_tag_row>;

/** Usage rows carry no tag id, so the label identifies the tag. */
export const to_tag_row = ({ value, doc_count, first_used, last_used }: TaxonomyUsageRow) => ({
  id: value,
  libelle: value,
  doc_count,
  premiere_utilisation: local_time(first_used ?? ''),
  derniere_utilisation: local_time(last_used ?? ''),
});

export type EquivalenceRow = ReturnType<typeof to_equivalence_row>;

export function to_equivalence_row(equivalence: EquivalenceProposal, t: Translate) {
  const { id, alias, canonique, justification, origine, statut, document_id, run_id, process_version } = equivalence;
  // Absent parts are dropped and the rest joined with no separator, so each translated suffix must
  // bring its own spacing. With none present, details is an empty string.
  const suffixes = [
    document_id && t('settings.tags_settings.document_suffix', { id: document_id }),
    run_id && t('settings.tags_settings.passage_suffix', { id: run_id }),
    process_version && t('settings.tags_settings.version_suffix', { version: process_version }),
  ];
  // Any origin other than ia is presented as proposed by a person.
  return {
    id,
    alias,
    target: canonique,
    reason: justification,
    origin: t(origine === 'ia' ? 'settings.tags_settings.proposed_by_ai' : 'settings.tags_settings.proposed_by_person'),
    statut,
    details: suffixes.filter(Boolean).join(''),
  };
}
