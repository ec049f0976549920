/** For `useLazyModule`. Every graph view shares it, so the drawing library is fetched once. */
export const load_graph_canvas = async () => (await import('./graph-canvas.tsx')).GraphCanvas;
