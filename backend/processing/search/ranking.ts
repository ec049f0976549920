import { DUPLICATE_SOURCES_MAX, type SearchHit } from '#contract/documents/search.ts';

/** The usual constant of reciprocal rank fusion. */
const FUSION_K = 60;
/** A document's usual share of a page. */
export const PASSAGES_PER_DOCUMENT = 3;

/** `score` goes from 0 to 1. */
export type ScoredPassage = Omit<SearchHit, 'rrf_score' | 'reranked' | 'doublons'>;

/** One list out of several, each best first: a passage gains from each list by its rank there. */
export function fuse(lists: ScoredPassage[][]): SearchHit[] {
  const hits = new Map<string, SearchHit>();
  for (const list of lists) {
    for (const [index, passage] of list.entries()) {
      const known = hits.get(passage.chunk_id);
      const score = Math.max(passage.score, known?.score ?? 0);
      const rrf_score = (known?.rrf_score ?? 0) + 1 / (FUSION_K + index + 1);
      hits.set(passage.chunk_id, { ...passage, score, rrf_score });
    }
  }
  return [...hits.values()].sort((one, other) => other.rrf_score - one.rrf_score);
}

/** The same sentence under other headings is another passage: it is about something else. */
export const wording_of = ({ heading_path, content }: ScoredPassage) => [...heading_path, content.trim()].join('\n');

/** Of passages with the same wording, the first stays and lists the others under `doublons`. */
export function fold_duplicates(hits: SearchHit[]): SearchHit[] {
  const groups = new Map<string, { first: SearchHit; copies: SearchHit[] }>();
  for (const hit of hits) {
    const text = wording_of(hit);
    const group = groups.get(text);
    if (group) group.copies.push(hit);
    else groups.set(text, { first: hit, copies: [] });
  }
  return [...groups.values()].map(({ first, copies }) => {
    if (copies.length === 0) return first;
    const sources = copies.slice(0, DUPLICATE_SOURCES_MAX).map(duplicate_source);
    return { ...first, doublons: { sources, liste_complete: sources.length === copies.length } };
  });
}

function duplicate_source({ chunk_id, document_id, title, index_chunk, rrf_score }: SearchHit) {
  return { chunk_id, document_id, title, index_chunk, rrf_score };
}

/** The first `per_document` passages of each document, in their order. */
export function within_share<T extends { document_id: string }>(passages: T[], per_document: number): T[] {
  const counts = new Map<string, number>();
  return passages.filter(({ document_id }) => {
    const count = (counts.get(document_id) ?? 0) + 1;
    counts.set(document_id, count);
    return count <= per_document;
  });
}

/** The articles of the firm's websites share this part of a page: a site has dozens on each subject of its clients. */
export const site_share = (limit: number) => Math.ceil(limit / 2);

/**
 * The best `limit` hits. A document, or the site articles together, exceed their share only to fill the page. A share
 * above the usual one never takes the place of another document: a question that compares two gets passages of both.
 */
export function page_of(
  hits: SearchHit[],
  limit: number,
  per_document: number,
  site_articles: ReadonlySet<string> = new Set(),
): SearchHit[] {
  const fair = within_share(hits, per_document);
  const excess = new Set(fair.filter(({ document_id }) => site_articles.has(document_id)).slice(site_share(limit)));
  const within = (share: number) => within_share(hits, share).filter((hit) => !excess.has(hit));
  const one_each = within_share(within(Math.min(per_document, PASSAGES_PER_DOCUMENT)).slice(0, limit), 1);
  const by_priority = new Set([...one_each, ...within(per_document), ...fair, ...hits]);
  const chosen = new Set([...by_priority].slice(0, limit));
  return hits.filter((hit) => chosen.has(hit));
}
