/*
 * Answers three questions about where cell values come from: the current values of chosen cells,
 * the versions of one cell, and what a process run wrote. Each reader queries
 * cell_value_provenance in the caller's transaction, checks that the records are still found, and
 * turns rows into cells with to_cell. The runs behind the cells are then loaded by read_runs and
 * returned keyed by id. Values pass two filters on the way out: shown_value judges each one alone,
 * and within_budget limits their total size.
 */
import type {
  CellProvenanceRead,
  CellProvenanceRequest,
  CellProvenanceTarget,
  ProvenanceCell,
} from '#contract/workspace/cell-provenance.ts';
import { PROVENANCE_LIMITS } from '#contract/workspace/provenance-fields.ts';
import type { Channel, FirmTransaction } from '../../../database/transaction.ts';
import { actor_reference, EMPTY_ANSWER, existing_rows, reference, take_page } from './answer.ts';
import { read_runs } from './runs.ts';

type Asked<M extends CellProvenanceRequest['mode']> = Extract<CellProvenanceRequest, { mode: M }>;

/** One version of a value, as it was kept when it was written. */
type CellEvent = CellProvenanceTarget & {
  id: string;
  version: number;
  value: unknown;
  value_state: ProvenanceCell['value_state'];
  canal: Channel;
  actor_id: string | null;
  credential: string | null;
  run_id: string | null;
  audit_id: string | null;
  human: boolean;
  current: boolean;
  created_at: string;
};

/** The current values of the given cells. A cell of an existing record without history has never had a value. */
export async function read_current(tx: FirmTransaction, request: Asked<'current'>): Promise<CellProvenanceRead> {
  const { targets, include_human } = request;
  const events = await tx.rows<CellEvent>(
    'select * from cell_value_provenance where current and row_id = any ($1) and field_id = any ($2)',
    [targets.map(({ row_id }) => row_id), targets.map(({ field_id }) => field_id)],
  );
  // Row ids and field ids are matched separately in the query, so it can return cells that were
  // not asked for: targets (r1, f1) and (r2, f2) also fetch (r1, f2). Looking events up by the
  // full key, table included, leaves those out.
  const by_key = new Map(events.map((event) => [key_of(event), event]));
  const records = await existing_records(tx, targets);
  // Targets whose record is not found are dropped here; otherwise they would pass for cells that
  // were never written.
  const asked = targets.filter((target) => records.has(record_key(target)));
  const cells = asked.map((target) => {
    const event = by_key.get(key_of(target));
    return event ? to_cell(event, include_human) : never_written(target);
  });
  // Duplicate targets stay in both lists, so the lengths can be compared directly: three targets
  // with one record gone leave two, which is 'partial'.
  const completeness = asked.length === targets.length ? 'complete' : 'partial';
  return { ...(await with_runs(tx, cells)), mode: 'current', completeness };
}

/** The versions of one cell, the latest first. */
export async function read_history(tx: FirmTransaction, request: Asked<'history'>): Promise<CellProvenanceRead> {
  const { target, limit, cursor = null, include_human } = request;
  const records = await existing_records(tx, [target]);
  // Without this check a missing record would look like an existing cell with an empty history.
  if (records.size === 0) return { ...EMPTY_ANSWER, mode: 'history', resource: 'unavailable' };
  // The cursor is an event id whose version is looked up in the subquery. An id that matches
  // nothing gives a null comparison, hence no rows rather than the first page again.
  const events = await tx.rows<CellEvent>(
    `select * from cell_value_provenance
     where table_id = $1 and row_id = $2 and field_id = $3
       and ($4::uuid is null or version < (select version from cell_value_provenance where id = $4))
     order by version desc limit $5`,
    [target.table_id, target.row_id, target.field_id, cursor, limit + 1],
  );
  const { page, next_cursor } = take_page(events, limit);
  const cells = page.map((event) => to_cell(event, include_human));
  return { ...(await with_runs(tx, cells)), mode: 'history', next_cursor };
}

/** What a run wrote, its steps included. */
export async function read_run(tx: FirmTransaction, request: Asked<'run'>): Promise<CellProvenanceRead> {
  const { process_run_id, limit, cursor = null, include_human } = request;
  // Takes the run and its direct steps only, not steps of steps. A run without a parent sorts
  // before its steps because of `nulls first`, and read_runs keeps this order.
  const steps = await tx.rows<{ id: string }>(
    'select id from process_runs where id = $1 or parent_run_id = $1 order by parent_run_id nulls first, created_at, id',
    [process_run_id],
  );
  if (steps.length === 0) return { ...EMPTY_ANSWER, mode: 'run', resource: 'unavailable' };
  const ids = steps.map(({ id }) => id);
  // The cursor is compared on the same three columns as the sort. Changing one without the other
  // would make pages skip or repeat events.
  const events = await tx.rows<CellEvent>(
    `select * from cell_value_provenance
     where run_id = any ($1) and ($2::uuid is null or (row_id, field_id, version) > (
       select row_id, field_id, version from cell_value_provenance where id = $2
     ))
     order by row_id, field_id, version limit $3`,
    [ids, cursor, limit + 1],
  );
  const { page, next_cursor } = take_page(events, limit);
  // Records are checked after the page is cut, so the cursor still follows the stored events. A
  // page can therefore hold fewer cells than the limit, even none, while later pages still have
  // some.
  const records = await existing_records(tx, page);
  const visible = page.filter((event) => records.has(record_key(event)));
  const run_rows = await read_runs(tx, steps);
  return {
    ...EMPTY_ANSWER,
    mode: 'run',
    cells: within_budget(visible.map((event) => to_cell(event, include_human))),
    runs: Object.fromEntries(run_rows.map((run) => [run.id, run])),
    run_rows,
    next_cursor,
  };
}

