import { embed_texts } from '../../providers/embeddings.ts';
import { LEXICAL_SPACE, vector_space } from '../../providers/vector-space.ts';
import { next_turn } from '../next-turn.ts';
import { passages_of } from './chunking.ts';
import { lexical_vector } from './lexical-vector.ts';
import type { Passage } from './passages.ts';
import { model_metrics, type Process, type Vectors } from './process.ts';

const PASSAGES_A_TURN = 50;

const text_of = ({ heading_path, content }: Passage) => [...heading_path, content].join('\n');

/** One vector for each passage, kept in memory for the last step. */
export const embeddings: Process = async (run) => {
  const passages = passages_of(run);
  if (!run.has_model) {
    run.memory.vectors = await lexical_vectors(passages);
    return { metrics: { embeddings_version: LEXICAL_SPACE, embeddings_count: passages.length } };
  }
  const asked = await run.ask('ingest_embeddings', (model, use) => embed_texts(model, passages.map(text_of), use));
  if (!asked.ok) return { status: 'degraded', reason_code: asked.error.reason_code };
  const space = vector_space(asked.model.model);
  run.memory.vectors = { space, values: asked.value };
  return { metrics: { ...model_metrics(asked.model), embeddings_version: space, embeddings_count: passages.length } };
};

export async function lexical_vectors(passages: readonly Passage[]): Promise<Vectors> {
  const values: number[][] = [];
  for (const passage of passages) {
    if (values.push(lexical_vector(text_of(passage))) % PASSAGES_A_TURN === 0) await next_turn();
  }
  return { space: LEXICAL_SPACE, values };
}
