/*
 * Wraps `useQuery` for reads that belong to one site, turning a failed call result into a thrown
 * error so that it appears as the query's `error`.
 */
import { type QueryKey, skipToken, useQuery } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';

/** A cached read of one site. It sends nothing while the site is null. */
export function useSiteRead<Value>(
  site_id: string | null,
  key_of: (site_id: string | null) => QueryKey,
  freshness: keyof typeof QUERY_FRESHNESS,
  read: (site_id: string) => Promise<CallResult<Value>>,
) {
  // With a null site, `skipToken` leaves the query without a function to run, so it stays pending
  // instead of failing.
  return useQuery({
    queryKey: key_of(site_id),
    staleTime: QUERY_FRESHNESS[freshness],
    queryFn: site_id === null ? skipToken : async () => value_or_throw(await read(site_id)),
  });
}
