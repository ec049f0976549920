import { searched_form } from '#contract/kit/letter-forms.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { GraphData, GraphNode } from './graph.ts';

/** Which nodes a graph view shows; labels are read in the current language. */
export const GRAPH_TYPE_FILTERS = [
  graph_type('all', 'core.graph.type_all'),
  graph_type('document', 'core.graph.type_documents'),
  graph_type('entite', 'core.graph.type_entities'),
] as const;
export type GraphTypeFilter = (typeof GRAPH_TYPE_FILTERS)[number]['value'];

function graph_type<const V extends string>(value: V, label_key: TextKey) {
  return {
    value,
    get label() {
      return translate(label_key);
    },
  };
}

/** The graph without its tag nodes and their edges. */
export const without_tag_nodes = (graph: GraphData): GraphData => keep_nodes(graph, ({ type }) => type !== 'tag');

/** The nodes of a type whose label holds the text; the focused node always stays. */
export function filter_graph(
  graph: GraphData,
  type: GraphTypeFilter,
  text: string,
  focus_id?: string | null,
): GraphData {
  const needle = searched_form(text.trim());
  return keep_nodes(graph, (node) => {
    if (node.id === focus_id) return true;
    return (type === 'all' || node.type === type) && searched_form(node.label).includes(needle);
  });
}

export const node_entry = (node: GraphNode): [string, GraphNode] => [node.id, node];

function keep_nodes({ nodes, edges }: GraphData, is_kept: (node: GraphNode) => boolean): GraphData {
  const kept = nodes.filter(is_kept);
  const ids = new Set(kept.map(({ id }) => id));
  return { nodes: kept, edges: edges.filter(({ source, target }) => ids.has(source) && ids.has(target)) };
}
