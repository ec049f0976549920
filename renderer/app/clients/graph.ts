import { z } from 'zod';
import {
  GRAPH_CALL,
  GRAPH_EDGES_MAX,
  GRAPH_NODES_MAX,
  type GraphRequest,
  type GraphResponse,
} from '#contract/directory/entity-graph.ts';
import { stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { invoke_function } from './function-calls.ts';

const DEPTH_MAX = 3;
const NODES_DEFAULT = 200;

/** A graph as it is drawn. */
export const GraphPayload = stripping({
  nodes: z
    .array(
      stripping({
        id: z.string(),
        /** "document", "entite", "tag" or another kind. */
        type: z.string(),
        label: z.string().catch(''),
        /** The document that the node stands for. */
        document_id: UUID.nullish().catch(null),
      }),
    )
    .max(GRAPH_NODES_MAX),
  edges: z
    .array(
      stripping({
        source: z.string(),
        target: z.string(),
        type: z.string(),
        label: z.string(),
        /** A process has found the link, and nobody has approved it. */
        is_proposed: z.boolean().optional(),
      }),
    )
    .max(GRAPH_EDGES_MAX),
});
export type GraphData = z.infer<typeof GraphPayload>;
export type GraphNode = GraphData['nodes'][number];
export type GraphEdge = GraphData['edges'][number];

export const EMPTY_GRAPH: GraphData = { nodes: [], edges: [] };

const clamped = (max: number, otherwise: number) =>
  z
    .number()
    .transform((value) => Math.min(max, Math.max(1, Math.trunc(value))))
    .catch(otherwise);

/** The parameters of a graph read. An invalid one takes its default instead of being refused. */
export const GraphQuery = stripping({
  /** Null: the graph of the whole firm. */
  rootNoeudId: UUID.nullable().catch(null),
  depth: clamped(DEPTH_MAX, 1),
  maxNodes: clamped(GRAPH_NODES_MAX, NODES_DEFAULT),
});
export type GraphQueryParams = z.infer<typeof GraphQuery>;

export const read_entites_graph = (request: GraphRequest, signal?: AbortSignal): Promise<GraphResponse> =>
  invoke_function(GRAPH_CALL, request, signal);

/** Query options for the graph around a root. */
export function graph_query(keys: QueryKeys, params: Partial<GraphQueryParams>) {
  const { rootNoeudId, depth, maxNodes } = GraphQuery.parse(params);
  return {
    queryKey: keys.graph(rootNoeudId, depth, maxNodes),
    staleTime: QUERY_FRESHNESS.detail,
    async queryFn({ signal }: { signal: AbortSignal }): Promise<GraphData> {
      const request = { projection: 'graph', root_noeud_id: rootNoeudId, depth, max_nodes: maxNodes } as const;
      const answer = await read_entites_graph(request, signal).catch((error: unknown) => {
        if (!signal.aborted) console.error('GET_GRAPH_ERROR', error);
        throw new Error('Impossible de charger le graphe.');
      });
      const graph = GraphPayload.safeParse(answer ?? EMPTY_GRAPH);
      if (graph.success) return graph.data;
      console.error('GET_GRAPH_PARSE_ERROR', graph.error);
      throw new Error('Réponse du graphe non conforme.');
    },
  };
}

/** The graph node of a document; null if it has none yet. */
export function document_node_query(keys: QueryKeys, document_id: string | null | undefined) {
  return {
    queryKey: keys.documentNoeudId(document_id),
    staleTime: QUERY_FRESHNESS.detail,
    enabled: Boolean(document_id),
    async queryFn({ signal }: { signal: AbortSignal }): Promise<string | null> {
      const request = { projection: 'document_node', document_id: document_id ?? '' } as const;
      const answer = await read_entites_graph(request, signal).catch((error: unknown) => {
        if (!signal.aborted) console.error('RESOLVE_DOCUMENT_NOEUD_ERROR', error);
        throw new Error('Impossible de localiser le document dans le graphe.');
      });
      return typeof answer === 'string' ? answer : null;
    },
  };
}
