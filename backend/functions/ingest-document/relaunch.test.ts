import { randomUUID } from 'node:crypto';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { as_file, type LibraryCaller, library_caller, unique_pdf, unique_text } from '#e2e/library-caller.ts';
import { add_document } from '#e2e/sample-library.ts';
import { join_firm, open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { sha256 } from '../../database/sha256.ts';

let backend: TestBackend;
let anne: LibraryCaller;

beforeAll(async () => {
  backend = await open_test_backend();
  anne = await library_caller(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'));
});

const hold_worker = () => onTestFinished(backend.worker.pause());
const add_processed = ({ company_id }: LibraryCaller, fields: object = {}) =>
  backend.database.as_system({ company_id }, (tx) =>
    add_document(tx, { text: unique_text(), passages: ['Bail'], ...fields }),
  );

test('a new version keeps the former text and all else, and outlives a full relaunch', async () => {
  const { document_id } = await anne.ingest({ title: 'Bail', tags: ['loyer'], ...as_file(unique_pdf()) });
  const former = await anne.document(document_id);
  const content_markdown = unique_text();
  const { run_id } = await anne.ingest({ document_id, content_markdown });
  await backend.worker.until_idle();
  expect(await anne.ingest({ document_id, content_markdown })).toMatchObject({
    no_change: true,
    queued: false,
    run_id,
  });
  expect(await anne.ingest({ document_id, reprocess: true })).toMatchObject({ queued: true });
  await backend.worker.until_idle();

  expect(await anne.document(document_id)).toMatchObject({ title: 'Bail', status: 'processed', content_markdown });
  expect(
    await anne.sql('select numero, content_markdown from documents_versions where document_id = $1', document_id),
  ).toEqual([{ numero: 1, content_markdown: former?.['content_markdown'] }]);
  expect(await anne.sql('select libelle from classement_etiquettes where noeud_id = $1', document_id)).toEqual([
    { libelle: 'loyer' },
  ]);
  expect((await anne.ingest({ document_id: await anne.add_text(), content_markdown })).error.code).toBe(
    'content_conflict',
  );
  await anne.ingest({ document_id, content_markdown: unique_text(), tags: [] });
  expect(await anne.sql('select libelle from classement_etiquettes where noeud_id = $1', document_id)).toEqual([]);
});

test('a text is not replaced by who has seen another one', async () => {
  hold_worker();
  const client = await open_firm(backend, 'Cabinet', 'paule@cabinet.fr');
  const library = await library_caller(backend, client);
  const seen = unique_text();
  const document_id = await library.add_text({ content_markdown: seen });
  const replace = async (replaced_text: string, content_markdown: string) => {
    const headers = mark_headers({ replaced_text: sha256(replaced_text) });
    const { error } = await client.functions.invoke('ingest-document', {
      headers,
      body: { document_id, content_markdown },
    });
    return error ? (await error.context.json()).error.code : 'replaced';
  };
  const [first, second] = [unique_text(), unique_text()];
  expect(await replace(seen, first)).toBe('replaced');
  expect(await replace(seen, second)).toBe('content_conflict');
  expect(await library.document(document_id)).toMatchObject({ content_markdown: first });
  // An answer was lost, and the same text is sent again.
  expect(await replace(seen, first)).toBe('replaced');
  expect(await replace(first, second)).toBe('replaced');
});

test('a selection is queued or refused document by document', async () => {
  hold_worker();
  const reserved = await anne.ingest({
    ...{ reserve_uploads: true, lot: { id: randomUUID() } },
    items: [{ title: 'Pièce', size_bytes: 1, file_mime: 'text/plain', cle: randomUUID() }],
  });
  const refused = (reason_code: string) => ({ status: 'refused', reason_code });
  const cases: [string, string, object][] = [
    [
      await add_processed(anne),
      'chunking',
      { processes: ['chunking', 'embeddings', 'graph'], widened: true, extended_by_data: false },
    ],
    [
      await add_processed(anne),
      'themes_resume',
      { processes: ['semantic', 'themes_resume', 'graph'], selector: { process_id: 'themes_resume' } },
    ],
    [await add_processed(anne), 'process_knowledge', { selector: { from_stage: 'hash' }, widened: false }],
    [
      await add_processed(anne, { passages: [] }),
      'graph',
      { processes: ['chunking', 'embeddings', 'graph'], extended_by_data: true },
    ],
    [await add_processed(anne, { deleted_at: '2026-01-01' }), 'graph', refused('DOCUMENT_IN_TRASH')],
    [await add_processed(anne, { status: 'failed' }), 'datation_auteurs', refused('DOCUMENT_NOT_PROCESSED')],
    [await add_processed(anne), 'inconnu', refused('PROCESS_NOT_DECLARED')],
    [await add_processed(anne), 'source_extraction', refused('PROCESS_NOT_RELAUNCHABLE')],
    [await anne.add_text(), 'graph', refused('RUN_IN_PROGRESS')],
    [reserved.document_ids[0], 'process_knowledge', refused('RELANCE_ENVOI_REQUIS')],
  ];
  const unknown = randomUUID();
  const items = [...cases, [unknown, 'graph']].map(([document_id, process_id]) => ({ document_id, process_id }));
  expect(await anne.ingest({ reprocess_bulk: true, items })).toMatchObject({
    documents: cases.map(([document_id, , outcome]) => ({ document_id, ...outcome })),
    ...{ not_found: [unknown], queued: 4, refused: 6 },
  });
  const again = { document_id: await add_processed(anne), reprocess: true, from_stage: 'embeddings' };
  expect((await anne.ingest(again)).stages_invalidated).toEqual(['embeddings', 'graph']);
  expect((await anne.ingest(again)).error.code).toBe('RELANCE_RUN_CONCURRENT');
});

test('after an interruption a document is processed only if its passages are those of its text', async () => {
  hold_worker();
  const document_ids = [
    await add_processed(anne),
    await add_processed(anne),
    await anne.add_text(),
    await add_processed(anne),
  ];
  await anne.ingest({ document_id: document_ids[0], reprocess: true });
  await anne.ingest({ document_id: document_ids[1], content_markdown: unique_text() });
  const answer = await anne.ingest({ interrupt_runs: true, document_ids });
  expect(answer).toMatchObject({ interrupted: 3, refused: 1 });
  const documents = await Promise.all(document_ids.map(anne.document));
  expect(documents.map((document) => document?.['status'])).toEqual(['processed', 'degraded', 'degraded', 'processed']);
  expect(await anne.sql('select from taches where run_id = $1', answer.documents[0].run_id)).toEqual([]);
});

test('an estimate prices what models would read, for administrators only', async () => {
  const client = await open_firm(backend, 'Voisins', 'zoe@voisins.fr');
  const zoe = await library_caller(backend, client);
  const paul = await library_caller(backend, await join_firm(backend, client, 'paul@voisins.fr'));
  const document_id = await add_processed(zoe, { characters: 80_000 });
  const estimate = (caller: LibraryCaller, process_id = 'themes_resume') =>
    caller.ingest({ reprocess_estimate: true, items: [{ document_id, process_id }] });
  expect((await estimate(zoe)).total).toMatchObject({ cost_eur: null, cost_status: 'no_model' });
  expect((await estimate(zoe, 'graph')).total).toMatchObject({ cost_eur: 0, cost_status: 'no_model_call' });

  const key = { provider: 'mistral', model: 'mistral-small-latest', api_key: 'cle-essai-0123456789' };
  expect(await zoe.call('configure-provider', key)).not.toHaveProperty('error');
  // 50,000 characters are read, at 0.12 EUR for a million tokens.
  expect((await estimate(zoe)).total).toMatchObject({
    input_tokens: 12_500,
    cost_eur: expect.closeTo(0.0015, 8),
    cost_status: 'priced',
  });
  expect((await estimate(paul)).documents[0].reason_code).toBe('MODEL_PROCESS_MEMBER_ONLY');
  const shown = await estimate(paul, 'process_knowledge');
  expect(shown.total).toEqual({ documents: 1, refused: 0 });
  expect(JSON.stringify(shown)).not.toMatch(/cost|tokens|mistral/);
  expect(await zoe.sql('select from process_runs')).toEqual([]);
});
