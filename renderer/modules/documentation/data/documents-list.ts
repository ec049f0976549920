import { type QueryClient, type QueryKey, queryOptions, replaceEqualDeep } from '@tanstack/react-query';
import {
  DOCUMENT_ROWS_MAX,
  type DocumentsPageRequest,
  type DocumentsPageResponse,
} from '#contract/documents/document-reads.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { classifications_of, read_document_classifications } from '#renderer/app/clients/document-classifications.ts';
import {
  DOCUMENTS_READ_CEILING,
  read_dated_documents_page,
  read_documents_changes,
  read_documents_page,
} from '#renderer/app/clients/documents-read.ts';
import { share_rows_by_id } from '#renderer/core/views/model/row-identity.ts';
import { type DocumentRow, map_document_row } from './document-rows.ts';

export type DocumentsViewMode = DocumentsPageRequest['view_mode'];

/** Enough rows to fill the first page of the table. */
const FIRST_SCREEN_ROWS = 100;
/** The rows read around an edited one, whose place shifts when a colleague adds or removes documents. */
const NEIGHBOURHOOD_ROWS = 20;
/** The update time of a list that is still being read, which is therefore never taken for fresh. */
const PARTIAL_LIST_TIME = 0;

/**
 * The one cached list of the table, the explorer's counts, the dashboards and the import tracking. Unchanged rows keep
 * their identity from one read to the next.
 */
export const documents_list_query = (keys: QueryKeys, view_mode: DocumentsViewMode = 'active') =>
  queryOptions({
    queryKey: keys.documents.home(view_mode),
    staleTime: QUERY_FRESHNESS.liste,
    structuralSharing: share_rows_by_id,
    queryFn: ({ client, signal }) => read_documents_into_cache(client, keys, view_mode, signal),
  });

/** A complete list as it was read, whatever was edited in the cache since, and the revision of the library that it shows. */
type DatedList = { rows: DocumentRow[]; revision: string };
const latest_reads = new WeakMap<object, DatedList>();

/** True while the cached list holds only the first windows of its first read. */
export function is_partial_list({ dataUpdatedAt }: { dataUpdatedAt: number }): boolean {
  return dataUpdatedAt === PARTIAL_LIST_TIME;
}

/**
 * The first read shows its rows as they come; a later one leaves the previous list in place until it is complete, and
 * reads only the documents that have changed since.
 */
export async function read_documents_into_cache(
  client: QueryClient,
  keys: QueryKeys,
  view_mode: DocumentsViewMode,
  signal: AbortSignal,
): Promise<DocumentRow[]> {
  const key = keys.documents.home(view_mode);
  const query = client.getQueryCache().find<DocumentRow[]>({ queryKey: key, exact: true });
  const is_first_read = !query || is_partial_list(query.state);
  const shown_count = query?.state.data?.length ?? 0;
  const publish = (rows: DocumentRow[]) => {
    if (rows.length > shown_count) client.setQueryData(key, rows, { updatedAt: PARTIAL_LIST_TIME });
  };
  if (is_first_read && shown_count === 0) {
    const first_rows = await read_window(view_mode, 0, FIRST_SCREEN_ROWS, signal);
    if (first_rows.length < FIRST_SCREEN_ROWS) return first_rows;
    publish(first_rows);
  }
  const before = query && latest_reads.get(query);
  const list =
    (before && !is_first_read && (await read_changes(view_mode, before, signal))) ||
    (await read_dated_list(view_mode, { signal, ...(is_first_read && { onBatch: publish }) }));
  const { revision } = list;
  // Unchanged rows are held once, not twice.
  const shown = new Map(query?.state.data?.map((row) => [row.id, row]));
  const rows: DocumentRow[] = list.rows.map((row) => replaceEqualDeep(shown.get(row.id), row));
  if (query && revision) latest_reads.set(query, { rows, revision });
  return rows;
}

/** Undefined when the whole list has to be read instead, also after a failure. */
async function read_changes(view_mode: DocumentsViewMode, { rows, revision }: DatedList, signal: AbortSignal) {
  const changes = await read_documents_changes({ view_mode, since: revision }, signal).catch(() => null);
  if (!changes) return undefined;
  const changed = await classify(changes.rows, signal);
  if (changed.length + changes.gone.length === 0) return { rows, revision: changes.revision };
  const outdated = new Set([...changes.gone, ...changed.map(({ id }) => id)]);
  const list = [...rows.filter(({ id }) => !outdated.has(id)), ...changed].sort(in_listed_order);
  return { rows: list, revision: changes.revision };
}

