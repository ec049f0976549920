/*
 * Drives a DialogSession without rendering anything: the tests call the same functions as the
 * user's gestures and then read the session state or the inputs derived for the form. The
 * processes come from the manifest, while source preparation and document writing are replaced by
 * small local adapters. A file's name decides its fate, since the preparation looks up its
 * decision by label and copies the label into the title. The titles received by the write mock
 * therefore tell which rows were sent, and in what order.
 */
import { expect, test, vi } from 'vitest';
import { source_entry_name } from '#renderer/core/processes/process-files.ts';
import type { ProcessRowResult } from '#renderer/core/processes/types.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import { DecisionRequiseProcessus, type RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ProcessusConfirmeDeclareProps, SourceAdapter } from './dialog-props.ts';
import { run_dialog } from './dialog-run.ts';
import { DialogSession } from './dialog-session.ts';
import { draft_summary, is_first_run_blocked, relaunch_indices } from './dialog-state.ts';
import { form_rows_input } from './form-inputs.ts';
import { add_sources, edit_text, enrich_rows, remove_rows, text_file } from './process-sources.ts';
import { apply_value, commit_row_value } from './row-gestures.ts';

/**
 * There is no existing_id, and has_invalid_decision refuses a republish choice without one, so the
 * tests settle this duplicate with skip or import_anyway.
 */
const DUPLICATE: RowDecision = {
  state: 'duplicate',
  reason_code: 'duplicate',
  choices: ['skip', 'import_anyway', 'republish'],
  duplicate_verdict: 'quasi',
};
/**
 * Looked up by label; a name that isn't listed here gives a ready row.
 */
const DECISIONS: Record<string, RowDecision> = {
  'copy.txt': DUPLICATE,
  'bad.txt': { state: 'refused', reason_code: 'source_refused' },
};
const files = (...names: string[]) => names.map((name) => text_file('texte', `${name}.txt`));

const prepare_import: SourceAdapter = async (sources) => ({
  rows: sources.map((source) => {
    const label = source_entry_name(source);
    const decision = DECISIONS[label] ?? { state: 'ready' };
    return { source, label, values: { title: label }, decision, preview_text: 'texte' };
  }),
});

/**
 * The given props are spread last, so a test can replace any default, including the adapters.
 */
function open(given: Partial<ProcessusConfirmeDeclareProps> = {}, process_id = 'document_ingest_batch') {
  const ingest_document = vi.fn(async (_inputs: Row) => ({ document_id: 'new' }));
  const callbacks = { onOpenChange: vi.fn(), onSuccess: vi.fn(), onError: vi.fn() };
  const process = confirmed_process_by_id(process_id);
  const session = new DialogSession(process, {
    ...{ process_id, open: true, slot: 'form', context: { entry: {} }, ...callbacks },
    source_adapters: { prepare_import },
    process_adapters: { ingest_document },
    ...given,
  });
  // Derived anew at each call, because the session replaces its state object on every change and
  // an earlier result would be stale.
  const shown = () => process.rows_input && form_rows_input(session, process.rows_input);
  const sent_titles = () => ingest_document.mock.calls.map(([{ title }]) => title);
  return { session, ingest_document, shown, sent_titles, ...callbacks };
}

test('sources past the cap are left out and counted; a failed preparation stores nothing', async () => {
  const { session } = open();
  await add_sources(session, files(...Array.from({ length: 198 }, (_, index) => `n${index}`)));
  // 198 rows are there already, so of these five only two fit under 200 and three are counted in
  // the notice.
  await add_sources(session, files(...'abcde'));
  expect(session.state.rows.slice(198).map(({ label }) => label)).toEqual(['a.txt', 'b.txt']);
  expect(session.state.notice).toBe('3 source(s) au-delà du plafond de 200.');

  const broken = open({ source_adapters: {} });
  await add_sources(broken.session, files('a'));
  expect(broken.onError).toHaveBeenCalledWith(new Error('Adaptateur de source absent : prepare_import'));
  // The preparing flag has to fall after a failure as well, or is_editable and can_run would keep
  // refusing.
  expect(broken.session.state).toMatchObject({ rows: [], preparing: false });
});

