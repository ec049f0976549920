import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { document_status_query } from './document-queries.ts';

type Shown = { status: string | null; processed_at: string | null };

/**
 * A document's status, followed while its file arrives and is read; undefined when it isn't known. What is `shown` of the document is
 * read again when it has another status, or when a colleague's text has taken the place of the former one.
 */
export function useDocumentStatus(id: string, shown: Shown | null | undefined): string | null | undefined {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const read = useQuery(document_status_query(keys, id));
  const status = read.isSuccess ? read.data : undefined;
  const { data: processed_at } = useQuery({
    queryKey: keys.documentProcessed(id),
    staleTime: QUERY_FRESHNESS.detail,
    queryFn: async () => text_or_null((await read_document_record(id, 'status'))?.processed_at),
  });
  const [shown_status, shown_time] = [shown?.status, shown?.processed_at];
  useEffect(() => {
    const has_changed = status && shown_status && status !== shown_status;
    const has_new_text = processed_at && shown_status && processed_at > (shown_time ?? '');
    if (!has_changed && !has_new_text) return;
    for (const queryKey of [keys.documentView(id), keys.documentFichier(id)])
      void client.invalidateQueries({ queryKey });
  }, [status, processed_at, shown_status, shown_time, client, keys, id]);
  return status;
}
