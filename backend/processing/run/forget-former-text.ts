import type { FirmTransaction } from '../../database/transaction.ts';
import { IS_PROTECTED, VOCABULARIES } from '../classification/vocabularies.ts';
import { date_changes, date_finder } from './dating.ts';
import { change_document, is_set_by_person, is_written_by_run } from './document-values.ts';

const NOTHING_EXTRACTED = {
  themes: undefined,
  summary: undefined,
  summary_excerpt: undefined,
  description: undefined,
  description_excerpt: undefined,
};

/**
 * Takes off what runs have read in a document's former text, proposals that wait for approval included: the next run may
 * have no model, or find nothing to put in their place. What people and assistants entered or approved stays. A date that is
 * kept counts as found by no process, so that any date of the new text replaces it.
 */
export async function forget_former_text(tx: FirmTransaction, document_id: string, keeps_date: boolean): Promise<void> {
  // Recorded as written by the application, not by the person who replaced the text.
  const as_system = { ...tx, identity: { ...tx.identity, channel: 'system' as const } };
  await change_document(as_system, document_id, (stored) => {
    const finder = is_set_by_person(stored, 'document_date') ? undefined : date_finder(stored);
    const { semantic_extract, ...no_date } = finder ? date_changes(undefined, finder) : {};
    return {
      ...(!keeps_date && no_date),
      ...(is_written_by_run(stored, 'themes') && { themes: [] }),
      ...(is_written_by_run(stored, 'description') && { description: null }),
      ...(is_written_by_run(stored, 'summary') && { metadata: { summary: undefined } }),
      semantic_extract: { ...NOTHING_EXTRACTED, ...semantic_extract },
    };
  });
  for (const { assignments } of Object.values(VOCABULARIES)) {
    await tx.run(
      `delete from ${assignments}
       where noeud_id = $1 and run_id is not null and recu_id is null and not ${IS_PROTECTED}`,
      [document_id],
    );
  }
}
