/*
 * Checks the relaunch path without a back end: which items a selection sends, what stays ticked
 * after each kind of answer, and how the outcome reads. Further tests cover the estimate total and
 * the eviction of idle selections. The constants describe three documents ticked as a whole, and
 * the tests derive their cases from them without changing them. The last test writes to the shared
 * selection store, so its keys must not clash with those of other tests.
 */
import { expect, test } from 'vitest';
import type { ReprocessBulkDocument, ReprocessRefusalCode } from '#contract/documents/reprocessing.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { estimate_total_cost } from './estimate.ts';
import { relaunch_outcome_text } from './outcomes.ts';
import { settle_relaunch } from './relaunch.ts';
import { selection_items, whole_selection, with_pairs, without_unlisted } from './selection-rules.ts';
import { read_selection_state, SELECTION_STORE_IDLE_MAX, update_selection_state } from './selection-store.ts';

const TABLE = 'documents';
const IDS = ['a', 'b', 'c'];
const ALL = whole_selection(TABLE, IDS);
/**
 * One item for each document, in the order of IDS; the slice used below relies on that order.
 */
const ITEMS = selection_items(TABLE, IDS, ALL);
const refused = (document_id: string, reason_code: ReprocessRefusalCode): ReprocessBulkDocument => ({
  document_id,
  requested: ['process_knowledge'],
  status: 'refused',
  reason_code,
});

// Unticking 'graph' must remove the orchestrator item too, since sending it would stand for the
// whole document again. The remaining processes, such as 'chunking', are then sent one by one.
test('a whole document is sent as its orchestrator, until one of its processes is unticked', () => {
  expect(ITEMS).toEqual(IDS.map((document_id) => ({ document_id, process_id: 'process_knowledge' })));
  const items = selection_items(TABLE, ['a'], with_pairs(ALL, ['a'], 'graph', false)).map((item) => item.process_id);
  expect(items).toContain('chunking');
  expect(items.filter((id) => id === 'graph' || id === 'process_knowledge')).toEqual([]);
  expect(without_unlisted(ALL, ['b'])).toEqual(whole_selection(TABLE, ['b']));
});

// Of three documents, 'a' could not be queued and stays ticked, 'b' is in the trash and 'c' was
// not found, so both are unticked. The text counts 2 refused plus 1 not found as 3.
test('after a relaunch, only the failures that can be retried stay ticked', () => {
  const documents = [refused('a', 'ENQUEUE_FAILED'), refused('b', 'DOCUMENT_IN_TRASH')];
  const value = { documents, not_found: ['c'], queued: 0, refused: 2 };
  const { result, ...selection } = settle_relaunch(TABLE, ALL, ITEMS, { ok: true, value });
  expect(selection).toEqual(whole_selection(TABLE, ['a']));
  expect(relaunch_outcome_text(result, translate)).toBe(
    '0 relancé · 3 refusés · Mise en file impossible · Document dans la corbeille · Document introuvable ou inaccessible',
  );
});

// The first item was queued before the failure, so only 'b' and 'c' stay ticked. An undefined
// answer stands for a thrown call: nothing is known to be sent, hence the full selection and a
// network failure.
test('a failed call keeps what was not sent, a thrown one keeps everything', () => {
  const { result, ...selection } = settle_relaunch(TABLE, ALL, ITEMS, {
    ok: false,
    error: { code: 'no_tenant', message: 'Refusé' },
    partial: { documents: [], not_found: [], queued: 1, refused: 0 },
    remaining: ITEMS.slice(1),
  });
  expect(selection).toEqual(whole_selection(TABLE, ['b', 'c']));
  expect(relaunch_outcome_text(result, translate)).toMatch(
    /^1 relancé · 0 refusé · Droits insuffisants · Bilan partiel/,
  );
  expect(settle_relaunch(TABLE, ALL, ITEMS, undefined)).toMatchObject({ ...ALL, result: { failure: 'network' } });
});

// The document and the total both say 2; only the line cost varies. A null there must make the
// whole total unknown.
test.each([
  [0.5, 2],
  [null, undefined],
])('with a process line that costs %s, the total is %s', (cost_eur, expected) => {
  const plan = { requested: ['graph'], processes: ['graph'], selector: { process_id: 'graph' } };
  const flags = { widened: false, extended_by_data: false, plan_uncertain: false, characters: 1, file_bytes: null };
  const process_lines = [{ process_id: 'graph', characters: 1, cost_eur }];
  const total = estimate_total_cost({
    documents: [{ document_id: 'a', status: 'estimated', ...plan, ...flags, process_lines, cost_eur: 2 }],
    not_found: [],
    processes: [],
    total: { documents: 1, refused: 0, cost_eur: 2 },
    pricing_visible: true,
  });
  expect(total).toBe(expected);
});

// The loop's `<=` adds one idle selection more than the maximum, which pushes out 'idle-0'.
// Reading it then yields an empty selection, while 'idle-1' still has its 3 documents. The pending
// entry is older than both and survives.
test('the store forgets the oldest idle selections, never one that is being sent', () => {
  update_selection_state('sending', { pending: true });
  for (let index = 0; index <= SELECTION_STORE_IDLE_MAX; index += 1) update_selection_state(`idle-${index}`, ALL);
  expect(read_selection_state('sending').pending).toBe(true);
  expect(['idle-0', 'idle-1'].map((key) => read_selection_state(key).root_documents.size)).toEqual([0, 3]);
});
