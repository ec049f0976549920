import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** Maximum number of nodes, and of edges, in one response. */
export const GRAPH_NODES_MAX = 1000;
export const GRAPH_EDGES_MAX = 20_000;

/** The neighbourhood of a node, or the node of a document. */
export const GraphRequest = z.discriminatedUnion('projection', [
  closed(() => ({
    projection: z.literal('graph'),
    /** Null: no root chosen. */
    root_noeud_id: UUID.nullable(),
    depth: z.int().min(1).max(3),
    max_nodes: z.int().min(1).max(GRAPH_NODES_MAX),
  })),
  closed(() => ({ projection: z.literal('document_node'), document_id: UUID })),
]);
export type GraphRequest = z.infer<typeof GraphRequest>;

export const GraphResponse = z
  .union([
    stripping(() => ({
      nodes: z.array(open({})).max(GRAPH_NODES_MAX),
      edges: z.array(open({})).max(GRAPH_EDGES_MAX),
    })),
    /** The node of the document. */
    UUID,
  ])
  .nullable();
export type GraphResponse = z.infer<typeof GraphResponse>;

export const GRAPH_CALL = define_call({ path: 'entites/graph', request: GraphRequest, response: GraphResponse });
