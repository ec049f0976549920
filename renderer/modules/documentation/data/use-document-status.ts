import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { document_status_query } from './document-queries.ts';

/**
 * A document's status, followed while its file arrives and is read; undefined when it isn't known. What is shown of the document, as
 * it was in the status `shown`, is then read again: its text may have come.
 */
export function useDocumentStatus(id: string, shown: string | null | undefined): string | null | undefined {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const read = useQuery(document_status_query(keys, id));
  const status = read.isSuccess ? read.data : undefined;
  useEffect(() => {
    if (!status || !shown || status === shown) return;
    for (const queryKey of [keys.documentView(id), keys.documentFichier(id)])
      void client.invalidateQueries({ queryKey });
  }, [status, shown, client, keys, id]);
  return status;
}
