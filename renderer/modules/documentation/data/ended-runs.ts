import { hashKey, type QueryClient } from '@tanstack/react-query';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { is_awaiting_processing, is_current_run } from '#renderer/core/processes/process-states.ts';
import type { OperationRun } from '#renderer/shell/workspace/operations.ts';
import type { DocumentRow } from './document-rows.ts';
import { refresh_edited_documents } from './documents-list.ts';

/** More rows than this are cheaper to read with the whole list. */
const SINGLE_ROWS_MAX = 10;

/**
 * Reads documents again that the cached list still shows as awaiting a run which has ended, whoever started it.
 * `is_polled` tells when the list is being read again anyway. Returns a function that stops it.
 */
export function follow_ended_runs(client: QueryClient, keys: QueryKeys, is_polled: () => boolean): () => void {
  const list_key = keys.documents.home('active');
  const watched = [hashKey(list_key), hashKey(keys.operationsRecent)];
  /** A run is answered once, so that a document that stays pending for another reason is not read for ever. */
  const answered = new Set<string>();

  function refresh(): void {
    const list = client.getQueryState<DocumentRow[]>(list_key);
    // The end of a read under way comes back here.
    if (!list?.data || list.fetchStatus !== 'idle' || is_polled()) return;
    const awaiting = new Set(list.data.filter(({ status }) => is_awaiting_processing(status)).map(({ id }) => id));
    if (awaiting.size === 0) return;
    const ids: string[] = [];
    for (const run of client.getQueryData<OperationRun[]>(keys.operationsRecent) ?? []) {
      const { run_id, document_id } = run;
      if (!run.is_terminal || !is_current_run(run) || !document_id || !awaiting.has(document_id)) continue;
      if (answered.has(run_id)) continue;
      answered.add(run_id);
      ids.push(document_id);
    }
    if (ids.length > SINGLE_ROWS_MAX) void client.invalidateQueries({ queryKey: list_key });
    else if (ids.length > 0) void refresh_edited_documents(client, keys, ids);
  }

  return client.getQueryCache().subscribe((event) => {
    if (event.type !== 'updated' || event.action.type !== 'success') return;
    // Not from inside the cache's own notification, which the read is still sending.
    if (watched.includes(event.query.queryHash)) setTimeout(refresh);
  });
}
