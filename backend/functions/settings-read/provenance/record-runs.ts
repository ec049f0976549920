/*
 * Reads process runs from the side of the records they worked on: a filtered list across records,
 * the runs of one record, and the last run of each process for many records. The two paged readers
 * select ids with newest_first, cut the page with take_page and let read_runs fill it in. The
 * state of each process comes from read_latest instead, so it does not depend on a page. Where a
 * table is given, keeps_runs is asked first, and a table without runs is answered as 'unsupported'
 * before any query.
 */
import type {
  CellProvenanceRead,
  CellProvenanceRequest,
  RecordsLatestRead,
  RunsRead,
} from '#contract/workspace/cell-provenance.ts';
import type { LatestProcessRun, RecordRun } from '#contract/workspace/process-runs.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { declared_table, EMPTY_ANSWER, existing_rows, take_page } from './answer.ts';
import { CURRENT_VERSIONS, freshness_of } from './process-versions.ts';
import { newest_first, type RunStatus, read_runs, shown_status } from './runs.ts';

type Asked<M extends CellProvenanceRequest['mode']> = Extract<CellProvenanceRequest, { mode: M }>;

/**
 * `record_table` is the table as the run stored it; it is resolved through declared_table before
 * it is returned.
 */
type RecordRef = { id: string; record_table: string; row_id: string; label: string | null };

/** The runs of all records, filtered; each with the record that it worked on. */
export async function read_filtered_runs(tx: FirmTransaction, request: Asked<'runs'>): Promise<RunsRead> {
  const { records = null, process_id = null, from = null, to = null, limit, cursor = null } = request;
  // A null parameter switches its filter off, but an empty `records` array is not null and matches
  // nothing. Both time bounds are inclusive. A document's present title takes precedence over the
  // label kept with the run.
  const found = await tx.rows<RecordRef>(
    `select run.id, run.record_table, run.row_id, coalesce(documents.title, run.record_label) as label
     from process_runs as run left join documents on documents.id = run.row_id
     where run.row_id is not null and run.record_table is not null
       and ($1::uuid[] is null or run.row_id = any ($1)) and ($2::text is null or run.process_code = $2)
       and ($3::timestamptz is null or run.created_at >= $3) and ($4::timestamptz is null or run.created_at <= $4)
       and ${newest_first('run', '$5')} limit $6`,
    [records, process_id, from, to, cursor, limit + 1],
  );
  const { page, next_cursor } = take_page(found, limit);
  const runs = await read_runs(tx, page);
  // Runs whose table is not declared are dropped after the page is cut, so a page may be shorter
  // than the limit while its cursor stays right. `runs` is built from the remaining rows so that
  // both agree.
  const run_rows = runs.flatMap((run): RecordRun[] => {
    const record = page.find(({ id }) => id === run.id);
    const table = record && declared_table(record.record_table)?.table;
    return table ? [{ ...run, record: { table, row_id: record.row_id, label: record.label } }] : [];
  });
  return {
    ...EMPTY_ANSWER,
    mode: 'runs',
    cells: [],
    execution: [],
    runs: Object.fromEntries(run_rows.map((run) => [run.id, run])),
    run_rows,
    next_cursor,
    completeness: 'unknown',
    history_completeness: 'unknown',
    resource: 'available',
  };
}

/** The runs of one record, and the state of each of its processes. */
export async function read_record_runs(
  tx: FirmTransaction,
  request: Asked<'record_runs'>,
): Promise<CellProvenanceRead> {
  const { record, limit, cursor = null } = request;
  if (!keeps_runs(record.table_id)) return { ...EMPTY_ANSWER, mode: 'record_runs', resource: 'unsupported' };
  const records = await existing_rows(tx, record.table_id, [record.row_id]);
  // An empty list of runs would otherwise hide the difference between a record that is gone and
  // one that no process has worked on.
  if (records.size === 0) return { ...EMPTY_ANSWER, mode: 'record_runs', resource: 'unavailable' };

  const found = await tx.rows<{ id: string }>(
    `select run.id from process_runs as run where run.row_id = $1 and ${newest_first('run', '$2')} limit $3`,
    [record.row_id, cursor, limit + 1],
  );
  const { page, next_cursor } = take_page(found, limit);
  const run_rows = await read_runs(tx, page);
  // Taken from all runs of the record, not from `run_rows`: a process whose last run is on another
  // page still appears, and the states do not change with the cursor.
  const latest = await read_latest(tx, [record.row_id]);
  return {
    ...EMPTY_ANSWER,
    mode: 'record_runs',
    runs: Object.fromEntries(run_rows.map((run) => [run.id, run])),
    run_rows,
    execution: latest.map(({ process_code, latest_run_id, latest_status, latest_version }) => ({
      process_code,
      latest_run_id,
      latest_status,
      latest_version,
      current_version: CURRENT_VERSIONS.get(process_code) ?? null,
      freshness: freshness_of(process_code, latest_version),
      completeness: 'complete',
    })),
    next_cursor,
  };
}

