import type { ElementDefinition, StylesheetJson } from 'cytoscape';
import type { GraphData } from '#renderer/app/clients/graph.ts';

export const GRAPH_LABEL_MAX_WIDTH = 90;
export const SELECTED_LABEL_MAX_WIDTH = 260;
export const SMALL_GRAPH_MAX_NODES = 12;
export const SMALL_GRAPH_EDGE_LENGTH = 2 * GRAPH_LABEL_MAX_WIDTH + 40;
export const GRAPH_FIT_PADDING = 48;
export const GRAPH_MAX_ZOOM = 1.2;

/** A link's position is part of its id, because two nodes may be linked twice. */
export function graph_elements({ nodes, edges }: GraphData): ElementDefinition[] {
  return [
    ...nodes.map(({ id, label, type, document_id = null }) => ({ data: { id, label, kind: type, document_id } })),
    ...edges.map(({ source, target, label, type, is_proposed }, position) => ({
      data: { id: `e:${source}:${target}:${position}`, source, target, label, kind: type, is_proposed },
    })),
  ];
}

/** Equal for two graphs that draw the same picture, whatever the order of their nodes and links. */
export function graph_data_signature({ nodes, edges }: GraphData): string {
  const lines = (entries: unknown[][]) =>
    entries
      .map((entry) => JSON.stringify(entry))
      .sort()
      .join('\n');
  const node_lines = lines(nodes.map(({ id, label, type, document_id }) => [id, label, type, document_id]));
  const edge_lines = lines(
    edges.map(({ source, target, label, type, is_proposed }) => [source, target, label, type, is_proposed]),
  );
  return `${node_lines}\n#\n${edge_lines}`;
}

export function cap_graph_zoom(zoom: number, cap = GRAPH_MAX_ZOOM): number {
  return Number.isFinite(zoom) && zoom > 0 ? Math.min(zoom, cap) : cap;
}

/** A small graph is spread out, so that its labels do not overlap. */
export function graph_layout_options(node_count: number) {
  const forces =
    node_count <= SMALL_GRAPH_MAX_NODES
      ? {
          idealEdgeLength: SMALL_GRAPH_EDGE_LENGTH,
          nodeRepulsion: 20_000,
          gravity: 0.05,
          nodeDimensionsIncludeLabels: true,
        }
      : { idealEdgeLength: 150, nodeRepulsion: 9000, gravity: 0.2 };
  return { name: 'fcose', animate: false, randomize: true, padding: 30, nodeSeparation: 160, ...forces };
}

/** The drawing library refuses modern colour functions: a 2D context rewrites the colour in a form that it reads. */
export function css_colour_token(container: Element, token: string): string {
  const colour = getComputedStyle(container).getPropertyValue(token).trim();
  const context = colour === '' ? null : document.createElement('canvas').getContext('2d');
  if (!context) return colour;
  context.fillStyle = colour;
  return String(context.fillStyle);
}

export function graph_stylesheet(container: Element): StylesheetJson {
  const colour = (token: string) => css_colour_token(container, token);
  const shape_colours = (token: string) => ({ 'background-color': colour(token), 'border-color': colour(token) });
  const link_colours = (token: string) => ({ 'line-color': colour(token), 'target-arrow-color': colour(token) });
  return [
    {
      selector: 'node',
      style: {
        label: 'data(label)',
        color: colour('--color-text-primary'),
        'font-family': getComputedStyle(container).fontFamily.replaceAll('"', ''),
        'font-size': 10,
        // In a large graph, labels show once the user has zoomed in far enough to read them.
        'min-zoomed-font-size': 7,
        'text-halign': 'center',
        'text-valign': 'center',
        'text-wrap': 'ellipsis',
        'text-max-width': `${GRAPH_LABEL_MAX_WIDTH}px`,
        'text-background-color': colour('--color-text-inverse'),
        'text-background-opacity': 1,
        'text-background-shape': 'roundrectangle',
        'text-background-padding': '2px',
        shape: 'hexagon',
        width: 26,
        height: 26,
        ...shape_colours('--color-text-secondary'),
        'background-opacity': 0.18,
        'border-width': 1,
      },
    },
    {
      selector: 'node[kind = "document"]',
      style: { shape: 'round-rectangle', width: 46, height: 34, ...shape_colours('--color-accent') },
    },
    { selector: 'node[kind = "entite"]', style: { shape: 'ellipse', ...shape_colours('--color-info') } },
    {
      selector: 'edge',
      style: {
        ...link_colours('--color-border-strong'),
        'target-arrow-shape': 'triangle',
        'curve-style': 'bezier',
        width: 1,
        opacity: 0.6,
      },
    },
    { selector: 'edge[?is_proposed]', style: { 'line-style': 'dashed' } },
    {
      selector: 'node:selected',
      style: {
        'border-color': colour('--color-accent-ring'),
        'border-width': 3,
        'text-max-width': `${SELECTED_LABEL_MAX_WIDTH}px`,
        'min-zoomed-font-size': 0,
        'z-index': 10,
      },
    },
    { selector: 'edge:selected', style: { ...link_colours('--color-accent-ring'), width: 2, opacity: 1 } },
  ];
}
