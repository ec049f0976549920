/*
 * Tests how a declared process checks its inputs, runs its rows and reports the outcome. Most
 * cases drive the batch import through mocked writers, and follow a row from its decision to its
 * result and on into a retry, where the results of the first run are passed back as
 * `previous_results`. Two tests alter the batch declaration to reach a separate relations writer
 * and a process without row writers. The last block runs without adapters, against the back end.
 */
import { describe, expect, test, vi } from 'vitest';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { confirmed_process_by_id } from '#renderer/manifest/projection-lookups.ts';
import { DecisionRequiseProcessus, type RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import { run_declared_process, run_process } from './run-declared-process.ts';
import type { ConfirmedProcess, DeclaredProcessOptions, ProcessFileSource, RowScheduler } from './types.ts';

const BATCH = 'document_ingest_batch';
const CONTEXT = { role: 'membre', entry: {} };
const READY: RowDecision = { state: 'ready' };
const ROW = { title: 'Bail' };
/**
 * Four bytes long, which matches the `file_size: 4` that some rows give. The extension in capitals
 * has to pass the format check as well.
 */
const PDF = new File(['%PDF'], 'Acte.PDF');
const NODE = '0b8f6c1e-7c1a-4a55-9d43-3f1f7a1c2e10';
const RELATION = { type_code: 'cite', cible: { noeud_id: NODE } };

/**
 * Has no `choice` by default, so `duplicate({})` is a duplicate that nobody has decided yet.
 */
const duplicate = (more: Partial<RowDecision>): RowDecision => ({
  state: 'duplicate',
  reason_code: 'duplicate',
  choices: ['skip', 'import_anyway', 'republish'],
  ...more,
});
/**
 * The options of a run with one row; file, row and decision stay aligned because each list has one
 * entry.
 */
const one = (row: Row = ROW, file: ProcessFileSource = PDF, decision = READY) => ({
  file,
  rows: [row],
  decisions: [decision],
});
/**
 * The republish mock echoes the id it receives, since an answer with another id makes the row
 * fail.
 */
const writers = () => ({
  ingest_document: vi.fn(async (_inputs: Row) => ({ document_id: 'new' })),
  republish_document: vi.fn(async ({ document_id }: Row) => ({ document_id })),
});

// Each case breaks one rule that concerns the whole run. With no options at all, the zero files,
// rows and decisions agree in length, so the run gets past the decisions and stops at the file
// check. "constructor" is a name that every plain object inherits, and must not pass as a known
// reason.
test.each<[DeclaredProcessOptions, string]>([
  [{ ...one(), previous_results: [] }, 'Résultats de reprise désalignés'],
  [{ ...one(), retry_indices: [0] }, 'Indices de reprise invalides'],
  [{ ...one(), rows: [ROW, ROW] }, 'Décisions de lignes incomplètes'],
  [{}, 'Fichier de processus absent'],
  [one(ROW, PDF, { state: 'refused', reason_code: 'constructor' }), 'Motif de ligne inconnu : constructor'],
  [one(ROW, PDF, duplicate({ choices: ['skip', 'skip'] })), 'Choix de doublon invalides'],
  [one(ROW, PDF, duplicate({})), 'Doublon sans choix explicite'],
  [one(ROW, PDF, duplicate({ choice: 'republish', existing_id: ' ' })), 'Republication sans identité existante'],
])('inconsistent inputs stop the whole run before any write: %#', async (options, message) => {
  const adapters = writers();
  await expect(run_declared_process(BATCH, CONTEXT, {}, adapters, options)).rejects.toThrow(message);
  expect(adapters.ingest_document).not.toHaveBeenCalled();
});

// These faults lie in one row's own file or values. In the case of the repeated relation the two
// entries differ in form only: an absent `sens` counts as "sortant", so both name the same link.
test.each<[Row, ProcessFileSource, string]>([
  [ROW, new File([], 'a.pdf'), 'Fichier de processus vide'],
  [ROW, { kind: 'chemin', chemin: 'a', nom: 'a.pdf', taille: 25_000_001 }, 'Fichier de processus trop grand'],
  [ROW, { kind: 'file', file: PDF, nom: 'a.exe' }, 'Format de fichier refusé'],
  [{ title: 'x'.repeat(501) }, PDF, `Champ de ligne trop long : ${BATCH}.title`],
  [{ ...ROW, document_date: '2024-1-5' }, PDF, 'Date de ligne invalide'],
  [{ ...ROW, tags: 'bail' }, PDF, 'Type de champ de ligne invalide'],
  [{ ...ROW, tags: ['x'.repeat(51)] }, PDF, 'Valeur de ligne trop longue'],
  [{ ...ROW, tags: [...'abcdefghijk'] }, PDF, 'Trop de valeurs de ligne'],
  [{ ...ROW, relations: Array(21).fill(RELATION) }, PDF, 'Nombre de relations de ligne invalide'],
  [{ ...ROW, relations: [RELATION, { ...RELATION, sens: 'sortant' }] }, PDF, 'Relation de ligne répétée'],
  [{}, PDF, `Entrée liée absente : ${BATCH}.title`],
])('a bad row fails alone: %#', async (row, file, message) => {
  // The second row is valid and has to succeed, which shows that the first row's failure did not
  // stop the run.
  const options = { file: [file, PDF], rows: [row, { ...ROW, file_size: 4 }], decisions: [READY, READY] };
  const { ok, row_results } = await run_declared_process(BATCH, CONTEXT, {}, writers(), options);
  expect(ok).toBe(false);
  expect(row_results).toMatchObject([{ state: 'failed', retryable: true }, { state: 'success' }]);
  expect(row_results?.[0]?.error?.message).toContain(message);
});

test('each row goes to the writer of its decision, and a retry runs only the chosen failed rows', async () => {
  const adapters = writers();
  const asked_again = new DecisionRequiseProcessus(duplicate({ choice: 'import_anyway' }));
  // The one-time rejections are used up in call order: row 0 is asked for a new decision and row 1
  // meets the network error. Later calls reach the normal writer and succeed.
  adapters.ingest_document.mockRejectedValueOnce(asked_again).mockRejectedValueOnce(new Error('réseau'));
  const decisions = [
    READY,
    READY,
    duplicate({ choice: 'skip' }),
    duplicate({ choice: 'republish', existing_id: 'old' }),
  ];
  const options = { file: Array(4).fill(PDF), rows: Array(4).fill({ ...ROW, relations: [RELATION] }), decisions };

  const first = await run_declared_process(BATCH, CONTEXT, {}, adapters, options);
  expect(first.row_results?.map(({ state }) => state)).toEqual(['failed', 'failed', 'skipped', 'success']);
  // The rejected decision carried the choice "import_anyway". The result must hold it without a
  // choice, so that the user has to choose again.
  expect(first.row_results?.[0]?.decision).toEqual(duplicate({}));
  expect(first.row_results?.[3]).toMatchObject({ operation: 'republish', value: { document_id: 'old' } });

  // Row 3 is chosen but already written, so only row 1 runs. Row 0 also failed but is not chosen,
  // and keeps its earlier result.
  const retry = { ...options, previous_results: first.row_results, retry_indices: [1, 3] };
  const second = await run_declared_process(BATCH, CONTEXT, {}, adapters, retry);
  expect(second.row_results?.map(({ state }) => state)).toEqual(['failed', 'success', 'skipped', 'success']);
  expect(adapters.republish_document).toHaveBeenCalledTimes(1);
  // The writer receives each relation flattened: `cible.noeud_id` becomes `target_noeud_id`.
  expect(adapters.ingest_document).toHaveBeenLastCalledWith({
    entry: {},
    file: PDF,
    title: 'Bail',
    decision: READY,
    relations: [{ type_code: 'cite', target_noeud_id: NODE }],
  });
});

test('a row whose relations failed resumes without creating a second record', async () => {
  const batch = confirmed_process_by_id(BATCH);
  // Sends the relations to a step of their own, after the one that creates the record. The record
  // can then exist while its links have failed, which is the "partial" state.
  const process: ConfirmedProcess = {
    ...batch,
    row_writers: batch.row_writers && { ...batch.row_writers, relations: 'link' },
    steps: [
      ...batch.steps,
      {
        id: 'link',
        source: { kind: 'capacity', name: 'link' },
        inputs: [
          { name: 'id', from: 'result', key: 'document_id', type: 'string' },
          { name: 'relations', from: 'row_relations', key: 'relations', type: 'array' },
        ],
      },
    ],
  };
  // Rejects once, then returns undefined, which counts as a success.
  const adapters = { ...writers(), link: vi.fn().mockRejectedValueOnce(new Error('refus')) };
  const options = one({ ...ROW, relations: [RELATION] });
  const retry = (previous_results: DeclaredProcessOptions['previous_results']) =>
    run_process(process, CONTEXT, {}, adapters, { ...options, previous_results });

  const { row_results = [] } = await retry(undefined);
  expect(row_results).toMatchObject([{ state: 'partial', retryable: true, value: { document_id: 'new' } }]);
  // With the record's id blanked there is nothing left to attach the relations to, so the row
  // stays partial and can no longer be retried.
  const lost = await retry(row_results.map((result) => ({ ...result, value: { document_id: '' } })));
  expect(lost.row_results).toMatchObject([{ state: 'partial', retryable: false }]);

  // The resumed result still lists the `ingest` write, carried over from the first run: the writer
  // itself is called once over all three runs.
  expect(await retry(row_results)).toMatchObject({
    ok: true,
    row_results: [{ state: 'success', writes: [{ writer_id: 'ingest' }, { writer_id: 'link', error: null }] }],
  });
  expect(adapters.link).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'new' }));
  expect(adapters.ingest_document).toHaveBeenCalledTimes(1);
});

