import { z } from 'zod';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_activity } from '#renderer/app/clients/documents-read.ts';
import {
  type CallResult,
  CapabilityError,
  type CapabilityErrorInfo,
  new_capability_error,
} from '#renderer/app/errors/capability-error.ts';
import { is_technical_message } from '#renderer/app/errors/error-codes.ts';
import { read_invoke_error_body } from '#renderer/app/errors/invoke-errors.ts';
import { is_awaiting_processing, is_current_run } from '#renderer/core/processes/process-states.ts';

export const RECENT_OPERATIONS_LIMIT = 50;
const BUSY_POLL_MS = 3000;
const IDLE_POLL_MS = 30_000;

const ProcessIssue = z.object({
  process_id: z.string(),
  status: z.enum(['failed', 'degraded']),
  reason_code: z.string().regex(/^[A-Z][A-Z0-9_]{2,80}$/),
});

/** One processing of one document. Once the document is purged, its id, title and status are null. */
export const OperationRun = z.object({
  run_id: z.string(),
  document_id: z.string().nullable(),
  title: z.string().nullable(),
  status: z.string().nullable(),
  deleted_at: z.string().nullable(),
  started_at: z.string(),
  finished_at: z.string().nullable(),
  is_terminal: z.boolean(),
  is_failed: z.boolean(),
  is_current_run: z.boolean().optional(),
  process_issues: z.array(ProcessIssue).max(10).optional(),
});
export type OperationRun = z.infer<typeof OperationRun>;

export async function list_recent_operations(limit = RECENT_OPERATIONS_LIMIT): Promise<CallResult<OperationRun[]>> {
  try {
    return { ok: true, value: z.array(OperationRun).parse(await read_activity('operations', limit)) };
  } catch (error) {
    return { ok: false, error: await read_failure(error) };
  }
}

async function read_failure(error: unknown): Promise<CapabilityErrorInfo> {
  if (error instanceof z.ZodError) {
    const invalid = new_capability_error('internal_error', '', 'app.operations.invalid_response');
    return Object.assign(invalid, { details: error.issues });
  }
  const { code, message } = (await read_invoke_error_body(error)) ?? {};
  const is_forbidden = code === '42501' || code === 'no_tenant';
  const error_code = is_forbidden ? 'no_tenant' : 'internal_error';
  if (typeof message === 'string' && message !== '' && !is_technical_message(message))
    return { code: error_code, message };
  return new_capability_error(error_code, '', is_forbidden ? 'app.operations.forbidden' : 'app.operations.read_failed');
}

export async function fetch_recent_operations(): Promise<OperationRun[]> {
  const result = await list_recent_operations();
  if (!result.ok) throw new CapabilityError(result.error);
  return result.value;
}

function operations_poll_interval(runs: readonly OperationRun[] = []): number {
  return runs.some(({ status }) => is_awaiting_processing(status)) ? BUSY_POLL_MS : IDLE_POLL_MS;
}

export const recent_operations_query = (keys: QueryKeys) => ({
  queryKey: keys.operationsRecent,
  queryFn: fetch_recent_operations,
  staleTime: QUERY_FRESHNESS.temps_reel,
  refetchInterval: ({ state }: { state: { data?: OperationRun[] } }) => operations_poll_interval(state.data),
  // A minimised window is where the system's notification matters most.
  refetchIntervalInBackground: true,
});

/** When a run ended, or else started. */
export const end_ms = (run: OperationRun): number => Date.parse(run.finished_at ?? run.started_at);

/** A failure that no later run of the same document has superseded. */
export function is_unread_failure(run: OperationRun): boolean {
  return run.is_failed && is_current_run(run);
}

export function count_unread_failures(runs: readonly OperationRun[], last_seen_at: string | null): number {
  const last_seen = Date.parse(last_seen_at ?? '') || 0;
  return runs.filter((run) => is_unread_failure(run) && run.is_terminal && end_ms(run) > last_seen).length;
}

/**
 * Returns a function that, given each read, gives the runs that ended since. The first read is the baseline. Whoever moves a
 * document to the trash ends its run, and knows it.
 */
export function watch_ended_runs(): (runs: readonly OperationRun[]) => OperationRun[] {
  let known: Set<string> | undefined;
  return (runs) => {
    // Failures that last follow the latest runs: they are no news, nor is a refused file, which has no run of its own.
    const latest = runs.slice(0, RECENT_OPERATIONS_LIMIT);
    const terminal = latest.filter(({ is_terminal, run_id, document_id }) => is_terminal && run_id !== document_id);
    const seen = known ?? new Set(terminal.map(({ run_id }) => run_id));
    const ended = terminal.filter(({ run_id }) => !seen.has(run_id));
    for (const { run_id } of ended) seen.add(run_id);
    known = seen.size > runs.length ? new Set(runs.map(({ run_id }) => run_id).filter((id) => seen.has(id))) : seen;
    return ended.filter(({ deleted_at }) => !deleted_at);
  };
}
