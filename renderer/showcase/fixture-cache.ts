import { QueryClient } from '@tanstack/react-query';

/**
 * A query cache whose entries are never read again once they hold data, even by a screen that polls or invalidates
 * them. With `enabled`, a query without data runs once.
 */
export function make_seeded_client({ enabled = false } = {}): QueryClient {
  return new QueryClient({
    defaultOptions: {
      queries: {
        enabled,
        retry: false,
        staleTime: Number.POSITIVE_INFINITY,
        gcTime: Number.POSITIVE_INFINITY,
        refetchOnMount: false,
        refetchOnWindowFocus: false,
        refetchOnReconnect: false,
        persister: (read, context, { state }) => (state.data === undefined ? read(context) : state.data),
      },
    },
  });
}
