import { QueryExpansionOutput } from '#contract/documents/model-outputs.ts';
import type { SearchHit, SearchRequest } from '#contract/documents/search.ts';
import type { Secrets } from '../../database/secrets.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { WithTransactions } from '../../http/operation.ts';
import { chat_json } from '../../providers/chat.ts';
import { embed_texts } from '../../providers/embeddings.ts';
import { type Model, open_model } from '../../providers/model-access.ts';
import type { ModelUse } from '../../providers/model-use.ts';
import { ProviderError } from '../../providers/provider-error.ts';
import { rerank } from '../../providers/rerank.ts';
import { vector_space } from '../../providers/vector-space.ts';
import { allowed_documents } from './document-filters.ts';
import { has_vectors, type ListScope, passages_by_vector, passages_by_words } from './passage-lists.ts';
import { fold_duplicates, fuse, PASSAGES_PER_DOCUMENT, page_of, type ScoredPassage, site_share } from './ranking.ts';

const RERANKED_MIN = 32;
/** The page gives up on a search after 30 s, and a search may call three models. */
const EXPANSION_SILENCE_MS = 12_000;
const EMBEDDING_SILENCE_MS = 6000;

const EXPANSION_INSTRUCTIONS = `Tu aides un cabinet d’avocats à chercher dans ses documents. Pour la requête fournie, donne dans "synonyms" des synonymes et des termes juridiques voisins, et dans "hypothetical_document" un court paragraphe tel qu’en contiendrait un document qui y répond. Écris en français.`;

export type SearchContext = Pick<WithTransactions, 'look' | 'change'> &
  Pick<ModelUse, 'signal' | 'on_use'> & { secrets: Secrets };

/**
 * Searches the passages of the firm's active documents by their words, and by their meaning where the firm has a model
 * for it. Vectors made without a model are not used: they rank worse than the words alone.
 */
export async function search_passages(
  context: SearchContext,
  request: SearchRequest,
  per_document = PASSAGES_PER_DOCUMENT,
): Promise<SearchHit[]> {
  const { query, limit, min_score = 0 } = request;
  const { writer, embedder, reranker } = await context.look((tx) => open_models(tx, context.secrets, request));
  const expansion = writer && (await expand(context, writer, query));
  const meaning = [query, expansion?.hypothetical_document].filter(Boolean).join('\n\n');
  const vector = embedder && (await unless_provider_fails(embed(context, embedder, meaning)));
  // The database refuses the zero character, which a model can write as a JSON escape.
  const synonyms = expansion?.synonyms.join(' ').replaceAll('\0', ' ');
  const questions = synonyms ? [query, `${query} ${synonyms}`] : [query];

  async function read_lists(tx: FirmTransaction, scope: ListScope) {
    const by_words = [];
    for (const question of questions) by_words.push(await passages_by_words(tx, question, scope));
    return vector ? [...by_words, await passages_by_vector(tx, vector, scope, by_words.flat())] : by_words;
  }
  const { lists, site_articles } = await context.look(async (tx) => {
    const scope = { documents: await allowed_documents(tx, request), limit, per_document };
    return with_own_documents(tx, scope, read_lists);
  });

  const hits = fold_duplicates(fuse(lists).filter(({ score }) => score >= min_score));
  const pool = page_of(hits, Math.max(limit, RERANKED_MIN), per_document, site_articles);
  const reranked = reranker && (await unless_provider_fails(reorder(context, reranker, query, pool)));
  return page_of(reranked ?? hits, limit, per_document, site_articles);
}

/** Where site articles fill a list, the search is repeated without them, and what it finds is added to that list. */
async function with_own_documents(
  tx: FirmTransaction,
  scope: ListScope,
  read_lists: (tx: FirmTransaction, scope: ListScope) => Promise<ScoredPassage[][]>,
) {
  const lists = await read_lists(tx, scope);
  const { ids } = await tx.one<{ ids: string[] }>('select array(select document_id from seo_site_articles) as ids');
  const site_articles = new Set(ids);
  function is_crowded(list: ScoredPassage[]) {
    const own = list.filter(({ document_id }) => !site_articles.has(document_id));
    return list.length - own.length > site_share(scope.limit) && own.length < scope.limit;
  }
  if (!lists.some(is_crowded)) return { lists, site_articles };

  const own_lists = await read_lists(tx, { ...scope, left_out: ids });
  const completed = lists.map((list, index) => {
    const listed = new Set(list.map(({ chunk_id }) => chunk_id));
    const added = (own_lists[index] ?? []).filter(({ chunk_id }) => !listed.has(chunk_id));
    return [...list, ...added].sort((one, other) => other.score - one.score);
  });
  return { lists: completed, site_articles };
}

/** A model that has nothing to do here is not opened: the question is sent to a provider only when that helps. */
async function open_models(tx: FirmTransaction, secrets: Secrets, { expand_query }: SearchRequest) {
  const embedder = await unless_provider_fails(open_model(tx, secrets, 'recherche', 'embeddings'));
  return {
    embedder: embedder && (await has_vectors(tx, vector_space(embedder.model))) ? embedder : null,
    reranker: await unless_provider_fails(open_model(tx, secrets, 'recherche', 'reranker')),
    writer: expand_query ? await open_model(tx, secrets, 'converse', 'llm') : null,
  };
}

export const model_use = ({ change, signal, on_use }: SearchContext, source: ModelUse['source']): ModelUse => ({
  transact: change,
  source,
  signal,
  on_use,
});

/** For a call that only improves the result: the library stays searchable when a provider or its key is gone. */
export async function unless_provider_fails<T>(call: Promise<T>): Promise<T | null> {
  try {
    return await call;
  } catch (error) {
    if (!(error instanceof ProviderError)) throw error;
    console.warn(`search: going on without a model (${error.kind})`);
    return null;
  }
}

function expand(context: SearchContext, model: Model, query: string) {
  const request = { instructions: EXPANSION_INSTRUCTIONS, data: query, contract: QueryExpansionOutput };
  return chat_json(model, request, { ...model_use(context, 'search_expansion'), silence_ms: EXPANSION_SILENCE_MS });
}

async function embed(context: SearchContext, model: Model, text: string) {
  const use = { ...model_use(context, 'search_embedding'), silence_ms: EMBEDDING_SILENCE_MS };
  const [vector] = await embed_texts(model, [text], use);
  return vector && { vector, space: vector_space(model.model) };
}

async function reorder({ signal }: SearchContext, model: Model, query: string, hits: SearchHit[]) {
  const texts = hits.map(({ title, heading_path, content }) => [title, ...heading_path, content].join('\n'));
  const ranking = await rerank(model, query, texts, signal);
  return ranking.flatMap(({ index }) => hits[index] ?? []).map((hit) => ({ ...hit, reranked: true }));
}
