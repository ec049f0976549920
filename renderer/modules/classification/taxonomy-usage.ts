/*
 * Reads how many documents carry each category or tag, and which documents carry a given tag.
 * Usage is read window by window; if the first window fails because the database lacks the
 * function, the search facets stand in, with fewer rows and no dates. Failures come back as
 * results carrying a message for the user, which the query passes to `value_or_throw`. The
 * document list takes two passes: it gathers the nodes that carry the tag, then pages through the
 * library and resolves each page to nodes until none is left to find.
 */
import { queryOptions, skipToken } from '@tanstack/react-query';
import { CLASSIFICATIONS_PAGE_SIZE, TAG_DOCUMENTS_PAGE_SIZE } from '#contract/classification/assignments.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { compare_code_points, read_classification_data } from '#renderer/app/clients/document-classifications.ts';
import { is_failed_call } from '#renderer/app/clients/function-calls.ts';
import { read_search_facets } from '#renderer/app/clients/search.ts';
import { fetch_all_windows } from '#renderer/app/clients/windowed-reads.ts';
import {
  type CallResult,
  type CapabilityErrorInfo,
  error_text,
  make_capability_error,
} from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, translate } from '#renderer/i18n/translate.ts';
import { universal_classification_code } from '#renderer/manifest/classification-lookups.ts';

export const TAXONOMY_USAGE_CEILING = 20_000;
/** The search facets give at most this many rows. */
export const TAXONOMY_FACETS_LIMIT = 200;
/**
 * Bounds the list but not the total: 40 matching documents give a total of 40 and a list of 25.
 */
export const TAG_DOCUMENTS_PREVIEW_MAX = 25;

/**
 * Computed when the module loads, so a manifest without a usable code makes the import itself
 * throw. The call can precede the function because function declarations are hoisted.
 */
export const TAG_TYPE_CODE = tag_type_code();

function tag_type_code(): string {
  const code = universal_classification_code('entree_libre');
  if (code === null) throw new Error("Type universel d'Étiquettes absent ou ambigu.");
  return code;
}

export type TaxonomyDimension = 'category' | 'tag';

export type TaxonomyUsageRow = {
  /** The label of the category or tag. */
  value: string;
  doc_count: number;
  /**
   * Null in rows built from the search facets, which give no dates.
   */
  first_used: string | null;
  last_used: string | null;
};

export type TaxonomyUsage = {
  rows: TaxonomyUsageRow[];
  /** "module-documentation" when only the processed documents were counted. */
  perimetre: 'fonds' | 'module-documentation';
  /** The list may have been cut at `limite` rows. */
  saturee: boolean;
  /**
   * The limit of the source that was used: 20,000 for the windowed read, 200 for the search
   * facets.
   */
  limite: number;
};

/**
 * `refetchOnMount: 'always'` ignores `staleTime` at mount; `staleTime` still decides about the
 * other automatic reads, such as the one on window focus.
 */
export const taxonomy_usage_query = (keys: QueryKeys, dimension: TaxonomyDimension) => ({
  queryKey: keys.taxonomieUsage(dimension),
  staleTime: QUERY_FRESHNESS.referentiel,
  // Classifying a document does not refresh these counts, so a page reads them again when it opens.
  refetchOnMount: 'always' as const,
  queryFn: async ({ signal }: { signal: AbortSignal }) => value_or_throw(await read_taxonomy_usage(dimension, signal)),
});

/** Counts what carries a category besides the library's documents: entities, table rows and trashed documents. */
export const other_records_query = (keys: QueryKeys, category_id: string | undefined) =>
  queryOptions({
    queryKey: [...keys.taxonomieUsage('category'), 'other-records', category_id ?? ''],
    staleTime: QUERY_FRESHNESS.temps_reel,
    queryFn: category_id ? () => count_other_records(category_id) : skipToken,
  });

/**
 * Runs only with a category id, since the query passes `skipToken` otherwise. Its key extends the
 * category usage key, so invalidating that shorter key refreshes this count too.
 */
