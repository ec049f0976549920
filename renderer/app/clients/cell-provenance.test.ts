/*
 * Checks what the provenance client reports about one document: which run or person wrote each
 * value, what runs cost, and who may see that. The document, its run and the step below that run
 * are created once before the tests, through the database and one app call. The tests then read
 * them through `cell_provenance_read` and its two wrappers. Expected versions, amounts and run
 * orders all come from that setup, so changing a timestamp, token count or price there changes
 * results in several tests. Some tests sign in as a plain member or as a user of a neighbouring
 * firm to check what those users are refused.
 */
import { beforeAll, expect, test } from 'vitest';
import { ecrire } from '#backend/database/write.ts';
import { anne, backend, firm, set_up_page_firm, sign_in } from '#e2e/page-firm.ts';
import { add_document, add_run, DOCUMENTS_TABLE, insert } from '#e2e/sample-library.ts';
import { DOCUMENTATION_CELL_PROVENANCE } from '#renderer/manifest/modules/documentation/provenance.ts';
import * as provenance from './cell-provenance.ts';

/**
 * Maps a field's code to its id, for the documents table alone. Other tables give an empty list,
 * so a code that they share can't overwrite the document's field.
 */
const FIELDS = Object.fromEntries(
  DOCUMENTATION_CELL_PROVENANCE.flatMap(({ table, fields }) =>
    table === 'documents' ? fields.map(({ code, id }) => [code, id]) : [],
  ),
);

/**
 * Filled once by `beforeAll`. `processing` is the parent run, and `themes` is its step, the run
 * that writes the summary.
 */
let document_id: string;
let processing: string;
let themes: string;

set_up_page_firm({ member: true, neighbour: true });
beforeAll(async () => {
  // A document whose summary comes from a model, and whose title a person has changed since.
  [document_id, processing, themes] = await backend.database.as_system(firm, async (tx) => {
    // The returned array must keep the order of the destructuring above. The step starts one
    // second after its parent, which fixes the order of runs and lets the time filters tell them
    // apart.
    const id = await add_document(tx, { title: 'Bail' });
    const run = await add_run(tx, id, { created_at: '2026-01-01T10:00:00Z', status: 'degraded' });
    const step = { parent_run_id: run, process_code: 'themes_resume', process_version: '1.0.0', canal: 'system' };
    return [id, run, await add_run(tx, id, { ...step, created_at: '2026-01-01T10:00:01Z' })];
  });
  // A second transaction, because its context names the run `themes`, whose id is known only once
  // the first has returned. The tests expect the summary to be credited to that run.
  await backend.database.as_system({ ...firm, run_id: themes }, async (tx) => {
    await ecrire(tx, 'documents', document_id, { metadata: { summary: 'Un bail.' }, themes: ['Loyer'] });
    const call = { company_id: firm.company_id, run_id: themes, source: 'ingest_themes_resume', provider: 'mistral' };
    await insert(tx, 'ai_usage_ledger', { ...call, model: 'm', prompt_tokens: 1_000_000, completion_tokens: 500_000 });
  });
  // Leaves a single tariff, so that costs don't depend on the prices already in the table. One
  // million prompt tokens at 2 per million and half a million completion tokens at 6 per million
  // give 2 + 3 = 5 EUR, the amount expected below.
  await backend.database.as_owner((tx) =>
    tx.run(`with shipped as (delete from ai_pricing_grid)
      insert into ai_pricing_grid values ('mistral', 'm', 2, 6, '2026-01-01')`),
  );
  // The title changes last and through the app, which gives it a second version with a human
  // author and leaves 'Bail' in its history.
  const body = { document_id, title: 'Bail Dupont' };
  await anne.functions.invoke('documentation/modifier-metadata', { body });
});

const cell = (code: string, row_id = document_id) => ({
  table_id: DOCUMENTS_TABLE,
  row_id,
  field_id: FIELDS[code] ?? '',
});

