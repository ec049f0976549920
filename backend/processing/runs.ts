import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { ecrire } from '../database/write.ts';
import { add_task, cancel_tasks } from './queue.ts';
import { find_process, ORCHESTRATOR, WHOLE_CHAIN } from './run-plan.ts';

/** The `genre` of the task that carries out a document's run. */
export const DOCUMENT_RUN = 'document_run';

/** The provenance registry's id of the documents table: the `record_table` of a run and of each of its steps. */
export const DOCUMENTS_TABLE = DOCUMENTATION_CELL_PROVENANCE.find(({ table }) => table === 'documents')?.id ?? '';

/** `process_runs.plan` of a document's run. */
export type RunPlan = {
  /** Steps and sub-processes, in running order. */
  processes: string[];
  /** Those of them that a person has chosen one by one. */
  chosen?: string[];
  /** The finished processes, which a resumed run skips. */
  fait: string[];
  /** The text is to be extracted from the original file again. A deposit has just done that, but for scanned pages. */
  reread_file: boolean;
};

const INTERRUPTED = 'WORKER_INTERROMPU_PASSAGE_PERIME';
/** Some pages of the file couldn't be read. The document is `degraded` for as long as it has that text. */
export const PARTIAL_TEXT = 'EXTRACTION_PARTIELLE';
/** As above, because the scan has too many pages or took too long to read. */
export const SCAN_TOO_LONG = 'WORKER_OCR_TROP_LONG';
/** The text of a scan, once recognised, is that of another document. It is processed all the same. */
export const DUPLICATE_TO_CONFIRM = 'DOUBLON_A_CONFIRMER';
const IS_ACTIVE = `status in ('pending', 'running')`;

/** SQL over `documents`: it has passages, and they were cut from its present text. */
export const HAS_WHOLE_PASSAGES = `coalesce(
  (select created_at from documents_chunks where document_id = documents.id and index_chunk = 0) >
    coalesce((select max(created_at) from documents_versions where document_id = documents.id), '-infinity'),
  false)`;

/** With `can_wait`, the run starts only when no other task is due. */
type RunOptions = { processes?: readonly string[]; chosen?: string[]; reread_file?: boolean; can_wait?: true };

/** Queues a run of a document, which becomes `pending`, and returns its id. The document must have no active run. */
export async function open_run(tx: FirmTransaction, document_id: string, options: RunOptions = {}): Promise<string> {
  const { processes = WHOLE_CHAIN, chosen, reread_file = false, can_wait } = options;
  const { company_id, channel, user_id, credential } = tx.identity;
  const plan: RunPlan = { processes: [...processes], chosen, fait: [], reread_file };
  const { id, metadata } = await tx.one<{ id: string; metadata?: object }>(
    `with run as (
       insert into process_runs (company_id, process_code, process_version, record_table, row_id, record_label,
         canal, actor_id, credential, plan, created_at)
       select $2, $3, $4, $5, id, title, $6, $7, $8, $9, clock_timestamp() from documents where id = $1
       returning id
     )
     select run.id, metadata - 'pipeline_interruption_code' as metadata from run, documents where documents.id = $1`,
    [
      ...[document_id, company_id, ORCHESTRATOR, find_process(ORCHESTRATOR)?.current_version, DOCUMENTS_TABLE],
      ...[channel, user_id, credential, plan],
    ],
  );
  await write_status(tx, document_id, { status: 'pending', last_run_id: id, metadata });
  await add_task(tx, { genre: DOCUMENT_RUN, run_id: id, payload: can_wait && { can_wait } });
  return id;
}

/** Which of these documents have a queued or active run. */
export async function documents_in_progress(tx: FirmTransaction, document_ids: string[]): Promise<Set<string>> {
  const runs = await tx.rows<{ row_id: string }>(
    `select row_id from process_runs where row_id = any ($1) and process_code = '${ORCHESTRATOR}' and ${IS_ACTIVE}`,
    [document_ids],
  );
  return new Set(runs.map(({ row_id }) => row_id));
}

/**
 * Ends the active runs of these documents at once, and returns them by document. What they have written stays. A
 * document whose passages still match its text is `processed` again, any other `degraded`.
 */
export async function interrupt_runs(tx: FirmTransaction, document_ids: string[]): Promise<Map<string, string>> {
  const ended = await tx.rows<{ id: string; row_id: string; process_code: string }>(
    `update process_runs set status = 'interrupted', reason_code = $2, finished_at = clock_timestamp()
     where row_id = any ($1) and process_code = any ($3) and ${IS_ACTIVE} returning id, row_id, process_code`,
    [document_ids, INTERRUPTED, [ORCHESTRATOR, ...WHOLE_CHAIN]],
  );
  const runs = new Map(
    ended.filter(({ process_code }) => process_code === ORCHESTRATOR).map(({ row_id, id }) => [row_id, id]),
  );
  if (runs.size === 0) return runs;
  await cancel_tasks(tx, [...runs.values()]);
  const documents = await tx.rows<{ id: string; metadata: object; is_whole: boolean; is_partial: boolean }>(
    `select id, metadata, ${HAS_WHOLE_PASSAGES} as is_whole, unread_pages <> '{}' as is_partial
     from documents where id = any ($1)`,
    [[...runs.keys()]],
  );
  for (const { id, metadata, is_whole, is_partial } of documents) {
    const degraded = { status: 'degraded', metadata: { ...metadata, pipeline_interruption_code: INTERRUPTED } };
    await write_status(tx, id, is_whole ? { status: is_partial ? 'degraded' : 'processed' } : degraded);
  }
  return runs;
}

/** The processing status is recorded as written by the application, never by the person who asked for the run. */
export function write_status(tx: FirmTransaction, document_id: string, values: Record<string, unknown>) {
  return ecrire({ ...tx, identity: { ...tx.identity, channel: 'system' } }, 'documents', document_id, values);
}
