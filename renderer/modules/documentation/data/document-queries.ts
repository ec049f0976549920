import type { QueryClient } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_view_classified } from '#renderer/app/clients/document-classifications.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';
import { text_or_null } from '#renderer/core/views/model/unknown-values.ts';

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

/** A document's status, polled while it is being processed, and when its text was last processed; both null for an unknown one. */
export const document_status_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentStatus(document_id),
  staleTime: QUERY_FRESHNESS.temps_reel,
  refetchInterval: ({ state }: { state: { data?: { status: string | null } } }) =>
    is_awaiting_processing(state.data?.status) && STATUS_POLL_MS,
  async queryFn() {
    const record = await read_document_record(document_id, 'status');
    return { status: text_or_null(record?.status), processed_at: text_or_null(record?.processed_at) };
  },
});
