import { provider_can_stream } from '#contract/ai/process-models.ts';
import {
  CONVERSE_CALL,
  type ConverseMeta,
  type ConverseRequest,
  type ConverseSource,
  type ConverseStreamEvent,
} from '#contract/documents/conversation.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { Backend } from '../../http/backend.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { creation_id } from '../../http/repeated-creation.ts';
import { type SearchContext, search_passages } from '../../processing/search/search.ts';
import { type Model, open_model } from '../../providers/model-access.ts';
import type { Tokens } from '../../providers/model-use.ts';
import { empty_answer, quoted_answer, standalone_question, written_answer } from './answers.ts';
import { add_message, add_question, type Thread } from './thread.ts';

/** Used as the model's name in an answer that only quotes passages. */
const WITHOUT_MODEL = 'extraits';

type Exchange = { backend: Backend; request: ConverseRequest; model: Model | null; thread: Thread };
type Use = Tokens & { cost_eur: number | null };

const converse = define_operation({
  ...CONVERSE_CALL,
  rights: 'member',
}).stream(async ({ request, identity, headers, backend, look, change, signal }) => {
  const question = { id: creation_id({ identity, headers }), content: request.query };
  const opened = await change(async (tx) => ({
    model: await open_model(tx, backend.secrets, 'converse', 'llm', await chosen_model(tx, request)),
    thread: await add_question(tx, request.conversation_id ?? null, question),
  }));
  return answer({ look, change, signal, secrets: backend.secrets }, { backend, request, ...opened });
});

export const CONVERSE: Operation[] = [converse];

/** A member may name a model only where the firm allows it. */
async function chosen_model(tx: FirmTransaction, { provider, model }: ConverseRequest) {
  if (!provider || !model) return undefined;
  const is_open = await tx.row('select from company_settings where chat_modele_modifiable_par_membre');
  if (!is_open && tx.identity.role !== 'admin') {
    throw refuse('forbidden', 'Le choix du modèle de la conversation est réservé aux administrateurs du cabinet.');
  }
  if (!provider_can_stream(provider)) {
    throw refuse('refus_metier', 'Ce fournisseur ne peut pas servir la conversation. Choisissez-en un autre.');
  }
  return { provider, model };
}

async function* answer(given: SearchContext, exchange: Exchange): AsyncGenerator<ConverseStreamEvent> {
  const { backend, request, model, thread } = exchange;
  const { query, limit } = request;
  const place = { type: 'thread', conversation_id: thread.id } as const;
  // At once: the page must know where the question is even if the answer never comes.
  yield { ...place, is_written: false };

  const uses: Use[] = [];
  const context: SearchContext = { ...given, on_use: (tokens, cost_eur) => uses.push({ ...tokens, cost_eur }) };

  const standalone = model ? await standalone_question(context, model, query, thread.history) : query;
  // A question is often about one long contract, which may therefore give up to half of the passages.
  const hits = await search_passages(context, { query: standalone, limit }, Math.ceil(limit / 2));
  await context.look((tx) => backend.reads.note(tx, 'search_hybrid', request, hits));

  const question = { text: query, standalone, history: thread.history };
  const not_found = hits.length === 0;
  const write = () => (model ? written_answer(context, model, question, hits) : quoted_answer(question, hits));
  let content = '';
  let sources: ConverseSource[] = [];
  try {
    for await (const event of not_found ? empty_answer() : write()) {
      if (event.type === 'delta') content += event.text;
      else if (event.type === 'sources') sources = event.sources;
      else if (event.type === 'restart') [content, sources] = ['', []];
      yield event.type === 'written' ? { ...place, is_written: true } : event;
    }
  } finally {
    // An answer that was stopped or cut off is kept as far as it came.
    if (content) await context.change((tx) => add_message(tx, thread.id, { role: 'assistant', content }, sources));
  }

  // The only date that a source has is the document's own, which says nothing about how long it is valid.
  const stale_sources = false;
  const meta = { conversation_id: thread.id, model: model?.model ?? WITHOUT_MODEL, stale_sources, not_found };
  yield { type: 'meta', meta: { ...meta, ...total_use(uses) } };
}

/** All the calls behind one answer. The cost is known only when that of every call is. */
function total_use(uses: Use[]): Partial<ConverseMeta> {
  if (uses.length === 0) return {};
  const sum = (key: keyof Use) => uses.reduce((total, use) => total + (use[key] ?? 0), 0);
  return {
    prompt_tokens: sum('prompt_tokens'),
    completion_tokens: sum('completion_tokens'),
    total_tokens: sum('prompt_tokens') + sum('completion_tokens'),
    cost_eur: uses.every(({ cost_eur }) => cost_eur !== null) ? sum('cost_eur') : null,
  };
}
