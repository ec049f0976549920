/*
 * Sends the ticked items for reprocessing and settles the selection against the answer.
 * `relaunch_selection` marks the stored selection as pending, awaits the call, then writes back
 * the remaining ticks and the outcome. The settling step is a pure function of the selection, the
 * items and the answer. Refreshing the cached views is separate, and takes the document ids whose
 * processing may have changed.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { ReprocessBulkResponse, ReprocessItem, ReprocessRefusalCode } from '#contract/documents/reprocessing.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { type BulkResult, reprocess_documents } from '#renderer/modules/documentation/data/reprocess-client.ts';
import { failure_kind, is_outcome_told, type RelaunchOutcome, refusals_of } from './outcomes.ts';
import {
  item_document_ids,
  relaunchable_processes,
  selection_key,
  selection_keys_of_items,
} from './selection-rules.ts';
import { type ProcessSelection, read_selection_state, update_selection_state } from './selection-store.ts';

/** Refusals that a second try may overcome. */
const RELAUNCH_KEEP_SELECTED_CODES: readonly ReprocessRefusalCode[] = [
  'ENQUEUE_FAILED',
  'LAUNCH_TIMEOUT',
  'TIME_BUDGET_EXCEEDED',
];

/** Undefined when the call threw. */
type RelaunchAnswer = BulkResult<ReprocessBulkResponse, ReprocessItem> | undefined;

/** Sends the items, unless a relaunch of this selection is already being sent. Returns the documents concerned. */
export async function relaunch_selection(store_key: string, table: string, items: readonly ReprocessItem[]) {
  const { pending, document_ids } = read_selection_state(store_key);
  if (pending) return [];
  // Set before the first await, so a second call for the same key finds it and returns an empty
  // list.
  update_selection_state(store_key, { pending: true, result: null });
  const answer = await reprocess_documents(items).catch(() => undefined);
  // Read again because ticks and shown documents may have changed during the call; settling the
  // earlier copy would undo them.
  const latest = read_selection_state(store_key);
  const { result, ...selection } = settle_relaunch(table, latest, items, answer);
  const is_told = is_outcome_told(result, document_ids, latest.document_ids);
  update_selection_state(store_key, { ...selection, result: is_told ? result : null, pending: false });
  // Returned after a failure too, as part of the items may have been queued.
  return item_document_ids(items);
}

/** The outcome of a relaunch, and the selection in which only what can be sent again is still ticked. */
export function settle_relaunch(
  table: string,
  selection: ProcessSelection,
  items: readonly ReprocessItem[],
  answer: RelaunchAnswer,
): ProcessSelection & { result: RelaunchOutcome } {
  const totals = answer?.ok ? answer.value : answer?.partial;
  const failure = answer?.ok ? null : answer ? failure_kind(answer.error) : 'network';
  // If the call threw, or failed without saying what remains, all items count as unsent.
  const unsent = answer?.ok ? [] : (answer?.remaining ?? items);
  const retryable = new Set(
    totals?.documents
      .filter(
        (document) => document.status === 'refused' && RELAUNCH_KEEP_SELECTED_CODES.includes(document.reason_code),
      )
      .map(({ document_id }) => document_id),
  );

  const kept_items = [...unsent, ...items.filter(({ document_id }) => retryable.has(document_id))];
  const kept = new Set(selection_keys_of_items(table, kept_items));
  const sent = new Set(selection_keys_of_items(table, items));
  // Starts from the current ticks, so nothing unticked meanwhile comes back. A key leaves only if
  // it was sent and is not kept; one ticked during the call is in neither set and stays.
  const selected = new Set([...selection.selected].filter((key) => kept.has(key) || !sent.has(key)));
  const processes = relaunchable_processes(table);
  // A document stays ticked as a whole only while all its relaunchable processes are.
  const is_whole = (id: string) => processes.every((process_id) => selected.has(selection_key(id, process_id)));
  return {
    selected,
    root_documents: new Set([...selection.root_documents].filter(is_whole)),
    result: { queued: totals?.queued ?? 0, ...refusals_of(totals, failure) },
  };
}

/** Refreshes everything that shows the processing of these documents. */
export function invalidate_process_views(client: QueryClient, keys: QueryKeys, document_ids: readonly string[]): void {
  const { processSelection, documents, processStates, cellProvenance, operationsRecent } = keys;
  const roots = [processSelection.root, documents.root, processStates.root, cellProvenance.root, operationsRecent];
  for (const queryKey of roots) void client.invalidateQueries({ queryKey });

  // One pass over the cache, however many documents there are.
  const ids = new Set<unknown>(document_ids);
  // The first two key parts are common to all documents and the third is the document id, which
  // the predicate looks up in the set.
  const status_root = keys.documentStatus(null).slice(0, 2);
  void client.invalidateQueries({ queryKey: status_root, predicate: ({ queryKey }) => ids.has(queryKey[2]) });
}
