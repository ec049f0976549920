import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { document_status_query } from './document-queries.ts';

type Shown = { status: string | null; processed_at: string | null };

/**
 * A document's status, followed while its file arrives and is read; undefined when it isn't known. What is `shown` of the
 * document is read again when it has another status, or when a colleague's text has taken the place of the former one.
 */
export function useDocumentStatus(id: string, shown: Shown | null | undefined): string | null | undefined {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const read = useQuery(document_status_query(keys, id));
  const { status, processed_at } = read.isSuccess ? read.data : {};
  const [shown_status, shown_time] = [shown?.status, shown?.processed_at];
  useEffect(() => {
    const is_outdated = status !== shown_status || (processed_at ?? '') > (shown_time ?? '');
    if (!status || !shown_status || !is_outdated) return;
    for (const queryKey of [keys.documentView(id), keys.documentFichier(id)])
      void client.invalidateQueries({ queryKey });
  }, [status, processed_at, shown_status, shown_time, client, keys, id]);
  return status;
}
