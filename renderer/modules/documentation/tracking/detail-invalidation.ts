import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';

const DETAIL_KEYS = [
  'documentFiche',
  'documentMeta',
  'documentView',
  'documentChunksCount',
  'documentPipelineLogs',
  'documentStructure',
  'documentStructureHn',
  'documentStatus',
  'documentDate',
] as const;

/** Returns a function that marks everything read about one document as stale. */
export function useDocumentDetailInvalidation(): (document_id: string) => void {
  const client = useQueryClient();
  const keys = useQueryKeys();
  return useCallback(
    (document_id) => {
      for (const name of DETAIL_KEYS) void client.invalidateQueries({ queryKey: keys[name](document_id) });
    },
    [client, keys],
  );
}