test('each value tells who or what wrote it', async () => {
  const targets = ['title', 'summary', 'description', 'content_markdown'].map((code) => cell(code));
  // The fifth target uses the user's id as a row id, and no document has it. `toMatchObject` also
  // compares the length of arrays, so the four expected cells prove that this target yields no
  // cell.
  const read = await provenance.cell_provenance_read(
    { mode: 'current', targets: [...targets, cell('title', firm.user_id)], include_human: true },
    { request_id: firm.user_id },
  );
  expect(read).toMatchObject({ completeness: 'partial', runs: { [themes]: { process_code: 'themes_resume' } } });
  const system = { channel: 'system', process_run: { state: 'available', id: themes }, human: false };
  expect(read.cells).toMatchObject([
    { value: 'Bail Dupont', version: 2, channel: 'app', human: true, actor: { id: firm.user_id } },
    { value: 'Un bail.', version: 1, ...system },
    { provenance_state: 'not_applicable', version: null },
    { provenance_state: 'known', value_state: 'not_included' },
  ]);

  // The title has two versions. With a limit of 1, the first page holds the current one, and its
  // cursor leads to 'Bail', after which the cursor is null.
  const history = { mode: 'history', target: cell('title'), limit: 1 } as const;
  const latest = await provenance.cell_provenance_read(history);
  expect(latest.cells).toMatchObject([{ value: 'Bail Dupont', current: true }]);
  const cursor = latest.next_cursor ?? undefined;
  const first = await provenance.cell_provenance_read({ ...history, cursor });
  expect([first.cells, first.next_cursor]).toMatchObject([[{ value: 'Bail', current: false }], null]);
});

test('a run tells what it and its steps wrote, with which models', async () => {
  // `mode` is spread last, so that a case can replace any part of the request, even the run's id.
  const read = (mode: object = {}) =>
    provenance.cell_provenance_read({ mode: 'run', process_run_id: processing, ...mode });
  const whole = await read();
  expect(whole.run_rows.map(({ id }) => id)).toEqual([processing, themes]);
  const costs = [{ currency: 'EUR', amount: 5, basis: 'current_tariff_estimate' }];
  const models = [{ provider: 'mistral', model: 'm', prompt_tokens: 1_000_000, completion_tokens: 500_000 }];
  // The ledger line belongs to the step alone, yet the parent shows the same tokens and the same 5
  // EUR: a run's figures include those of its steps.
  for (const run of whole.run_rows) expect(run).toMatchObject({ costs, models, cost_status: 'complete' });
  const page = await read({ limit: 1 });
  const rest = await read({ limit: 1, cursor: page.next_cursor });
  // Two pages of one cell, put together, must equal the whole read, in the same order.
  expect([...page.cells, ...rest.cells]).toEqual(whole.cells);
  expect([whole.cells.length, rest.next_cursor]).toEqual([2, null]);
  // A document's id names no run. The read answers 'unavailable' instead of throwing.
  expect(await read({ process_run_id: document_id })).toMatchObject({ resource: 'unavailable', run_rows: [] });

  await sign_in('marc@centre.fr');
  // A plain member still sees which models ran, but neither amounts nor token counts. The cost
  // status becomes 'unknown' for that member.
  const [run] = (await read()).run_rows;
  expect(run).toMatchObject({ models: [{ provider: 'mistral', model: 'm' }], cost_status: 'unknown' });
  expect([run?.costs, run?.models[0]?.prompt_tokens]).toEqual([undefined, undefined]);
});

test('runs are found by record, process and time, page by page', async () => {
  // The label is the document's present title, although these runs took place under the title
  // 'Bail'.
  const record = { table: 'documents', row_id: document_id, label: 'Bail Dupont' };
  const first = await provenance.read_provenance_runs({ limit: 1 });
  expect(first.run_rows).toMatchObject([{ id: themes, record, status: 'success' }]);
  const second = await provenance.read_provenance_runs({ limit: 1, cursor: first.next_cursor ?? undefined });
  expect([second.run_rows, second.next_cursor]).toMatchObject([[{ id: processing }], null]);

  const ids = async (filters: object) => (await provenance.read_provenance_runs(filters)).run_rows.map(({ id }) => id);
  expect(await ids({ records: [document_id], process_id: 'themes_resume' })).toEqual([themes]);
  expect(await ids({ records: [firm.user_id] })).toEqual([]);
  // With its offset, this bound is 10:00:00.5 UTC, half a second after the parent's start and half
  // a second before the step's.
  expect(await ids({ to: '2026-01-01T11:00:00.5+01:00' })).toEqual([processing]);
  // One microsecond after the parent's start. A bound rounded to milliseconds would let the parent
  // in.
  expect(await ids({ from: '2026-01-01T10:00:00.000001Z' })).toEqual([themes]);

  // Each minute another line, without records, counts the reads that name none.
  const noted = await backend.database.as_owner((tx) =>
    tx.rows(
      `select distinct target from action_audit_log where action_code = 'provenance.cell.read' and target ? 'ids'`,
    ),
  );
  // The user's id was also asked for as a record, but only the document's id has been noted.
  expect(noted).toEqual([{ target: { ids: [document_id] } }]);

  const record_runs = { mode: 'record_runs', record: { table_id: DOCUMENTS_TABLE, row_id: document_id } } as const;
  const own = await provenance.cell_provenance_read(record_runs);
  expect(own.run_rows.map(({ id }) => id)).toEqual([themes, processing]);
  expect(own.execution).toContainEqual(
    expect.objectContaining({ process_code: 'themes_resume', latest_run_id: themes, freshness: 'outdated' }),
  );
  // A user of another firm gets an empty list of runs, and 'unavailable' for the record itself.
  await sign_in('zoe@voisins.fr');
  expect(await ids({ records: [document_id] })).toEqual([]);
  expect(await provenance.cell_provenance_read(record_runs)).toMatchObject({ resource: 'unavailable', run_rows: [] });
});

