import {
  type AssembledChunk,
  PASSAGE_ASSEMBLY_CALL,
  type PassageAssemblyRequest,
} from '#contract/documents/passages.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { without_repeats } from '../../processing/run/passages.ts';
import { PASSAGE_COLUMNS } from '../../processing/search/passage-lists.ts';
import { ACTIVE_PASSAGES } from './passages.ts';

type Chunk = Omit<AssembledChunk, 'coverage_mode' | 'capped'>;
type Mode = AssembledChunk['coverage_mode'];

/** The coherent passage around a chunk: its section, else the neighbours that resemble it, else just its neighbours. */
export const passage_assembly = define_operation({
  ...PASSAGE_ASSEMBLY_CALL,
  rights: 'member',
  action: 'assemble_passage',
}).run(async ({ request, tx }) => {
  const chunks = await tx.rows<Chunk>(
    `select ${PASSAGE_COLUMNS}, passage.id = pivot.id as is_pivot,
       case when passage.embedding_version = pivot.embedding_version
         then proximite(passage.embedding, pivot.embedding) end as cosine_to_pivot
     from ${ACTIVE_PASSAGES} join documents_chunks as pivot on pivot.document_id = passage.document_id
     where pivot.id = $1 and passage.index_chunk between pivot.index_chunk - $2 and pivot.index_chunk + $2
     order by passage.index_chunk`,
    [request.pivot_chunk_id, request.max_chunks + request.patience],
  );
  const place = chunks.findIndex(({ is_pivot }) => is_pivot);
  const pivot = chunks[place];
  if (!pivot) throw refuse('not_found', 'Ce passage n’existe plus.');

  const coverage_mode = mode_of(pivot);
  const sides = [chunks.slice(place + 1), chunks.slice(0, place).reverse()];
  const belonging = [pivot, ...sides.flatMap((side) => side.slice(0, reach(coverage_mode, pivot, side, request)))];
  const distance = ({ index_chunk }: Chunk) => Math.abs(index_chunk - pivot.index_chunk);
  const kept = belonging.sort((one, other) => distance(one) - distance(other)).slice(0, request.max_chunks);
  const capped = kept.length < belonging.length;
  const passage = without_repeats(chunks.filter((chunk) => kept.includes(chunk)));
  return passage.map((chunk) => ({ ...chunk, coverage_mode, capped }));
});

function mode_of({ heading_path, cosine_to_pivot }: Chunk): Mode {
  if (heading_path.length > 0) return 'plan_strict';
  return cosine_to_pivot === null ? 'degraded' : 'cosine_expanded';
}

/** How many chunks of one side, the nearest first, belong to the passage. */
function reach(mode: Mode, pivot: Chunk, side: Chunk[], request: PassageAssemblyRequest): number {
  if (mode === 'degraded') return 1;
  const is_in_section = ({ heading_path }: Chunk) =>
    pivot.heading_path.every((heading, level) => heading === heading_path[level]) &&
    (request.include_subsections || heading_path.length === pivot.heading_path.length);
  const is_alike = ({ cosine_to_pivot }: Chunk) => cosine_to_pivot !== null && cosine_to_pivot >= request.cosine_tau;
  // A section ends at the first chunk outside it; a run of similar chunks ends after `patience` dissimilar ones in a
  // row.
  const [belongs, patience] = mode === 'plan_strict' ? [is_in_section, 1] : [is_alike, request.patience];
  let count = 0;
  for (const [index, chunk] of side.entries()) {
    if (index - count >= patience) break;
    if (belongs(chunk)) count = index + 1;
  }
  return count;
}