async function count_other_records(category_id: string): Promise<number> {
  const [row] = await read_classification_data({ projection: 'other_records', category_id });
  return Number(row?.['record_count']);
}

/** How many documents carry each category or each tag. Throws only when aborted. */
export async function read_taxonomy_usage(
  dimension: TaxonomyDimension,
  signal?: AbortSignal,
): Promise<CallResult<TaxonomyUsage>> {
  // Lets the catch block tell a failure of the first window from a later one.
  let windows = 0;
  try {
    const rows = await fetch_all_windows({
      windowSize: CLASSIFICATIONS_PAGE_SIZE,
      ceiling: TAXONOMY_USAGE_CEILING,
      signal,
      label: translate(dimension === 'tag' ? 'app.taxonomy_usage.tags' : 'app.taxonomy_usage.categories'),
      // Counted before the read starts: a failing first window leaves 1, and a failing second one
      // leaves 2.
      fetchWindow: (from, to) => {
        windows += 1;
        return read_taxonomy_usage_window(dimension, from, to);
      },
    });
    return { ok: true, value: { rows, perimetre: 'fonds', saturee: false, limite: TAXONOMY_USAGE_CEILING } };
  } catch (error) {
    // A cancelled read must stay a throw. Returned as a result, it would be logged and shown as a
    // failure.
    if (signal?.aborted) throw error;
    // Once a second window has been asked for, the function evidently exists, so a later error is
    // reported instead of being replaced by the narrower facet counts.
    if (windows <= 1 && is_missing_function_code(database_code(error))) return read_usage_from_facets(dimension);
    console.error('TAXONOMIE_USAGE_ERROR', error);
    return { ok: false, error: usage_error(error) };
  }
}

/**
 * `last` is inclusive and is only checked, because the read itself takes just an offset. If the
 * page size were 100, offset 200 would need last 299; another span throws rather than return rows
 * the caller did not ask for.
 */
export async function read_taxonomy_usage_window(
  dimension: TaxonomyDimension,
  offset: number,
  last: number,
): Promise<TaxonomyUsageRow[]> {
  if (last !== offset + CLASSIFICATIONS_PAGE_SIZE - 1) throw new Error('Fenêtre de taxonomie invalide.');
  const rows = await read_classification_data({ projection: 'usage', dimension, offset });
  return rows.map(({ value, doc_count, first_used, last_used }) => ({
    value: String(value),
    doc_count: Number(doc_count),
    first_used: text_or_null(first_used),
    last_used: text_or_null(last_used),
  }));
}

/**
 * If a value occurred twice, the later row would win, as a Map keeps the last entry for a key.
 */
export function usage_counts_by_value({ rows }: TaxonomyUsage): Map<string, number> {
  return new Map(rows.map(({ value, doc_count }) => [value, doc_count]));
}

/** The codes with which the database says that a function does not exist. */
export function is_missing_function_code(code: string | undefined): boolean {
  // The first code is PostgREST's, the second PostgreSQL's own. An undefined code gives false.
  return code === 'PGRST202' || code === '42883';
}

/** For a back end that cannot count the usage yet. */
async function read_usage_from_facets(dimension: TaxonomyDimension): Promise<CallResult<TaxonomyUsage>> {
  const facets = await read_search_facets();
  if (!facets.ok) return facets;
  const rows = facets.value
    .filter((facet) => facet.dimension === dimension)
    .map(({ value, doc_count }) => ({ value, doc_count, first_used: null, last_used: null }));
  // A complete list of exactly 200 rows looks the same as a cut one, so 200 sets the flag and 199
  // does not.
  const saturee = rows.length >= TAXONOMY_FACETS_LIMIT;
  return { ok: true, value: { rows, perimetre: 'module-documentation', saturee, limite: TAXONOMY_FACETS_LIMIT } };
}

