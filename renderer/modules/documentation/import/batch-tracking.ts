import { hashKey, type QueryCacheNotifyEvent, type QueryClient } from '@tanstack/react-query';
import { DocumentStatus } from '#contract/documents/ingest.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { documents_list_query } from '../data/documents-list.ts';
import {
  lot_document_ids,
  pending_lot_document_ids,
  STATUT_ABSENT,
  STATUT_SUIVI_INTERROMPU,
  type TrackedStatus,
} from './batch-snapshot.ts';
import { STATUS_TOKEN_NONE } from './batch-state.ts';
import type { LotImportStore } from './batch-store.ts';

export const STATUS_POLL_INTERVAL_MS = 3000;
export const POLLS_WITHOUT_STATUS_MAX = 40;
export const POLL_ERRORS_MAX = 20;
/** A read that never answers would stop the polling, and leave the library as it was. */
const POLL_TIME_LIMIT_MS = 120_000;

/**
 * Reads the documents list again while a document of the batch is being processed, and gives the store the statuses
 * of every complete read, whoever started it. Returns a function that stops it.
 */
export function track_batch_documents(store: LotImportStore, client: QueryClient, keys: QueryKeys): () => void {
  const list = documents_list_query(keys);
  const list_hash = hashKey(list.queryKey);
  const polls_without_status = new Map<string, number>();
  let read_token = STATUS_TOKEN_NONE;
  let failed_reads = 0;
  /** Set for as long as the polling is on. */
  let timer: ReturnType<typeof setTimeout> | undefined;

  function on_cache_event(event: QueryCacheNotifyEvent): void {
    if (event.type !== 'updated' || event.query.queryHash !== list_hash) return;
    const { action } = event;
    if (action.type === 'fetch') read_token = store.jeton_lecture();
    if (action.type === 'error') count_failed_read();
    // A direct write into the cache may be only the first part of the list.
    if (action.type === 'success' && !action.manual) publish_list();
  }

  function publish_list(): void {
    failed_reads = 0;
    const snapshot = store.getSnapshot();
    const missing = new Set(lot_document_ids(snapshot));
    if (missing.size === 0) return;
    const statuses = new Map<string, TrackedStatus>();
    for (const row of client.getQueryData(list.queryKey) ?? []) {
      const status = missing.has(row.id) ? DocumentStatus.safeParse(row.status).data : undefined;
      if (!status) continue;
      statuses.set(row.id, status);
      missing.delete(row.id);
    }
    const never_seen: [string, TrackedStatus][] = [];
    for (const id of missing) {
      const polls = (polls_without_status.get(id) ?? 0) + 1;
      polls_without_status.set(id, polls);
      if (snapshot.statuts.has(id)) statuses.set(id, STATUT_ABSENT);
      else if (polls >= POLLS_WITHOUT_STATUS_MAX) never_seen.push([id, STATUT_ABSENT]);
    }
    store.publier_statuts(statuses, read_token);
    store.publier_statuts(never_seen);
  }

  function count_failed_read(): void {
    failed_reads += 1;
    if (failed_reads < POLL_ERRORS_MAX) return;
    store.publier_statuts(pending_lot_document_ids(store.getSnapshot()).map((id) => [id, STATUT_SUIVI_INTERROMPU]));
  }

  function abandon_read(): void {
    void client.cancelQueries({ queryKey: list.queryKey, exact: true });
    count_failed_read();
  }

  /** The pause starts when a read has ended, so that reads of a large library never overlap. */
  function schedule_poll(): void {
    const own = setTimeout(async () => {
      const time_limit = setTimeout(abandon_read, POLL_TIME_LIMIT_MS);
      await client.prefetchQuery({ ...list, staleTime: 0, retry: false });
      clearTimeout(time_limit);
      if (timer === own) schedule_poll();
    }, STATUS_POLL_INTERVAL_MS);
    timer = own;
  }

  function stop_polling(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  function on_store_change(): void {
    const is_tracking = pending_lot_document_ids(store.getSnapshot()).length > 0;
    if (is_tracking && timer === undefined) schedule_poll();
    if (is_tracking || timer === undefined) return;
    stop_polling();
    polls_without_status.clear();
    // Not from inside the cache's own notification, which the read that ended the tracking is still sending.
    setTimeout(() => {
      for (const queryKey of [keys.documents.root, keys.approvals]) void client.invalidateQueries({ queryKey });
    });
  }

  const stops = [client.getQueryCache().subscribe(on_cache_event), store.subscribe(on_store_change), stop_polling];
  on_store_change();
  return () => {
    for (const stop of stops) stop();
  };
}
