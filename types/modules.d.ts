/**
 * Lets TypeScript accept imports of `cytoscape-fcose`, typing everything imported as `any`,
 * unchecked.
 */
declare module 'cytoscape-fcose';
