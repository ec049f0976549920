import { randomUUID } from 'node:crypto';
import { DATE_REDETECT_CALL, type DateRedetectRequest } from '#contract/documents/versions-and-lots.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { ask_date, type DateProposal } from '../../processing/run/date-by-model.ts';
import { type DatingProcess, date_changes, is_date_protected } from '../../processing/run/dating.ts';
import { change_document, read_stored } from '../../processing/run/document-values.ts';
import { decided_date } from '../../processing/run/find-notice.ts';
import { WRITTEN_LENGTHS } from '../../processing/run/written-dates.ts';
import { find_process } from '../../processing/run-plan.ts';
import { DOCUMENTS_TABLE } from '../../processing/runs.ts';
import { KNOWN_DATE } from '../../processing/search/document-filters.ts';
import { reader_of } from '../../processing/work-on-text.ts';
import { open_model } from '../../providers/model-access.ts';
import { relaunch_refusal } from './relaunch-plan.ts';

type Detection = DateProposal & {
  process_id: DatingProcess;
  run_id: string;
  started_at: string;
  replaced_date: string | null;
};

/** Looks for a document's date again, at once: by its wording first, then by the model if there is one. */
export const redetect_date = define_operation({
  ...DATE_REDETECT_CALL,
  when: (body) => 'redetect_date' in body,
  rights: 'member',
  action: 'redetect_document_date',
})
  .prepare(async ({ request, identity, backend, transact }): Promise<Detection> => {
    const { document_id } = request;
    const started_at = new Date().toISOString();
    const { markdown, known_date: replaced_date } = await transact((tx) => read_datable(tx, request));
    const run = { run_id: randomUUID(), started_at, replaced_date };
    const read = reader_of(markdown, { firm: identity.company_id });
    const found = decided_date(await read('find_notice'));
    if (found) return { ...run, process_id: 'datation_auteurs', motif: 'applique', found };

    const model = await transact((tx) => open_model(tx, backend.secrets, 'date_par_modele', 'llm'));
    if (!model) return { ...run, process_id: 'datation_auteurs', motif: 'aucune_date_detectee' };
    if (identity.role !== 'admin') throw relaunch_refusal('MODEL_PROCESS_MEMBER_ONLY');
    const use = { transact, source: 'document_date_detect' as const, document_id, run_id: run.run_id };
    return { ...run, process_id: 'date_par_modele', ...(await ask_date(model, use, read)) };
  })
  .run(async ({ request, tx, prepared: { found, motif, process_id, run_id, started_at, replaced_date } }) => {
    const { document_id } = request;
    const stored = await read_datable(tx, request);
    const { title, known_date, date_source } = stored;
    if (known_date !== replaced_date && is_date_protected(stored)) {
      throw refuse('content_conflict', 'Quelqu’un vient de modifier la date de ce document : elle reste telle quelle.');
    }
    const { channel, user_id, credential } = tx.identity;
    await tx.insert('process_runs', {
      id: run_id,
      process_code: process_id,
      process_version: find_process(process_id)?.current_version,
      record_table: DOCUMENTS_TABLE,
      row_id: document_id,
      record_label: title,
      metrics: { motif },
      canal: channel,
      actor_id: user_id,
      credential,
      status: 'success',
      started_at,
      finished_at: new Date().toISOString(),
    });
    // Records the date as found by the process, not as entered by the person who asked for it.
    const as_process = { ...tx, identity: { ...tx.identity, channel: 'system' as const, run_id } };
    if (found) await change_document(as_process, document_id, () => date_changes(found, process_id));
    return {
      document_id,
      motif,
      applique: found !== undefined,
      date_detectee: found?.date.slice(0, WRITTEN_LENGTHS[found.precision]) ?? null,
      date_precedente: known_date,
      source_precedente: date_source,
      ecrasement: found !== undefined && known_date !== null,
    };
  });

async function read_datable(tx: FirmTransaction, { document_id, ecraser_date_saisie }: DateRedetectRequest) {
  const document = await tx.row<{ markdown: string | null; deleted_at: string | null; known_date: string | null }>(
    `select content_markdown as markdown, deleted_at, ${KNOWN_DATE} as known_date from documents where id = $1`,
    [document_id],
  );
  if (!document) throw refuse('not_found', 'Ce document n’existe plus.');
  if (document.deleted_at) throw relaunch_refusal('DOCUMENT_IN_TRASH');
  if (document.markdown === null) throw relaunch_refusal('RELANCE_ENVOI_REQUIS');
  const stored = await read_stored(tx, document_id);
  if (stored.document_date !== null && is_date_protected(stored) && !ecraser_date_saisie) {
    throw refuse('refus_metier', 'La date de ce document a été saisie par une personne : confirmez son remplacement.');
  }
  return { ...stored, markdown: document.markdown, known_date: document.known_date };
}