async function with_runs(tx: FirmTransaction, cells: ProvenanceCell[]) {
  // flatMap keeps an id as one element and drops the empty arrays. Several cells may share a run,
  // so the ids are made unique before the runs are read.
  const ids = cells.flatMap(({ process_run }) => (process_run.state === 'available' ? process_run.id : []));
  const runs = await read_runs(
    tx,
    [...new Set(ids)].map((id) => ({ id })),
  );
  return { ...EMPTY_ANSWER, cells: within_budget(cells), runs: Object.fromEntries(runs.map((run) => [run.id, run])) };
}

type RecordRef = Pick<CellProvenanceTarget, 'table_id' | 'row_id'>;

/**
 * Both keys are lower-cased so that an id sent in capitals still matches the database's spelling.
 * Compare records and cells through these functions, not by their raw ids.
 */
const record_key = ({ table_id, row_id }: RecordRef) => `${table_id} ${row_id}`.toLowerCase();
const key_of = (target: CellProvenanceTarget) => `${record_key(target)} ${target.field_id.toLowerCase()}`;

/**
 * Looks records up table by table, one existing_rows call for each distinct table id, and returns
 * record_key strings. An empty list makes no call and gives an empty set.
 */
async function existing_records(tx: FirmTransaction, records: RecordRef[]): Promise<Set<string>> {
  const found = new Set<string>();
  for (const table_id of new Set(records.map((record) => record.table_id))) {
    const ids = records.filter((record) => record.table_id === table_id).map(({ row_id }) => row_id);
    for (const row_id of await existing_rows(tx, table_id, ids)) found.add(record_key({ table_id, row_id }));
  }
  return found;
}

const UNKNOWN = { state: 'unavailable' } as const;

/**
 * Stands in for an event that does not exist: nothing can be referenced, yet the cell counts as
 * current because having no value is its present state.
 */
function never_written({ table_id, row_id, field_id }: CellProvenanceTarget): ProvenanceCell {
  return {
    target: { table_id, row_id, field_id },
    provenance_state: 'not_applicable',
    value_state: 'not_included',
    version: null,
    event_id: null,
    written_at: null,
    channel: null,
    actor: UNKNOWN,
    credential: UNKNOWN,
    process_run: UNKNOWN,
    audit: UNKNOWN,
    approval: UNKNOWN,
    current: true,
  };
}

/**
 * The `human` key is absent, not false, unless it was asked for. Approval is unavailable for each
 * cell because an event carries nothing about it.
 */
function to_cell(event: CellEvent, include_human = false): ProvenanceCell {
  const { table_id, row_id, field_id } = event;
  return {
    target: { table_id, row_id, field_id },
    provenance_state: 'known',
    ...shown_value(event),
    version: event.version,
    event_id: event.id,
    written_at: event.created_at,
    ...(include_human && { human: event.human }),
    channel: event.canal,
    actor: actor_reference(event.canal, event.actor_id),
    credential: reference(event.credential),
    process_run: reference(event.run_id),
    audit: reference(event.audit_id),
    approval: UNKNOWN,
    current: event.current,
  };
}

type ShownValue = Pick<ProvenanceCell, 'value' | 'value_state'>;
const NOT_SHOWN = { value_state: 'not_included' } as const;

/**
 * A value is shown whole or not at all; nothing is truncated. One object or overlong string inside
 * an array hides the whole array, while an empty array is shown.
 */
function shown_value({ value, value_state }: CellEvent): ShownValue {
  if (value_state === 'not_included') return NOT_SHOWN;
  if (is_scalar(value)) return { value, value_state };
  return Array.isArray(value) && value.every(is_scalar) ? { value, value_state } : NOT_SHOWN;
}

function is_scalar(value: unknown): value is string | number | boolean | null {
  if (typeof value === 'string') return value.length <= PROVENANCE_LIMITS.preview;
  return value === null || typeof value === 'number' || typeof value === 'boolean';
}

/** Values may take half of the response's size limit; the rest is for their authors. */
const VALUE_BYTES = PROVENANCE_LIMITS.response_bytes / 2;

/**
 * Earlier cells have priority, and hidden values still count towards the total, so every cell
 * after the first excess loses its value too. With a budget of 100 bytes, values of 60, 50 and 10
 * bytes bring the sum to 60, 110 and 120: only the first is shown. Sizes are bytes of the JSON
 * text, and a cell without a value counts as `null`, 4 bytes.
 */
function within_budget(cells: ProvenanceCell[]): ProvenanceCell[] {
  let spent = 0;
  return cells.map((cell) => {
    spent += Buffer.byteLength(JSON.stringify(cell.value ?? null));
    if (spent <= VALUE_BYTES) return cell;
    // NOT_SHOWN only replaces the state, so the value itself has to be taken out separately.
    const { value: _, ...without_value } = cell;
    return { ...without_value, ...NOT_SHOWN };
  });
}
