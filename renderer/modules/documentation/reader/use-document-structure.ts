import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useRef } from 'react';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_chunks, read_document_record } from '#renderer/app/clients/documents-read.ts';
import { is_awaiting_processing } from '#renderer/core/processes/process-states.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { document_status_query } from '../data/document-queries.ts';
import { HeadingOutlineEntry, outline_from_chunk_paths, outline_from_headings } from './outline.ts';

const STRUCTURE_POLL_MS = 3000;

export type DocumentStructureReads = ReturnType<typeof useDocumentStructure>;

/** A document's outline, followed while the document is being processed. */
export function useDocumentStructure(document_id: string, { enabled = true } = {}) {
  const keys = useQueryKeys();
  const subscribed = useRecordPanelActive();
  const statusQuery = useQuery({ ...document_status_query(keys, document_id), enabled, subscribed });
  const isProcessing = is_awaiting_processing(statusQuery.data?.status);
  const refetchInterval: number | false = isProcessing && STRUCTURE_POLL_MS;
  const options = { enabled, subscribed, refetchInterval, staleTime: QUERY_FRESHNESS.temps_reel };

  const query = useQuery({
    ...options,
    queryKey: keys.documentStructure(document_id),
    queryFn: async () => (await read_document_chunks(document_id, 'structure')).rows ?? [],
  });
  const structureQuery = useQuery({
    ...options,
    queryKey: keys.documentStructureHn(document_id),
    queryFn: async () => {
      const record = await read_document_record(document_id, 'structure');
      return HeadingOutlineEntry.array().safeParse(record?.structure_hn).data ?? [];
    },
  });

  // The passages are written at the very end of the processing, usually after the last poll.
  const was_processing = useRef(false);
  const [refetch_rows, refetch_headings] = [query.refetch, structureQuery.refetch];
  useEffect(() => {
    if (enabled && was_processing.current && !isProcessing) void Promise.all([refetch_rows(), refetch_headings()]);
    was_processing.current = isProcessing;
  }, [enabled, isProcessing, refetch_rows, refetch_headings]);

  const [rows, headings] = [query.data, structureQuery.data];
  const outline = useMemo(() => {
    if (!rows) return undefined;
    return headings?.length ? outline_from_headings(headings, rows) : outline_from_chunk_paths(rows);
  }, [rows, headings]);

  return { statusQuery, query, structureQuery, isProcessing, outline };
}

export function structure_panel_state({ query, statusQuery, outline }: DocumentStructureReads) {
  if (query.isPending) return 'chargement';
  if (query.isError) return 'erreur';
  if (query.data.length === 0) return statusQuery.data?.status === 'failed' ? 'echec' : 'vide';
  return outline?.nodes.length ? 'plan' : 'degrade';
}

export function structure_has_content(reads: DocumentStructureReads): boolean {
  return reads.isProcessing || structure_panel_state(reads) !== 'vide';
}
