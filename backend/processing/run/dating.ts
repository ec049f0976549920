import { survey_of } from './chunking.ts';
import { change_document, is_set_by_person, type StoredDocument } from './document-values.ts';
import type { Process } from './process.ts';
import type { DetectedDate } from './written-dates.ts';

export type DatingProcess = 'datation_auteurs' | 'date_par_modele';

/** A person has set or cleared the date, or nobody knows where it comes from. */
export const is_date_protected = (stored: StoredDocument) =>
  is_set_by_person(stored, 'document_date') || (stored.document_date !== null && stored.date_source !== 'llm');

/** The process that found the document's present date, if one did. */
export const date_finder = ({ date_source, semantic_extract }: StoredDocument): DatingProcess | undefined =>
  date_source === 'llm' ? Object(semantic_extract['detected_date']).process_id : undefined;

/** The changes that give a document a detected date, or take it off. */
export const date_changes = (found: DetectedDate | undefined, process_id: DatingProcess) => ({
  document_date: found?.date ?? null,
  document_date_precision: found?.precision ?? null,
  date_source: found ? 'llm' : null,
  semantic_extract: { detected_date: found && { ...found, process_id } },
});

/** Dates and authors, by their wording alone. A date that it found earlier goes when it no longer finds one. */
export const datation_auteurs: Process = async (run) => {
  const { notice, date: found } = await survey_of(run);
  return {
    metrics: { dates: notice.datation.length, auteurs: notice.relations.length },
    save: (tx) =>
      change_document(tx, run.document.id, (stored) => {
        const is_concerned = found !== undefined || date_finder(stored) === 'datation_auteurs';
        const dating = is_concerned && !is_date_protected(stored) && date_changes(found, 'datation_auteurs');
        return { metadata: { notice }, ...dating };
      }),
  };
};
