import { z } from 'zod';
import type { Model } from './model-access.ts';
import { ProviderError } from './provider-error.ts';
import { read_json } from './provider-request.ts';

/** A search can do without its reranker, so it doesn't wait long for it. */
const SILENCE_MS = 8000;
/** The default limit of Hugging Face's inference server. */
const BATCH_TEXTS = 32;

/** `index` is the position of the text in the list that was given. */
export type RankedText = { index: number; score: number };

const Ranking = z.union([
  z.array(z.object({ index: z.int(), score: z.number() })),
  z
    .object({ results: z.array(z.object({ index: z.int(), relevance_score: z.number() })) })
    .transform(({ results }) => results.map(({ index, relevance_score }) => ({ index, score: relevance_score }))),
]);

/** Scores every text against the query, best first. A self-hosted reranker costs nothing: no ledger line. */
export async function rerank(model: Model, query: string, texts: string[], signal?: AbortSignal) {
  const ranked: RankedText[] = [];
  for (let start = 0; start < texts.length; start += BATCH_TEXTS) {
    const scores = await score_batch(model, query, texts.slice(start, start + BATCH_TEXTS), signal);
    ranked.push(...scores.map((score, position) => ({ index: start + position, score })));
  }
  return ranked.sort((one, other) => other.score - one.score);
}

/** Reranking servers speak one of two protocols (`texts` or `documents`), and each ignores the fields of the other. */
async function score_batch(model: Model, query: string, texts: string[], signal?: AbortSignal): Promise<number[]> {
  const path = /\/rerank\/*$/.test(model.address) ? '' : '/rerank';
  const body = { model: model.model, query, texts, documents: texts, truncate: true };
  const ranking = await read_json(model, { path, body, signal, silence_ms: SILENCE_MS }, Ranking);
  const scores = new Map(ranking.map(({ index, score }) => [index, score]));
  return texts.map((_, index) => {
    const score = scores.get(index);
    if (score === undefined) throw new ProviderError('nonsense');
    return score;
  });
}