test('a single source takes what was typed in the draft, can be edited as text, and is replaced by the next', async () => {
  const { session } = open(
    { creation: { initial_metadata: true }, initial_row_values: { tags: ['bail'] } },
    'document_ingest_single',
  );
  // No source exists yet, so index 0 is the draft row, and the edit has to carry over to the first
  // source.
  commit_row_value(session, 0, 'tags', ['bail', 'loyer']);
  await add_sources(session, files('a'));
  edit_text(session, 'texte revu');
  const [row] = session.state.rows;
  expect(row?.values).toMatchObject({ title: 'a.txt', tags: ['bail', 'loyer'] });
  expect(row?.source instanceof File && [row.source.name, await row.source.text()]).toEqual(['a.txt', 'texte revu']);
  // The edited text has 10 characters. They count once, through the row, because draft_summary
  // ignores the text area while it previews a row.
  expect(draft_summary(session.state)).toMatchObject({ characters: 10, ready_count: 1, batch: false });

  await add_sources(session, files('b'));
  // The key is 2 and not 1: keys come from a counter that only advances, so a replaced row never
  // passes its key on.
  expect(session.state.rows.map(({ key, label }) => [key, label])).toEqual([['2', 'b.txt']]);
  remove_rows(session, ['2']);
  expect([session.state.text, is_first_run_blocked(session)]).toEqual(['', true]);
});

test('a run waits for every decision, runs once, and a relaunch resends only the plain failures', async () => {
  const { session, shown, ingest_document, sent_titles } = open({ relaunch_label: String, retry_label: 'Réessayer' });
  await add_sources(session, files('ok', 'down', 'late', 'copy', 'bad'));
  // Nothing is sent yet, because the duplicate at index 3 still lacks a choice.
  await run_dialog(session);
  expect(sent_titles()).toEqual([]);

  shown()?.decisions?.[3]?.onChoice?.('skip');
  // The answers are used in sending order: ok succeeds, down fails plainly, and late comes back as
  // a duplicate to decide. The skipped copy and the refused bad use up none.
  ingest_document
    .mockResolvedValueOnce({ document_id: 'new' })
    .mockRejectedValueOnce(new Error('Panne'))
    .mockRejectedValueOnce(new DecisionRequiseProcessus({ ...DUPLICATE, detail: 'Déjà déposé' }));
  // Both calls start in the same tick, and the second must find the running flag already set.
  await Promise.all([run_dialog(session), run_dialog(session)]);
  expect(sent_titles()).toEqual(['ok.txt', 'down.txt', 'late.txt']);
  expect(shown()?.results?.map((result) => result?.detail)).toEqual([undefined, 'Panne', ...Array(3).fill(undefined)]);
  expect(shown()?.locked).toEqual([true, false, false, true, true]);
  expect(shown()?.decisions?.[2]?.reason).toBe('Déjà déposé');
  // Row 2 failed with a decision, so it offers no retry before a choice is made, and the joint
  // relaunch leaves it out.
  expect([relaunch_indices(session), shown()?.retry?.indices]).toEqual([[1], [1]]);

  // Row 0 was written and isn't retryable, so this call must send nothing.
  await run_dialog(session, [0]);
  await run_dialog(session, [1]);
  shown()?.decisions?.[2]?.onChoice?.('import_anyway');
  await run_dialog(session, [2]);
  expect(sent_titles().slice(3)).toEqual(['down.txt', 'late.txt']);
  expect(
    shown()
      ?.results?.map((result) => result?.state)
      .join(),
  ).toBe('success,success,success,skipped,skipped');
});

test('a refused closing keeps everything; an accepted one drops the answer of the run', async () => {
  const onRemoveSource = vi.fn();
  // Passing onCancel is what lets close work while a run is under way.
  const { session, shown, onOpenChange, onSuccess } = open({ creation: {}, onCancel: vi.fn(), onRemoveSource });
  await add_sources(session, files('a', 'b'));
  const run = run_dialog(session);
  // During the run the row is only hidden, so that the result at index 1 still has its row.
  remove_rows(session, ['2']);
  onOpenChange.mockReturnValueOnce(false);
  session.close();
  expect([shown()?.keys, shown()?.hidden, onRemoveSource.mock.calls.length]).toEqual([['1', '2'], [1], 1]);
  // The mock now returns undefined, and only an explicit false refuses the closing.
  session.close();
  await run;
  // The closing itself lowers the running flag, since the abandoned run no longer touches the
  // state.
  expect(session.state).toMatchObject({ rows: [], results: undefined, running: false });
  expect(onSuccess).not.toHaveBeenCalled();
});

