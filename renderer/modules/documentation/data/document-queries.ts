import type { QueryClient } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_view_classified } from '#renderer/app/clients/document-classifications.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';

const STATUS_POLL_MS = 2500;
/** A body may weigh megabytes, so only the latest documents that no screen shows stay in the cache. */
const CLOSED_DOCUMENTS_KEPT = 10;

export type DocumentViewRecord = NonNullable<Awaited<ReturnType<typeof read_document_view_classified>>>;

/** What the reader shows of a document. */
export const document_view_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentView(document_id),
  staleTime: QUERY_FRESHNESS.detail,
  queryFn: ({ client }: { client: QueryClient }) => {
    forget_older_documents(client, keys.documentView(document_id).slice(0, -1));
    return read_document_view_classified(document_id);
  },
});

function forget_older_documents(client: QueryClient, queryKey: readonly unknown[]): void {
  const cache = client.getQueryCache();
  const closed = cache
    .findAll({ queryKey, fetchStatus: 'idle', predicate: (query) => query.getObserversCount() === 0 })
    .sort((a, b) => b.state.dataUpdatedAt - a.state.dataUpdatedAt);
  for (const query of closed.slice(CLOSED_DOCUMENTS_KEPT)) cache.remove(query);
}

export function structure_status_refetch_interval({ state }: { state: { data?: string | null } }): number | false {
  return is_awaiting_processing(state.data) && STATUS_POLL_MS;
}

/** A document's status, polled while it is being processed; null for an unknown document. */
export const document_status_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentStatus(document_id),
  staleTime: QUERY_FRESHNESS.temps_reel,
  refetchInterval: structure_status_refetch_interval,
  queryFn: async (): Promise<string | null> => {
    const status = (await read_document_record(document_id, 'status'))?.status;
    return typeof status === 'string' ? status : null;
  },
});
