import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { AI_PROVIDER_IDS } from '#renderer/manifest/registries/ai-providers.ts';
import { MODEL_TEXT_REFUSED, ModelName, model_text_allowed } from '#renderer/manifest/registries/model-names.ts';
import { SEARCH_LIMIT_MAX, SEARCH_QUERY, SearchHit } from './search.ts';

/** Default number of passages retrieved for a question. */
export const CONVERSE_LIMIT_DEFAULT = 12;

const PROVIDER_AND_MODEL_MESSAGE =
  'le fournisseur et le modèle du chat vont ENSEMBLE : un modèle se nomme chez un fournisseur, et un fournisseur sans modèle ne dit pas quoi appeler.';

export const ConverseRequest = with_rules(
  closed(() => ({
    query: SEARCH_QUERY,
    /** Continues this conversation. */
    conversation_id: UUID.nullish(),
    limit: z.int().min(1).max(SEARCH_LIMIT_MAX).default(CONVERSE_LIMIT_DEFAULT),
    provider: z.enum(AI_PROVIDER_IDS).nullish(),
    model: ModelName.nullish(),
  })),
  [
    {
      path: ['model'],
      holds: ({ model, provider }) => !model || model_text_allowed(model, provider ?? ''),
      message: MODEL_TEXT_REFUSED,
    },
    {
      path: ['provider'],
      holds: ({ model, provider }) => !model || Boolean(provider),
      message: PROVIDER_AND_MODEL_MESSAGE,
    },
    {
      path: ['model'],
      holds: ({ model, provider }) => !provider || Boolean(model),
      message: PROVIDER_AND_MODEL_MESSAGE,
    },
  ],
);
export type ConverseRequest = z.infer<typeof ConverseRequest>;

/** A cited passage. */
export const ConverseSource = SearchHit.partial({ chunk_id: true, title: true }).extend({
  /** The number by which the answer cites it. */
  marker: z.int().min(1),
  /** The sentence quoted from it. */
  quote: z.string().nullable(),
});
export type ConverseSource = z.infer<typeof ConverseSource>;

export const ConverseMeta = stripping(() => ({
  conversation_id: UUID,
  model: z.string(),
  prompt_tokens: COUNT.optional(),
  completion_tokens: COUNT.optional(),
  total_tokens: COUNT.optional(),
  cost_eur: z.number().min(0).nullish(),
  /** A cited source is past its validity date. */
  stale_sources: z.boolean(),
  /** No passage was found to answer with. */
  not_found: z.boolean(),
}));
export type ConverseMeta = z.infer<typeof ConverseMeta>;

/** An event of the streamed answer. The stream ends with one "meta" event, or one "error" event. */
export const ConverseStreamEvent = z.discriminatedUnion('type', [
  /**
   * Where the question is stored, sent first; and again once the whole text has been sent and only quotes are still to
   * come. Not every back end sends it, and readers skip the types that they don't know.
   */
  stripping(() => ({ type: z.literal('thread'), conversation_id: UUID, is_written: z.boolean() })),
  /** The next piece of the text. */
  stripping(() => ({ type: z.literal('delta'), text: z.string() })),
  /** The text and the sources sent so far were the model's reasoning: the answer only begins now. */
  stripping(() => ({ type: z.literal('restart') })),
  stripping(() => ({ type: z.literal('sources'), sources: z.array(ConverseSource) })),
  stripping(() => ({ type: z.literal('meta'), meta: ConverseMeta })),
  stripping(() => ({ type: z.literal('error'), code: z.string(), message: z.string() })),
]);
export type ConverseStreamEvent = z.infer<typeof ConverseStreamEvent>;

export const CONVERSE_CALL = define_call({
  path: 'converse',
  request: ConverseRequest,
  response: ConverseStreamEvent,
  creates: true,
});
