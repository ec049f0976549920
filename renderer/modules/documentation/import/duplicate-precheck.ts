import {
  DUPLICATES_PRECHECK_CALL,
  DUPLICATES_PRECHECK_LIMITS,
  type DuplicatesPrecheckItem,
  type DuplicatesPrecheckRequest,
  type DuplicatesPrecheckResult,
} from '#contract/documents/comparison-and-duplicates.ts';
import { DOCUMENT_TEXT_MAX } from '#contract/documents/document-fields.ts';
import type { DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import { sha256_hex } from '#contract/kit/sha256-hex.ts';
import { invoke_function } from '#renderer/app/clients/function-calls.ts';
import { type ImportSource, markdown_of_source } from './import-sources.ts';

export type PrecheckAnswer = DuplicatesPrecheckResult & { threshold: number };

const PRECHECK_TIME_LIMIT_MS = 30_000;

/** Asks which of these files the firm already has. Throws when the call fails or gets no answer in time. */
export function precheck_duplicates(body: DuplicatesPrecheckRequest, signal?: AbortSignal) {
  const time_limit = AbortSignal.timeout(PRECHECK_TIME_LIMIT_MS);
  return invoke_function(DUPLICATES_PRECHECK_CALL, body, signal ? AbortSignal.any([signal, time_limit]) : time_limit);
}

/** Of the text as it would be stored. A document that holds the file's text unchanged is found by the file's own hash. */
export async function text_fingerprint(
  source: Extract<ImportSource, { kind: 'file' }>,
): Promise<DuplicatesPrecheckItem['text']> {
  const text = markdown_of_source(source, await source.file.text().catch(() => ''));
  if (text === '' || text.length > DOCUMENT_TEXT_MAX) return undefined;
  const sha256 = await sha256_hex(new TextEncoder().encode(text));
  // The cut may have split an emoji, and the back end refuses half of one.
  const prefix = text.slice(0, DUPLICATES_PRECHECK_LIMITS.text_prefix).replace(/\p{Surrogate}$/u, '');
  return sha256 ? { sha256, prefix, length: text.length } : undefined;
}

export function chunk_precheck_items(items: readonly DuplicatesPrecheckItem[]): DuplicatesPrecheckItem[][] {
  const chunks: DuplicatesPrecheckItem[][] = [];
  const has_room = (chunk: DuplicatesPrecheckItem[], item: DuplicatesPrecheckItem) =>
    chunk.length < DUPLICATES_PRECHECK_LIMITS.items &&
    (!item.text || chunk.filter(({ text }) => text).length < DUPLICATES_PRECHECK_LIMITS.text_items);
  for (const item of items) {
    const current = chunks.at(-1);
    if (current && has_room(current, item)) current.push(item);
    else chunks.push([item]);
  }
  return chunks;
}

/** The answers by `client_key`. Throws when a call fails or `signal` aborts. */
export async function precheck_in_chunks(
  items: readonly DuplicatesPrecheckItem[],
  call = precheck_duplicates,
  signal?: AbortSignal,
): Promise<Map<string, PrecheckAnswer>> {
  const answers = new Map<string, PrecheckAnswer>();
  for (const chunk of chunk_precheck_items(items)) {
    signal?.throwIfAborted();
    const response = await call({ items: chunk }, signal);
    signal?.throwIfAborted();
    for (const item of response.items) answers.set(item.client_key, { ...item, threshold: response.threshold });
  }
  return answers;
}

/** The answer in the form in which a refused deposit describes its duplicates. */
export function verdict_from_precheck(answer: PrecheckAnswer): DuplicateVerdictDetails {
  return {
    verdict: answer.verdict,
    seuil: answer.threshold,
    mesure: answer.measure,
    voisins: answer.candidates.map(({ match: _, ...neighbour }) => neighbour),
    fichier_origine: 'non_applicable',
  };
}

export function out_of_trash<Neighbour extends { document_id: string }>(neighbours: Neighbour[], id: string) {
  return neighbours.map((neighbour) =>
    neighbour.document_id === id ? { ...neighbour, en_corbeille: false } : neighbour,
  );
}

export function verdict_after_restore(answer: PrecheckAnswer, document_id: string): PrecheckAnswer {
  return { ...answer, verdict: 'exact_actif', candidates: out_of_trash(answer.candidates, document_id) };
}
