/*
 * Builds the columns of a run table from its projection, reads and classifies their cells, and
 * formats costs and statuses for display. A column's key selects its presentation, and that
 * presentation can then redirect which field of the run is read. The last functions turn a table
 * into a reference for reading a record's runs, and set how often a document's status is polled.
 */
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_one_of, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { sql_table_by_regime } from '#renderer/manifest/table-lookups.ts';
import { is_awaiting_processing, type RunStatus } from './process-states.ts';
import { projection_column_descriptors } from './projection-columns.ts';

export const DOCUMENTS_TABLE_DECL = sql_table_by_regime('documents');

const STATUS_POLL_MS = 2500;
const COST_FRACTION_DIGITS = 6;
/**
 * These pass through `normalize_run_status` unchanged. The tuple also supplies its return type, so
 * a status added here widens both the check and the type.
 */
const KEPT_RUN_STATUSES = ['success', 'failed', 'running', 'degraded', 'never_run'] as const;

/** By column key. The column of role "process_name" is the row header. */
export const PROCESS_RUN_PRESENTATION = {
  process_code: 'process_name',
  latest_run_id: 'process_run',
  latest_status: 'process_status',
  status: 'process_status',
  freshness: 'process_freshness',
  channel: 'process_state',
  completeness: 'process_state',
  provenance_state: 'process_state',
  actor: 'process_actor',
  approval: 'process_approval',
  models: 'process_models',
  costs: 'process_costs',
  process_id: 'process_name',
  model: 'process_models',
  run_id: 'process_identifier',
  record: 'process_record',
} as const;

const RUN_CELL_KINDS = {
  target: 'target_reference',
  actor: 'actor_reference',
  approval: 'approval_reference',
  provenance_state: 'origin_state',
  channel: 'channel_state',
  version: 'version_state',
} as const;

export type RunPresentation = (typeof PROCESS_RUN_PRESENTATION)[keyof typeof PROCESS_RUN_PRESENTATION];
export type RunCellKind = (typeof RUN_CELL_KINDS)[keyof typeof RUN_CELL_KINDS] | 'scalar';
export type RunColumn = FieldDescriptor & { presentation?: RunPresentation };
type RunOutcome = { status?: unknown; error_code?: unknown };

export function process_run_columns(projection_id: string): RunColumn[] {
  // The presentation is written onto the descriptor objects that the call returned, not onto
  // copies. A key without an entry gets `presentation: undefined`.
  return projection_column_descriptors(projection_owner(projection_id), projection_id).map((column) =>
    Object.assign(column, { presentation: own_entry(PROCESS_RUN_PRESENTATION, column.key) }),
  );
}

export function run_column_value({ key, presentation }: Pick<RunColumn, 'key' | 'presentation'>, run: Row): unknown {
  // The presentation wins over the key: a `latest_status` column is shown from `run.status`, not
  // from `run.latest_status`.
  if (presentation === 'process_status') return run.status;
  if (presentation === 'process_actor') return run.actor;
  return presentation === 'process_approval' ? run.approval : run[key];
}

export function run_cell_kind({ key }: Pick<RunColumn, 'key'>): RunCellKind {
  return own_entry(RUN_CELL_KINDS, key) ?? 'scalar';
}

export function format_run_cost(
  amount: number,
  currency: string,
  locale: string,
  digits: Intl.NumberFormatOptions = { maximumFractionDigits: COST_FRACTION_DIGITS },
): string {
  try {
    // Six fraction digits keep small amounts visible: 0.0123456 EUR shows 0.012346, where the
    // currency's usual two digits would leave 0.01. In the fallback, 0.5 with the code "credits"
    // becomes "0.5 credits" in an English locale. The fallback reuses `locale` and `digits`, so an
    // invalid value in either still throws.
    return new Intl.NumberFormat(locale, { style: 'currency', currency, ...digits }).format(amount);
  } catch {
    // The formatter refuses a code that is not three letters.
    return `${new Intl.NumberFormat(locale, digits).format(amount)} ${currency}`;
  }
}

export function format_run_costs(costs: readonly { amount: number; currency: string }[], locale: string): string {
  return costs.map(({ amount, currency }) => format_run_cost(amount, currency, locale)).join(' · ');
}

export function normalize_run_status(status: unknown): (typeof KEPT_RUN_STATUSES)[number] | undefined {
  // Both waiting states fold into "running"; a value that is neither one of them nor kept gives
  // undefined.
  if (status === 'pending' || status === 'in_progress') return 'running';
  return is_one_of(KEPT_RUN_STATUSES, status) ? status : undefined;
}

export function is_provider_quota_exhausted(run: RunOutcome | null | undefined): boolean {
  return run?.status === 'failed' && run.error_code === 'PROVIDER_QUOTA_EXHAUSTED';
}

/** The status that the run history shows. */
export function run_display_status(run: RunOutcome): RunStatus {
  // The quota test has to come first, because such a run has the status "failed", which
  // normalizing would keep. A status that is not recognised ends as "not_recorded", whereas
  // "never_run" is kept as it is.
  return is_provider_quota_exhausted(run) ? 'provider_limit' : (normalize_run_status(run.status) ?? 'not_recorded');
}

/** How the runs of one record are asked for. Null when they cannot be read for this table. */
export function record_runs_reference(table_id: string, row_id: string): { table_id: string; row_id: string } | null {
  const declaration = MODULE_MANIFEST.flatMap(({ cell_provenance = [] }) => cell_provenance).find(
    ({ table }) => table === table_id,
  );
  // The reference carries the declaration's own id, which may differ from the table name that was
  // searched for. Only the first declaration that matches the table is considered.
  return declaration?.read?.record_runs === 'document' ? { table_id: declaration.id, row_id } : null;
}

/** The `refetchInterval` of a document's status: it is polled until its processing ends. */
export function actions_status_refetch_interval(query: { state: { data?: { status?: string | null } | null } }) {
  // While processing is awaited the status is fetched every 2.5 seconds; false stops the polling.
  return is_awaiting_processing(query.state.data?.status) ? STATUS_POLL_MS : false;
}