test('rows of a table tell the last run of each of their processes', async () => {
  // The ids may come as any iterable, here a set. The id that is no document's is left out of the
  // answer. The parent's 'degraded' status shows up as the flag of the first process.
  const latest = await provenance.read_records_latest_provenance(DOCUMENTS_TABLE, new Set([document_id, firm.user_id]));
  expect(latest.records).toMatchObject([{ row_id: document_id, processes: [{ degraded: true }, { degraded: false }] }]);
  expect(latest.current_versions).toMatchObject({ hash: '1.0.0', recherche: null });
  const elsewhere = await provenance.read_records_latest_provenance(firm.user_id, [document_id]);
  expect(elsewhere.resource).toBe('unsupported');
  // The same id in another letter case counts as a duplicate. A set wouldn't have merged these two
  // strings.
  const twice = [document_id, document_id.toUpperCase()];
  await expect(provenance.read_records_latest_provenance(DOCUMENTS_TABLE, twice)).rejects.toThrow(
    'identifiant en double',
  );
});

test('a refused file has no run, but its reason', async () => {
  // The user's id serves as the upload's key and the batch's id only because it is a well-formed
  // identifier.
  const upload = { title: 'Scan', size_bytes: 10, file_mime: 'application/pdf', cle: firm.user_id };
  const reservation = { reserve_uploads: true, items: [upload], lot: { id: firm.user_id } };
  const id: string = (await anne.functions.invoke('ingest-document', { body: reservation })).data.document_ids[0];
  const items = [{ document_id: id, etat: 'echec', code: 'FICHIER_PROTEGE' }];
  await anne.functions.invoke('ingest-document', { body: { report_uploads: true, items } });
  // Only a reservation and a failure report were sent, yet the document lists a failed process
  // with the reported code.
  expect((await provenance.read_records_latest_provenance(DOCUMENTS_TABLE, [id])).records).toMatchObject([
    { row_id: id, processes: [{ latest_status: 'failed', reason_code: 'FICHIER_PROTEGE' }] },
  ]);
});

test('a process tells how often it ran and what a run costs', async () => {
  const read = (process_id: string) => provenance.cell_provenance_read({ mode: 'process_runs', process_id });
  // Filtering by process leaves the step alone: a total of 5 EUR over 1 run gives an average of 5.
  // The tariff version is the date of the price row in the setup.
  expect(await read('themes_resume')).toMatchObject({
    attested_process_id: 'themes_resume',
    run_rows: [{ id: themes }],
    process_summary: {
      retained_count: 1,
      running_count: 0,
      freshness: 'outdated',
      averages: [{ currency: 'EUR', numerator: 5, denominator: 1, amount: 5 }],
      excluded_cost_count: 0,
      tariff_version: '2026-01-01',
    },
    model_lines: { state: 'available', lines: [{ usage: 'llm', effective: null, reason: 'provider_not_configured' }] },
  });
  expect(await read('hash')).toMatchObject({ model_lines: { state: 'available', lines: [] }, resource: 'available' });
  // An unknown process is not an error: its attested id is null and the resource 'unavailable'.
  expect(await read('inconnu')).toMatchObject({ attested_process_id: null, resource: 'unavailable' });
  await sign_in('marc@centre.fr');
  // The answer is laid over an empty summary, so that the property can be destructured whatever
  // the answer's mode. For a member the averages' key must be absent altogether.
  const { process_summary } = Object.assign({ process_summary: {} }, await read('themes_resume'));
  expect(process_summary).not.toHaveProperty('averages');
});
