import { sentence_finder } from '#contract/documents/answering-sentence.ts';
import { SEARCH_LIMIT_DEFAULT, type SearchHit, type SearchRequest } from '#contract/documents/search.ts';
import { search_rag } from '#renderer/app/clients/search.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { partial_date_text } from '#renderer/core/views/model/date-precision.ts';
import type { WriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';

/** The most labels that one request may carry. */
const FACET_LABELS_MAX = 50;

export type DocumentHit = { document_id: string; title: string; best_chunk: SearchHit; match_count: number };

/** One hit a document, in the order of the documents' best passages. */
export function group_by_document(passages: readonly SearchHit[]): DocumentHit[] {
  const hits = new Map<string, DocumentHit>();
  for (const passage of passages) {
    const { document_id, title } = passage;
    const hit = hits.get(document_id) ?? { document_id, title, best_chunk: passage, match_count: 0 };
    hits.set(document_id, { ...hit, match_count: hit.match_count + 1 });
  }
  return [...hits.values()];
}

/** A hit shows three lines of its passage: a letterhead or a long beginning would take them all. */
const LEAVES_NO_ROOM = /\n|.{150}/;
const CODE = /^```/m;

/**
 * A passage as its hit shows it: from the sentence or the table row that answers on, unless that stands at the beginning
 * anyway. What it can't be understood without stands before it: the opening of its list, the column names.
 */
export function excerpt_of(passage: Pick<SearchHit, 'title' | 'heading_path' | 'content'>, query: string): string {
  const { content } = passage;
  const sentence = sentence_finder(query)(passage);
  if (!sentence?.is_about || CODE.test(content)) return content;
  const { block, text, opening } = sentence;
  if (block.kind === 'row') {
    const names = block.lead?.kind === 'row' ? `${content.slice(block.lead.start, block.lead.end)}\n` : '';
    return names + content.slice(block.start);
  }
  // Formatting within these first words hides them: the passage is then shown from its beginning.
  const start = content.indexOf(text.slice(0, 20), block.start);
  return start > 0 && LEAVES_NO_ROOM.test(content.slice(0, start)) ? `… ${opening}${content.slice(start)}` : content;
}

const validity_day = ({ validity_date }: Pick<SearchHit, 'validity_date'>) => validity_date?.slice(0, 10);

/** As in the documents table: "mars 2024" for a date known to the month. */
export function validity_text(
  passage: Pick<SearchHit, 'validity_date' | 'validity_precision'>,
  write_date: WriteDate,
): string | undefined {
  const day = validity_day(passage);
  return day && (partial_date_text(day, passage.validity_precision) ?? write_date(day));
}

/** The source is older than the end of the period that was asked for. */
export function is_stale(passage: SearchHit, period_to: string): boolean {
  const day = validity_day(passage);
  return day !== undefined && day < period_to;
}

/** Takes the first passage of each list, then the second of each, and so on, without repeats. */
function merge_by_rank(lists: readonly (readonly SearchHit[])[]): SearchHit[] {
  const ranked = lists
    .flatMap((list) => list.map((passage, rank) => ({ passage, rank })))
    .sort((one, other) => one.rank - other.rank || other.passage.score - one.passage.score);
  return [...new Map(ranked.map(({ passage }) => [passage.chunk_id, passage])).values()].slice(0, SEARCH_LIMIT_DEFAULT);
}

/** Throws its failure. A category with more descendants than a request takes is searched in several requests. */
export async function search_passages(request: Omit<SearchRequest, 'limit'>): Promise<SearchHit[]> {
  const labels = request.facet_categories ?? [];
  const lists: SearchHit[][] = [];
  for (let start = 0; start === 0 || start < labels.length; start += FACET_LABELS_MAX) {
    const result = await search_rag({ ...request, facet_categories: labels.slice(start, start + FACET_LABELS_MAX) });
    if (!result.ok) throw new CapabilityError(result.error);
    lists.push(result.value);
  }
  return merge_by_rank(lists);
}

const ERROR_KEYS = new Map<string, TextKey>([
  ['auth_missing', 'search.errors.session_expired'],
  ['auth_malformed', 'search.errors.session_expired'],
  ['no_tenant', 'search.errors.no_tenant'],
  ['provider_unavailable', 'search.errors.provider_unavailable'],
  ['provider_blocked', 'search.errors.provider_unavailable'],
  ['payload_too_large', 'search.errors.payload_too_large'],
  ['network_error', 'search.errors.network_error'],
  ['invalid_input', 'search.errors.invalid_input'],
]);

export function search_error_message(error: Error): TextKey {
  if (!(error instanceof CapabilityError)) return 'search.search_results.failed';
  return ERROR_KEYS.get(error.capability_error.code) ?? 'search.errors.failed';
}
