import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_view_classified } from '#renderer/app/clients/document-classifications.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';

const STATUS_POLL_MS = 2500;

export type DocumentViewRecord = NonNullable<Awaited<ReturnType<typeof read_document_view_classified>>>;

/** What the reader shows of a document. */
export const document_view_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentView(document_id),
  staleTime: QUERY_FRESHNESS.detail,
  queryFn: () => read_document_view_classified(document_id),
});

export const is_processing_status = (status: string | null | undefined) =>
  status === 'pending' || status === 'processing';

export function structure_status_refetch_interval({ state }: { state: { data?: string | null } }): number | false {
  return is_processing_status(state.data) && STATUS_POLL_MS;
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