test('the enrichment blocks the run until it answers, and takes back only its own duplicates', async () => {
  const client_enrich = vi.fn(async () => new Map([['1', { decision: DUPLICATE, values: { title: 'Bail' } }]]));
  const { session } = open({ client_enrich });
  const enrich = async () => {
    await enrich_rows(session, new AbortController().signal);
    return session.state.rows.map(({ decision }) => decision.state);
  };
  await add_sources(session, files('a', 'copy'));
  expect(await enrich()).toEqual(['duplicate', 'duplicate']);
  client_enrich.mockResolvedValue(new Map());
  // The first row is ready again because its duplicate came from the enrichment. The second got
  // its own from the preparation and keeps it.
  expect(await enrich()).toEqual(['ready', 'duplicate']);
  expect(session.state.rows[0]?.values.title).toBe('Bail');

  // The key list shrinks from 1,2 to 1 and no longer equals the enriched one, so the enrichment is
  // due again.
  remove_rows(session, ['2']);
  expect(is_first_run_blocked(session)).toBe(true);
  await enrich();
  expect(is_first_run_blocked(session)).toBe(false);
});

test('in the assistant a selection takes one choice or one value, where each row allows it', async () => {
  const names = { column: '', selection: '', selection_hint: '', undecided: '' };
  const decision_labels = { ...names, add: 'Ajouter', import_distinct: 'Distinct' };
  const creation = { disposition: 'assistant', decision_labels } as const;
  const { session, shown } = open({ creation, duplicate_note: () => 'Sans effet.' });
  await add_sources(session, files('bad', 'a', 'copy', 'b'));
  const has_note = () => shown()?.decisions?.[2]?.reason?.endsWith('Sans effet.');
  expect(has_note()).toBe(true);
  // Keys 1, 2 and 3 stand for the refused, the ready and the duplicate row; b stays unselected.
  shown()?.table?.onSelectionChange(['1', '2', '3']);
  const actions = shown()?.table?.selection_actions?.actions ?? [];
  expect(actions.map(({ id }) => id.split(':')[0])).toEqual(['add', 'import_anyway', 'skip']);
  expect(actions[1]?.label).toBe('Distinct');
  actions[1]?.run(['1', '2', '3']);
  // Only the duplicate takes import_anyway. The refused row stays on skip and the ready one on
  // add.
  expect(shown()?.decisions?.map(({ choice }) => choice)).toEqual(['skip', 'add', 'import_anyway', 'add']);
  expect(has_note()).toBe(false);

  apply_value(session, 'title', 'selection');
  const values = (key: string) => session.state.rows.map((row) => row.values[key]);
  // The title comes from a.txt, the first selected row that isn't refused. The refused row keeps
  // its own, and b is outside the selection.
  expect(values('title')).toEqual(['bad.txt', 'a.txt', 'a.txt', 'b.txt']);

  // The first value on screen counts, never an empty one.
  commit_row_value(session, 1, 'document_date', '2026-01-01');
  commit_row_value(session, 2, 'document_date', '2026-02-02');
  // Row 3 comes first on screen but has no date, so row 2 supplies 2026-02-02, which also replaces
  // the date of row 1.
  apply_value(session, 'document_date', 'all', [3, 2, 1]);
  expect(values('document_date').slice(1)).toEqual(Array(3).fill('2026-02-02'));
});

test("a result adapter's report covers the rows that were sent, and is refused when it does not", async () => {
  const failed = { index: 0, state: 'failed', writes: [], error: new Error('Panne'), retryable: true } as const;
  const result_adapter = vi.fn((): ProcessRowResult[] => [failed]);
  const { session, onError } = open({ result_adapter });
  session.process = { ...session.process, row_writers: undefined, steps: [] };
  await add_sources(session, files('bad', 'a'));
  await run_dialog(session);
  const states = () => session.state.results?.map(({ index, state }) => `${index} ${state}`);
  // The adapter numbers its only result 0, counting the sent rows; it has to land on row 1,
  // because row 0 was refused.
  expect(states()).toEqual(['0 skipped', '1 failed']);

  // The empty report doesn't cover the one row sent, so the retry fails and the earlier results
  // stay. Row 1 is thus still retryable for the next call.
  result_adapter.mockReturnValueOnce([]).mockReturnValue([{ ...failed, state: 'success' }]);
  await run_dialog(session, [1]);
  expect(onError).toHaveBeenCalledWith(new Error('Rapport de processus désaligné'));
  await run_dialog(session, [1]);
  expect(states()).toEqual(['0 skipped', '1 success']);
});
