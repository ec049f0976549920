import { useQuery } from '@tanstack/react-query';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { document_node_query, type GraphQueryParams, graph_query } from '#renderer/app/clients/graph.ts';

/** The graph around a root node, or of the whole firm without one. */
export function useGraphData({ enabled = true, ...params }: Partial<GraphQueryParams> & { enabled?: boolean } = {}) {
  return useQuery({ ...graph_query(useQueryKeys(), params), enabled });
}

/** The id of the node that stands for a document; null while the document is not in the graph. */
export function useDocumentGraphNode(document_id: string | null | undefined) {
  return useQuery(document_node_query(useQueryKeys(), document_id));
}
