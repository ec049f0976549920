/*
 * Reads the runs of a process, the cells of one run and the versions of one cell through a single
 * client call that takes a mode. The activity hook first needs the user's identity, then reads a
 * page of runs, and reads the models again only on request. The identity key it returns goes to
 * the run and history hooks, which put it in their query keys so that answers read for one user or
 * role are not reused for another.
 */
import { useQuery } from '@tanstack/react-query';
import type { CellProvenanceTarget, ProcessRunsRead } from '#contract/workspace/cell-provenance.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { auth_identity_query } from '#renderer/app/clients/auth-identity.ts';
import { cell_provenance_read } from '#renderer/app/clients/cell-provenance.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { useCursorPages } from './cursor-paging.ts';

/**
 * Serves both as the limit sent with a request and as the page size given to useCursorPages; the
 * two must agree for the pagination to count rows correctly.
 */
export const PROCESS_PAGE_SIZE = 20;
/**
 * Zero drops a cached answer as soon as no component uses it, so a reopened page starts from a
 * loading state and not from old rows.
 */
export const PROCESS_PAGE_GC_TIME = 0;
/** The back end's page size for the cells of a run. */
const RUN_CELLS_PAGE_SIZE = 50;

/** A process page reads afresh each time it is opened, and leaves retries to the user. */
const ALWAYS_FRESH = { staleTime: QUERY_FRESHNESS.temps_reel, gcTime: PROCESS_PAGE_GC_TIME, retry: false };

type ProcessRunsRequest = { process_id: string; frames?: 'models'; limit?: number; cursor?: string };

async function read_process_runs(request: ProcessRunsRequest, signal: AbortSignal): Promise<ProcessRunsRead> {
  const answer = await cell_provenance_read({ mode: 'process_runs', ...request }, { signal });
  // The client's answer covers several modes. This test narrows the type and turns a mismatched
  // answer into a query error instead of missing fields further on.
  if (answer.mode !== 'process_runs') throw new Error('PROCESS_READ_MODE_DRIFT');
  return answer;
}

/**
 * Shared by the process page and the settings register, which need the model lines without the
 * rest of the answer.
 */
export async function read_model_lines(process_id: string, signal: AbortSignal) {
  return (await read_process_runs({ process_id, frames: 'models' }, signal)).model_lines;
}

export function useAuthIdentity(enabled = true) {
  return useQuery({ ...auth_identity_query(useQueryKeys()), staleTime: QUERY_FRESHNESS.temps_reel, enabled });
}

/**
 * Polls only while the last answer counts a running run: 2 running gives the detail interval, 0
 * gives false and stops the timer. Before the first answer, or with an unavailable summary, there
 * is no polling either.
 */
export function process_page_refetch_interval({ state }: { state: { data?: ProcessRunsRead } }): number | false {
  const summary = state.data?.process_summary;
  return summary?.state === 'available' && summary.running_count > 0 ? QUERY_FRESHNESS.detail : false;
}

/** One page of a process's runs, with its summary and its models. */
export function useProcessActivity(process_id: string) {
  const keys = useQueryKeys();
  const identity = useAuthIdentity();
  const { userId = null, role = null } = identity.data ?? {};
  // Reads "null:null" until the identity arrives. A change of user or role changes this key, which
  // the paging hook also receives.
  const identity_key = `${userId}:${role}`;
  const { cursor, pagination, restart } = useCursorPages(PROCESS_PAGE_SIZE, identity_key);
  const activity = useQuery({
    ...ALWAYS_FRESH,
    queryKey: keys.processPage(process_id, userId, role, null, cursor),
    // The cursor is left out on the first page rather than sent as null.
    queryFn: ({ signal }) =>
      read_process_runs({ process_id, limit: PROCESS_PAGE_SIZE, ...(cursor && { cursor }) }, signal),
    enabled: !identity.isError && userId !== null,
    refetchOnWindowFocus: true,
    refetchOnMount: true,
    refetchInterval: useRecordPanelActive() && process_page_refetch_interval,
  });
  // Only started by the user. The time in its key makes it obsolete as soon as the activity is read again.
  const models = useQuery({
    ...ALWAYS_FRESH,
    queryKey: [...keys.processPage(process_id, userId, role, null, null), 'models', activity.dataUpdatedAt],
    queryFn: ({ signal }) => read_model_lines(process_id, signal),
    enabled: false,
  });

  const is_error = identity.isError || activity.isError;
  // With a signed-out identity the activity query stays disabled, and a disabled query without
  // data remains pending. This flag and is_unavailable are then both true, so a caller has to test
  // is_unavailable first.
  const is_pending = !is_error && (identity.isPending || activity.isPending);
  // After a failed refetch the query still holds its earlier data; it is withheld here so that an
  // error is not shown beside old rows.
  const data = is_error ? undefined : activity.data;
  // The lines read on request replace only those that came back in error. Until that read
  // succeeds, the error lines remain and keep is_error true for the models.
  const lines = data?.model_lines.state === 'error' ? (models.data ?? data.model_lines) : data?.model_lines;
  // A failed identity is retried first, since the activity query is disabled without a user and
  // starts by itself once there is one.
  const retry = () => void (identity.isError ? identity.refetch() : activity.refetch());
  return {
    data,
    identity_key,
    is_admin: role === 'admin',
    is_unavailable: (identity.isSuccess && userId === null) || data?.resource === 'unavailable',
    is_pending,
    is_error,
    retry,
    pagination: pagination(activity),
    restart,
    models: {
      lines,
      is_pending: is_pending || models.isFetching,
      is_error: is_error || lines?.state === 'error' || models.isError,
      retry: is_error ? retry : () => void models.refetch(),
    },
  };
}

export function useProcessRunRead(process_run_id: string, identity_key: string) {
  const { cursor, pagination } = useCursorPages(RUN_CELLS_PAGE_SIZE);
  // No limit is sent for this mode, so the page size given above has to match what the back end
  // returns.
  const query = useQuery({
    ...ALWAYS_FRESH,
    queryKey: [...useQueryKeys().processPageRoot, 'run', identity_key, process_run_id, cursor],
    queryFn: ({ signal }) =>
      cell_provenance_read({ mode: 'run', process_run_id, ...(cursor && { cursor }) }, { signal }),
  });
  return { query, pagination: pagination(query) };
}

export function useCellVersionsRead(target: CellProvenanceTarget, identity_key: string) {
  const { cursor, pagination } = useCursorPages(PROCESS_PAGE_SIZE);
  // The same target goes in the request and in the query key, so each cell has its own cached
  // pages.
  const request = { mode: 'history', target, limit: PROCESS_PAGE_SIZE, ...(cursor && { cursor }) } as const;
  const query = useQuery({
    ...ALWAYS_FRESH,
    queryKey: [...useQueryKeys().processPageRoot, 'history', identity_key, target, cursor],
    queryFn: ({ signal }) => cell_provenance_read(request, { signal }),
  });
  return { query, pagination: pagination(query) };
}
