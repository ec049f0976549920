import type { IngestDocumentResult } from '#contract/documents/ingest.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import type { IngestPayload } from '../data/ingest-client.ts';
import type { ImportRow } from './import-rows.ts';

export const TEXT_IMPORT_CONCURRENCY = 3;
export const FILE_IMPORT_CONCURRENCY = 1;

export type SendResult = CallResult<IngestDocumentResult>;
export type SendRow = (payload: IngestPayload, row: ImportRow) => Promise<SendResult>;

type RowWorker = (row: ImportRow) => Promise<void>;

const is_text = ({ nature }: ImportRow) => nature === 'texte';

/** Runs the rows in order, `size` at a time. One row's failure never stops the others. */
async function run_worker_pool(rows: readonly ImportRow[], run: RowWorker, size: number, should_stop: () => boolean) {
  const waiting = rows.values();
  async function work() {
    for (const row of waiting) {
      if (should_stop()) return;
      await run(row).catch((error: unknown) => console.error('LOT_IMPORT_TRAITEMENT', row.cle, error));
    }
  }
  await Promise.all(Array.from({ length: size }, work));
}

/** Texts and files have separate pools, so that a slow extraction never holds the texts back. */
export async function process_lot_items(rows: readonly ImportRow[], run: RowWorker, should_stop: () => boolean) {
  const files = rows.filter((row) => !is_text(row));
  await Promise.all([
    run_worker_pool(rows.filter(is_text), run, TEXT_IMPORT_CONCURRENCY, should_stop),
    run_worker_pool(files, run, FILE_IMPORT_CONCURRENCY, should_stop),
  ]);
}

/** Limits the sends under way, whichever batch or retry they belong to. */
export function create_send_gate() {
  const [texts, files] = [create_slots(TEXT_IMPORT_CONCURRENCY), create_slots(FILE_IMPORT_CONCURRENCY)];
  return <Result>(row: ImportRow, send: () => Promise<Result>) => (is_text(row) ? texts : files)(send);
}

function create_slots(count: number) {
  let free = count;
  const waiting: (() => void)[] = [];
  return async <Result>(task: () => Promise<Result>): Promise<Result> => {
    if (free > 0) free -= 1;
    else await new Promise<void>((admit) => waiting.push(admit));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else free += 1;
    }
  };
}

/** The result for a send function that threw. `fetch` throws a `TypeError` when it reaches no server. */
export function thrown_send_result(failure: unknown): SendResult {
  const is_transport = failure instanceof TypeError && /fetch|network|load failed/i.test(failure.message);
  return is_transport
    ? capability_failure('network_error', 'documentation.documentation_home.ingestion_service_interrupted')
    : capability_failure('internal_error', 'documentation.documentation_home.ingest_send_failed');
}