test('a republication needs its target, and fails for good when it answers with another record', async () => {
  const options = one(ROW, new File(['v2'], 'v2.md'));
  const adapters = { republish_document: () => ({ document_id: 'other' }) };
  const run = (context: Row) => run_declared_process('document_republish', context, {}, adapters, options);
  // Without `document_id` in the context the whole run rejects. With it, the answer "other" does
  // not match "old", so only the row fails, and it is not retryable.
  await expect(run(CONTEXT)).rejects.toThrow('Cible de processus absente');
  expect((await run({ ...CONTEXT, document_id: 'old' })).row_results).toMatchObject([
    { state: 'failed', retryable: false, error: new Error('Identité rendue invalide : document_republish.republish') },
  ]);
});

test('a scheduler can run a failed row again, but never a running or a written one', async () => {
  const adapters = writers();
  adapters.ingest_document.mockRejectedValueOnce(new Error('occupé'));
  // The first call is still running when the second one asks for the same row, and the second is
  // refused. Once the first has failed, the row may run again with an extra context. The last call
  // finds it written and adds no writer call, which is why two entries are expected below, not
  // three.
  const schedule_rows: RowScheduler = async (_plan, run_row) => {
    const running = run_row(0);
    await expect(run_row(0)).rejects.toThrow('Indice de ligne invalide ou déjà en cours');
    await running;
    await run_row(0, { entry: { lot: 1 } });
    return [await run_row(0)];
  };
  expect((await run_declared_process(BATCH, CONTEXT, {}, adapters, { ...one(), schedule_rows })).ok).toBe(true);
  expect(adapters.ingest_document.mock.calls.map(([{ entry }]) => entry)).toEqual([{}, { lot: 1 }]);

  // An empty report for one row is misaligned, so the run rejects instead of passing for a
  // success.
  const silent = { ...one(), schedule_rows: async () => [] };
  await expect(run_declared_process(BATCH, CONTEXT, {}, adapters, silent)).rejects.toThrow(
    'Rapport de lignes désaligné',
  );
});

