import { z } from 'zod';
import { CHARS_PER_TOKEN } from '#contract/ai/benchmarks-and-costs.ts';
import { dialect_of } from './dialects.ts';
import type { Model } from './model-access.ts';
import { type ModelUse, record_use } from './model-use.ts';
import { ProviderError } from './provider-error.ts';
import { read_json } from './provider-request.ts';
import { VECTOR_PLACES } from './vector-space.ts';

/** Shorter than the page's timeout for a search. */
const SILENCE_MS = 20_000;
/** Texts per request, within the limits of every provider in the registry. */
const BATCH_TEXTS = 64;
const BATCH_CHARACTERS = 40_000;

const EmbeddingsAnswer = z.object({
  data: z.array(z.object({ index: z.int().optional(), embedding: z.array(z.number()) })),
  usage: z
    .object({ prompt_tokens: z.int32().min(0) })
    .nullish()
    .catch(null),
});

/** One vector for each text, in their order. Each has length 1, so the cosine of two is their dot product. */
export async function embed_texts(model: Model, texts: string[], use: ModelUse): Promise<number[][]> {
  const vectors: number[][] = [];
  for (const batch of batches_of(texts)) vectors.push(...(await embed_batch(model, batch, use)));
  return vectors;
}

function batches_of(texts: string[]): string[][] {
  const batches: string[][] = [];
  let characters = 0;
  for (const text of texts) {
    const batch = batches.at(-1);
    characters += text.length;
    if (batch && batch.length < BATCH_TEXTS && characters <= BATCH_CHARACTERS) {
      batch.push(text);
    } else {
      batches.push([text]);
      characters = text.length;
    }
  }
  return batches;
}

async function embed_batch(model: Model, input: string[], use: ModelUse): Promise<number[][]> {
  const { signal, silence_ms = SILENCE_MS } = use;
  const dimensions = dialect_of(model.provider).takes_dimensions && { dimensions: VECTOR_PLACES };
  const body = { model: model.model, input, ...dimensions };
  const { data, usage } = await read_json(model, { path: '/embeddings', body, signal, silence_ms }, EmbeddingsAnswer);
  const prompt_tokens = usage?.prompt_tokens ?? Math.ceil(input.join('').length / CHARS_PER_TOKEN);
  await record_use(model, use, { prompt_tokens, completion_tokens: 0 });

  const by_index = new Map(data.map(({ index, embedding }, position) => [index ?? position, embedding]));
  return input.map((_, index) => unit_vector(model, by_index.get(index)));
}

/** A provider that shortens its vectors on request doesn't always scale them again. */
function unit_vector({ model }: Model, vector: number[] | undefined): number[] {
  if (!vector) throw new ProviderError('nonsense');
  if (vector.length !== VECTOR_PLACES) throw wrong_vector_length(model, vector.length);
  const norm = Math.hypot(...vector);
  if (norm === 0 || !Number.isFinite(norm)) throw new ProviderError('nonsense');
  return vector.map((value) => value / norm);
}

/** All vectors of the library must have the same length. */
export const wrong_vector_length = (model: string, length: number) =>
  new ProviderError('nonsense', {
    sentence: `« ${model} » produit des vecteurs de ${length} valeurs ; le fonds en attend ${VECTOR_PLACES}.`,
  });
