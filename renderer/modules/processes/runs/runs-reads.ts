/*
 * Holds the cached reads behind the run history: pages of filtered runs and the older pipeline
 * logs of one document. Both put the permission scope in their query key and withhold data once a
 * read has failed. The logs also wait for the user's id, which is part of their key.
 */
import { useQuery } from '@tanstack/react-query';
import { PROVENANCE_LIMITS } from '#contract/workspace/provenance-fields.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useCurrentUserId } from '#renderer/app/clients/auth-identity.ts';
import { type RunFilters, read_provenance_runs } from '#renderer/app/clients/cell-provenance.ts';
import { read_pipeline_logs } from '#renderer/app/clients/documents-read.ts';
import { useCursorPages } from './cursor-paging.ts';
import { legacy_log_rows } from './legacy-log-rows.ts';

/** `permission_scope` names the user and the role, so that nobody sees pages that were cached for another. */
export function useFilteredRuns(filters: RunFilters, permission_scope: string, enabled: boolean) {
  const limit = PROVENANCE_LIMITS.history;
  // A cursor makes sense only within one list, so the paging hook is given the filters and the
  // scope together.
  const { cursor, pagination } = useCursorPages(limit, JSON.stringify([filters, permission_scope]));
  const query = useQuery({
    queryKey: [...useQueryKeys().cellProvenance.root, permission_scope, 'filtered_runs', filters, cursor],
    queryFn: ({ signal }) => read_provenance_runs({ ...filters, limit, ...(cursor && { cursor }) }, { signal }),
    enabled,
    staleTime: QUERY_FRESHNESS.temps_reel,
    refetchOnWindowFocus: true,
    refetchOnMount: true,
  });
  // TanStack Query keeps the last data when a refetch fails; this hides it so that old rows do not
  // appear beside an error.
  return { query, data: query.isError ? undefined : query.data, pagination: pagination(query) };
}

export function useLegacyPipelineLogs(document_id: string, enabled = true, permission_scope = 'member') {
  const user = useCurrentUserId(enabled);
  const user_id = user.data ?? null;
  const logs = useQuery({
    queryKey: [...useQueryKeys().documentPipelineLogs(document_id), user_id, permission_scope],
    queryFn: async () => {
      // `enabled` does not hold back an explicit refetch, so the function checks the id itself.
      if (!user_id) throw new Error('Identité historique indisponible.');
      return legacy_log_rows(await read_pipeline_logs({ scope: 'document', document_id }));
    },
    enabled: enabled && user_id !== null,
    staleTime: QUERY_FRESHNESS.temps_reel,
  });
  // A successful identity read without an id counts as an error; the disabled logs query would
  // otherwise stay pending forever.
  const isError = logs.isError || user.isError || (user.isSuccess && !user_id);
  return {
    data: isError ? undefined : logs.data,
    isError,
    isPending: !isError && (user.isPending || logs.isPending),
    // Without an id the identity is read again first; once it arrives, the logs query becomes
    // enabled and runs.
    refetch: () => void (user_id ? logs.refetch() : user.refetch()),
  };
}
