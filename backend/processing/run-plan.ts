import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

/** The process whose runs are a document's runs; each step is a child of such a run. */
export const ORCHESTRATOR = 'process_knowledge';

export const find_process = (process_id: string) => PROCESS_REGISTRY.find(({ id }) => id === process_id);
const children_of = (process_id: string) => find_process(process_id)?.enfants ?? [];
const with_children = (process_id: string) => [process_id, ...children_of(process_id)];

/** Every step and sub-process of the chain in running order, each step before its children. */
export const WHOLE_CHAIN: readonly string[] = children_of(ORCHESTRATOR).flatMap(with_children);

/**
 * The steps that must run again after a step. Passages are cut in memory and saved, with their vectors, by the last
 * step: new passages need new vectors, and new vectors need that step.
 */
const DOWNSTREAM: Record<string, string[]> = {
  hash: ['structure', 'semantic', 'chunking', 'embeddings', 'graph'],
  structure: ['semantic', 'chunking', 'embeddings', 'graph'],
  semantic: ['graph'],
  chunking: ['embeddings', 'graph'],
  embeddings: ['graph'],
};

/** The asked processes and all that depends on them, in running order. A sub-process brings its step, not its siblings. */
export function planned_processes(asked: readonly string[]): string[] {
  const planned = new Set(
    asked.flatMap((process_id) => {
      if (process_id === ORCHESTRATOR) return WHOLE_CHAIN;
      const step = find_process(process_id)?.parent ?? process_id;
      return [step, ...with_children(process_id), ...(DOWNSTREAM[step] ?? []).flatMap(with_children)];
    }),
  );
  return WHOLE_CHAIN.filter((process_id) => planned.has(process_id));
}