test('a simple process with rows checks them all first, and receives only those to be written', async () => {
  // Without `row_writers` the run goes through the plain steps, and `send` receives all the rows
  // in one call.
  const process: ConfirmedProcess = {
    ...confirmed_process_by_id(BATCH),
    row_writers: undefined,
    steps: [
      {
        source: { kind: 'process', name: 'send' },
        inputs: [{ name: 'rows', from: 'rows', key: 'rows', type: 'array' }],
      },
    ],
  };
  const skip = duplicate({ choice: 'skip' });
  const run = (options: DeclaredProcessOptions) =>
    run_process(process, CONTEXT, {}, { send: ({ rows }) => rows }, options);
  const options = { file: [PDF, PDF], rows: [{ ...ROW, file_size: 4 }, { title: 7 }] };
  // The title 7 has the wrong type but belongs to a skipped row, so it is not checked. The row
  // that is sent has lost `file_size` and gained its decision.
  expect((await run({ ...options, decisions: [READY, skip] })).value).toEqual([{ ...ROW, decision: READY }]);
  // Once both rows are to be written, the same bad title rejects the whole run, because there are
  // no row writers to let it fail alone.
  await expect(run({ ...options, decisions: [READY, READY] })).rejects.toThrow('Type de champ de ligne invalide');
});

describe('against the back end', () => {
  set_up_page_firm();
  // No adapters are passed, so these steps cannot depend on a mock supplied by the test.
  const create = (label: string, parent_id: string) =>
    run_declared_process('category_create_with_parent', { role: 'admin' }, { label, description: '', parent_id });

  test('a failed first step rejects; a failed second step is no success, and keeps what the first wrote', async () => {
    const parent = await create('Baux ruraux', '');
    expect(await create('Fermage', Object(parent.value).id)).toMatchObject({ ok: true, value: { label: 'Fermage' } });
    // The label was used just before. The refusal comes in the first step, with nothing written,
    // so the promise rejects instead of resolving with `ok` false.
    await expect(create('Fermage', '')).rejects.toMatchObject({ name: 'CapabilityError' });
    // `NODE` is not the id of a category created here: the first step writes the label, then the
    // second one fails on the parent.
    expect(await create('Métayage', NODE)).toMatchObject({
      ok: false,
      value: { label: 'Métayage' },
      step_error: { name: 'CapabilityError' },
    });
  });

  test('a process of the administrators refuses a member', async () => {
    const run = (role: string) => run_declared_process('platform_key_disable', { role, actif: false });
    // The guard compares the role in the context before any step runs.
    await expect(run('membre')).rejects.toThrow('Action réservée à un admin.');
    expect(await run('admin')).toEqual({ ok: true, value: false, step_error: null });
  });
});
