import { build_outline, find_candidates } from './outline.ts';
import { cut_passages, type Passage } from './passages.ts';
import type { Process, Run } from './process.ts';

/** Passages live in memory until the last step, so whichever step needs them first cuts them. */
export function passages_of({ document, memory }: Run): Passage[] {
  const { markdown, page_starts } = document;
  document.outline ??= build_outline(markdown, find_candidates(markdown));
  memory.passages ??= cut_passages(markdown, document.outline, page_starts);
  return memory.passages;
}

export const chunking: Process = async (run) => ({ metrics: { chunks_count: passages_of(run).length } });
