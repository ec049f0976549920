/*
 * Offers two timings of one fixed graph as global functions: `draw` for the whole drawing and
 * `lay_out` for the layout alone. Both use the same nodes and edges, so the gap between them shows
 * what is spent outside the layout.
 */
import cytoscape from 'cytoscape';
import type { GraphData } from '#renderer/app/clients/graph.ts';
import { create_graph_drawing } from '#renderer/modules/classification/graph/graph-drawing.ts';
import { graph_elements, graph_layout_options } from '#renderer/modules/classification/graph/graph-layout.ts';

/**
 * Three edges each make 360. Document 0 gets the entities 0, 7 and 14; steps of 7 through 80
 * entities spread the mentions evenly.
 */
const DOCUMENTS = 120;
const ENTITIES = 80;

/** Each document mentions three entities. */
const GRAPH: GraphData = {
  nodes: [
    ...Array.from({ length: DOCUMENTS }, (_, n) => ({ id: `d${n}`, type: 'document', label: `Conclusions ${n}` })),
    ...Array.from({ length: ENTITIES }, (_, n) => ({ id: `e${n}`, type: 'entite', label: `Société ${n}` })),
  ],
  edges: Array.from({ length: DOCUMENTS * 3 }, (_, n) => ({
    source: `d${Math.floor(n / 3)}`,
    target: `e${(n * 7) % ENTITIES}`,
    type: 'mentions',
    label: 'mentionne',
  })),
};

/** From the data to the fitted drawing. */
async function draw(): Promise<number> {
  // Each call adds another container, which stays in the page.
  const container = document.body.appendChild(document.createElement('div'));
  container.style.cssText = 'position: fixed; inset: 0';
  const start = performance.now();
  await new Promise<void>((onReady, onError) => {
    create_graph_drawing(container, { onReady, onError, onNodeClick() {}, onEdgeClick() {} })?.show(GRAPH);
  });
  return performance.now() - start;
}

/** The same layout with nothing drawn: what the algorithm alone costs. */
function lay_out(): number {
  const start = performance.now();
  // Styles stay enabled without a screen, so that the nodes have sizes for the layout to work
  // with.
  cytoscape({ headless: true, styleEnabled: true, elements: graph_elements(GRAPH) })
    .layout(graph_layout_options(GRAPH.nodes.length))
    .run();
  return performance.now() - start;
}

Object.assign(globalThis, { draw, lay_out });
