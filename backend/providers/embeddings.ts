import { z } from 'zod';
import { OutgoingError, outgoing_fetch } from '../http/outgoing-guard.ts';
import { refuse } from '../http/refusals.ts';
import type { ProviderAccess } from './model-access.ts';
import { VECTOR_PLACES } from './vector-space.ts';

/** Shorter than the page waits for an answer. */
const TIMEOUT_MS = 10_000;
/** It refuses fields that it doesn't know, and its model has the right length anyway. */
const WITHOUT_LENGTH = ['mistral'];

const EmbeddingsAnswer = z.object({
  data: z.array(z.object({ embedding: z.array(z.number()) })).min(1),
  usage: z.object({ prompt_tokens: z.int() }).optional(),
});

export type Embeddings = { vectors: number[][]; prompt_tokens: number };

/** The vectors of some texts. Refuses in words that an administrator can act on. */
export async function embed_texts(access: ProviderAccess, model: string, texts: string[]): Promise<Embeddings> {
  const { provider, address, api_key, may_be_private } = access;
  const body = { model, input: texts, ...(!WITHOUT_LENGTH.includes(provider) && { dimensions: VECTOR_PLACES }) };
  const answer = await outgoing_fetch(`${address.replace(/\/+$/, '')}/embeddings`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(api_key && { authorization: `Bearer ${api_key}` }) },
    body: JSON.stringify(body),
    timeout_ms: TIMEOUT_MS,
    may_be_private,
  }).catch(refuse_unreachable);
  if (answer.status === 401 || answer.status === 403) {
    throw refuse('refus_metier', 'Le fournisseur a refusé la clé. Vérifiez-la dans Paramètres › Fournisseurs.');
  }
  if (!answer.ok) {
    throw refuse('refus_metier', `Le fournisseur n’a pas accepté le modèle « ${model} » (réponse ${answer.status}).`);
  }
  const parsed = EmbeddingsAnswer.safeParse(await answer.json().catch(() => null));
  if (!parsed.success)
    throw refuse('refus_metier', 'La réponse du fournisseur n’est pas celle d’un modèle de vectorisation.');
  const { data, usage } = parsed.data;
  return { vectors: data.map(({ embedding }) => embedding), prompt_tokens: usage?.prompt_tokens ?? 0 };
}

function refuse_unreachable(error: unknown): never {
  if (!(error instanceof OutgoingError)) throw error;
  if (error.kind === 'blocked') {
    throw refuse('provider_blocked', 'L’adresse de ce fournisseur mène à un réseau privé : elle n’est pas appelée.');
  }
  throw refuse('provider_unavailable', 'Le fournisseur ne répond pas. Réessayez dans un instant.');
}