/** The latest first, as the back end lists them. */
function in_listed_order(one: DocumentRow, other: DocumentRow): number {
  const [earlier, later] = [String(one.created_at), String(other.created_at)];
  return earlier === later ? Number(one.id > other.id) - 1 : Number(earlier < later) * 2 - 1;
}

type ReadOptions = { signal?: AbortSignal; onBatch?: (rows: DocumentRow[]) => void };

export const read_all_documents = async (view_mode: DocumentsViewMode, options?: ReadOptions) =>
  (await read_dated_list(view_mode, options)).rows;

/** `onBatch` receives the rows read so far after each full window. Past the ceiling it throws rather than cut the list. */
async function read_dated_list(view_mode: DocumentsViewMode, { signal, onBatch }: ReadOptions = {}) {
  // A document added meanwhile pushes the last row of a window into the next one, where it must not count twice.
  const rows = new Map<string, DocumentRow>();
  let first_revision: string | undefined;
  for (let offset = 0; offset < DOCUMENTS_READ_CEILING; offset += DOCUMENT_ROWS_MAX) {
    const { records, revision } = await read_dated_documents_page(view_mode, offset, DOCUMENT_ROWS_MAX, signal);
    if (offset === 0) first_revision = revision;
    for (const row of await classify(records, signal)) rows.set(row.id, row);
    const list = [...rows.values()];
    // What has changed during the read is among the changes since its beginning.
    if (records.length < DOCUMENT_ROWS_MAX) return { rows: list, revision: first_revision };
    onBatch?.(list);
  }
  throw new Error(
    `Chargement du fonds interrompu : plus de ${DOCUMENTS_READ_CEILING} documents à lister. Une pagination serveur est nécessaire à cette volumétrie — signalez-le.`,
  );
}

/** Reads the active list again after some of its documents were edited: of a long list, only their rows. */
export async function refresh_edited_documents(client: QueryClient, keys: QueryKeys, ids: readonly string[]) {
  const queryKey = keys.documents.home('active');
  const refreshed = await Promise.all(ids.map((id) => refresh_row(client, queryKey, id).catch(() => false)));
  if (refreshed.includes(false)) await client.invalidateQueries({ queryKey });
}

/** Refreshes what is read about the listed documents, such as the origin of their tags, but not the active list. */
export function invalidate_around_active_list(client: QueryClient, keys: QueryKeys): void {
  const list = client.getQueryCache().find({ queryKey: keys.documents.home('active') });
  void client.invalidateQueries({ queryKey: keys.documents.root, predicate: (query) => query !== list });
}

const latest_row_reads = new WeakMap<DocumentRow, Promise<unknown>>();

/** Returns false when the whole list has to be read instead. */
async function refresh_row(client: QueryClient, key: QueryKey, id: string): Promise<boolean> {
  const state = client.getQueryState<DocumentRow[]>(key);
  if (!state?.data || state.fetchStatus !== 'idle' || state.isInvalidated || is_partial_list(state)) return false;
  const index = state.data.findIndex((row) => row.id === id);
  const held = state.data[index];
  if (!held || state.data.length <= DOCUMENT_ROWS_MAX) return false;

  const read = read_window('active', Math.max(0, index - NEIGHBOURHOOD_ROWS / 2), NEIGHBOURHOOD_ROWS);
  latest_row_reads.set(held, read);
  const fresh = (await read).find((row) => row.id === id);
  if (!fresh) return false;
  // A later read of this row, or an edit that has replaced it meanwhile, is newer than this answer.
  if (latest_row_reads.get(held) === read) {
    client.setQueryData<DocumentRow[]>(key, (rows) => rows?.map((row) => (row === held ? fresh : row)));
  }
  return true;
}

async function read_window(view_mode: DocumentsViewMode, offset: number, limit: number, signal?: AbortSignal) {
  signal?.throwIfAborted();
  return classify(await read_documents_page(view_mode, offset, limit, signal), signal);
}

async function classify(records: DocumentsPageResponse, signal?: AbortSignal): Promise<DocumentRow[]> {
  const classifications = await read_document_classifications(records.map(({ id }) => id));
  signal?.throwIfAborted();
  return records.map((record) => map_document_row(record, classifications_of(classifications, record.id)));
}