/** The last run of each process for many rows at once; rows without any are left out. */
export async function read_records_latest(
  tx: FirmTransaction,
  { table_id, row_ids }: Asked<'records_latest'>,
): Promise<RecordsLatestRead> {
  const is_supported = keeps_runs(table_id);
  const latest = is_supported ? [...(await read_latest(tx, row_ids)), ...(await read_failed_uploads(tx, row_ids))] : [];
  const records = new Map<string, LatestProcessRun[]>();
  // Gathers the rows by record, in the order the queries return them and not in that of `row_ids`.
  // Failed uploads were appended last, so they follow the runs of the same record.
  for (const { row_id, ...run } of latest) records.set(row_id, [...(records.get(row_id) ?? []), run]);
  return {
    ...EMPTY_ANSWER,
    mode: 'records_latest',
    cells: [],
    run_rows: [],
    execution: [],
    records: [...records].map(([row_id, processes]) => ({ row_id, processes })),
    current_versions: Object.fromEntries(CURRENT_VERSIONS),
    resource: is_supported ? 'available' : 'unsupported',
  };
}

/** A file that was refused or never came has no run. Its reason stands with the process that would have read it. */
async function read_failed_uploads(tx: FirmTransaction, row_ids: string[]) {
  // An upload that failed without a code is left out, since the code is the reason to be shown.
  const uploads = await tx.rows<{ row_id: string; reason_code: string; completed_at: string }>(
    `select document_id as row_id, code as reason_code, vu_le as completed_at from envois_reserves
     where document_id = any ($1) and etat = 'echec' and code is not null`,
    [row_ids],
  );
  // With no run to point to, the document's own id fills `latest_run_id`. The process's current
  // version is used as the latest one.
  return uploads.map((upload) => ({
    ...upload,
    process_code: UPLOAD_PROCESS,
    latest_run_id: upload.row_id,
    latest_status: 'failed' as const,
    latest_version: CURRENT_VERSIONS.get(UPLOAD_PROCESS) ?? null,
    degraded: false,
  }));
}

const UPLOAD_PROCESS = 'source_extraction';

/**
 * Optional chaining makes an undeclared table, or one without `read`, count as not keeping runs.
 */
const keeps_runs = (table_id: string) => declared_table(table_id)?.read?.record_runs === 'document';

/**
 * The row as the query returns it, with the stored status and nulls; read_latest turns it into the
 * contract's form.
 */
type LatestRow = Omit<LatestProcessRun, 'latest_status' | 'degraded' | 'started_at' | 'reason_code'> & {
  row_id: string;
  status: RunStatus;
  started_at: string | null;
  reason_code: string | null;
};

async function read_latest(tx: FirmTransaction, row_ids: string[]): Promise<(LatestProcessRun & { row_id: string })[]> {
  // `distinct on` keeps the first row of each group, so the sort must begin with the same two
  // columns and then put the newest run first: a failure at 9:00 followed by a success at 10:00
  // gives the success. Only the leading code of a reason is taken: 'TIMEOUT: after 30 s' becomes
  // 'TIMEOUT', and a text starting in lower case becomes null.
  const rows = await tx.rows<LatestRow>(
    `select distinct on (row_id, process_code) row_id, process_code, id as latest_run_id, status,
       process_version as latest_version, started_at, finished_at as completed_at,
       substring(reason_code from '^[A-Z][A-Z0-9_]{2,80}') as reason_code
     from process_runs where row_id = any ($1) order by row_id, process_code, created_at desc, id desc`,
    [row_ids],
  );
  // shown_status reports a degraded run as a success, so `degraded` keeps the difference. A null
  // start or reason is left out instead of being returned as null.
  return rows.map(({ status, started_at, reason_code, ...run }) => ({
    ...run,
    latest_status: shown_status(status),
    degraded: status === 'degraded',
    ...(started_at && { started_at }),
    ...(reason_code && { reason_code }),
  }));
}