/**
 * Errors that carry a `pg_code`, and failed calls, get the general message, so the database's
 * wording does not reach the user. Only the code `42501` is told apart, as `no_tenant`.
 */
function usage_error(error: unknown): CapabilityErrorInfo {
  const code = database_code(error);
  // Only the page's own failures, such as the ceiling, have a message that was written for the user.
  const own_message = error instanceof Error && !('pg_code' in error) ? error_text(error) : '';
  if (own_message !== '' && !is_failed_call(error)) return { code: 'internal_error', message: own_message };
  const message = describe_message('app.taxonomy_usage.read_failed');
  return make_capability_error(code === '42501' ? 'no_tenant' : 'internal_error', message);
}

function database_code(error: unknown): string | undefined {
  return error instanceof Error && 'pg_code' in error && typeof error.pg_code === 'string' ? error.pg_code : undefined;
}

export type TagDocument = { id: string; title: string; created_at: string | null };
export type TagDocuments = { documents: TagDocument[]; total: number };

/** Counts the documents that carry a tag and returns the most recent of them. */
export async function read_tag_documents(label: string, signal?: AbortSignal): Promise<TagDocuments> {
  // Works as a list of what is still to be found: matches are removed from it, and the loop ends
  // when it is empty. A tag without nodes gives a total of 0 without reading the library.
  const unmatched = await read_tag_nodes(label, signal);
  const documents: TagDocument[] = [];
  let total = 0;
  // A node is one document: once every node is matched, the rest of the library need not be read.
  for (let offset = 0; unmatched.size > 0; offset += TAG_DOCUMENTS_PAGE_SIZE) {
    // The reads are not given the signal, so cancellation takes effect between them.
    signal?.throwIfAborted();
    const page = await read_classification_data({ projection: 'document_page', offset });
    if (page.length === 0) break;
    signal?.throwIfAborted();
    const document_ids = page.map(({ id }) => String(id));
    const resolved = await read_classification_data({ projection: 'resolve_documents', document_ids });
    const nodes = new Map(resolved.map(({ document_id, noeud_id }) => [document_id, String(noeud_id)]));
    for (const { id, title, created_at } of page) {
      // `delete` tests and removes in one step, so a node that turns up again on a later page is
      // not counted twice.
      if (!unmatched.delete(nodes.get(id) ?? '')) continue;
      total += 1;
      // Counting goes on after the list is full. The 25 kept are the first ones met, so they are
      // the most recent only if the pages arrive newest first; the final sort merely orders what
      // was kept.
      if (documents.length === TAG_DOCUMENTS_PREVIEW_MAX) continue;
      documents.push({
        id: String(id),
        title: text_or_null(title) || translate('app.taxonomy_usage.untitled'),
        created_at: text_or_null(created_at),
      });
    }
    // A short page is the last one. When the library fills its last page exactly, the empty page
    // after it ends the loop instead.
    if (page.length < TAG_DOCUMENTS_PAGE_SIZE) break;
  }
  return { documents: documents.sort(newest_first), total };
}

/**
 * Reads pages until one comes back short; the set drops a node that is listed twice.
 */
async function read_tag_nodes(label: string, signal?: AbortSignal): Promise<Set<string>> {
  const nodes = new Set<string>();
  for (let offset = 0; ; offset += CLASSIFICATIONS_PAGE_SIZE) {
    signal?.throwIfAborted();
    const rows = await read_classification_data({ projection: 'tag_nodes', code: TAG_TYPE_CODE, label, offset });
    for (const { noeud_id } of rows) if (typeof noeud_id === 'string') nodes.add(noeud_id);
    if (rows.length < CLASSIFICATIONS_PAGE_SIZE) return nodes;
  }
}

/**
 * The arguments are swapped to get a descending order. Equal dates fall back on the id, so the
 * order does not depend on how the rows arrived.
 */
function newest_first(one: TagDocument, other: TagDocument): number {
  return compare_code_points(other.created_at ?? '', one.created_at ?? '') || compare_code_points(other.id, one.id);
}
