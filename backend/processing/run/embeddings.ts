import { embed_texts } from '../../providers/embeddings.ts';
import { LEXICAL_SPACE, vector_space } from '../../providers/vector-space.ts';
import { survey_of } from './chunking.ts';
import { model_metrics, type Process } from './process.ts';
import { searched_text } from './vectors.ts';

/**
 * One vector for each passage, kept in memory for the last step. Vectors made of the words alone serve no search by
 * meaning: without a model this process has not run.
 */
export const embeddings: Process = async (run) => {
  const { passages, vectors } = await survey_of(run);
  if (!run.has_model) {
    run.memory.vectors = { space: LEXICAL_SPACE, values: vectors };
    return undefined;
  }
  const asked = await run.ask('ingest_embeddings', (model, use) =>
    embed_texts(model, passages.map(searched_text), use),
  );
  if (!asked.ok) return { status: 'degraded', reason_code: asked.error.reason_code };
  const space = vector_space(asked.model.model);
  run.memory.vectors = { space, values: asked.value };
  return { metrics: { ...model_metrics(asked.model), embeddings_version: space, embeddings_count: passages.length } };
};
