import { randomUUID } from 'node:crypto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { as_file, type LibraryCaller, library_caller, unique_text } from '#e2e/library-caller.ts';
import { make_pdf, type PdfPage, picture } from '#e2e/sample-files.ts';
import { scan } from '#e2e/sample-scans.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { type PageOutcome, recognise_pages } from './recognise-pages.ts';

vi.mock('./recognise-pages.ts', { spy: true });

let backend: TestBackend;
let anne: LibraryCaller;
const pages_asked: number[][] = [];

beforeAll(async () => {
  backend = await open_test_backend();
  anne = await library_caller(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'));
});

beforeEach(() => {
  vi.mocked(recognise_pages).mockClear();
  pages_asked.length = 0;
});

const as_picture = (width?: number): PdfPage => ({ texts: [], drawing: picture(width) });
const typed = (text: string): PdfPage => ({ texts: [{ text, top: 100 }] });
const scanned = async (text: string): Promise<PdfPage> => ({
  texts: [],
  drawing: await scan([{ text, top: 100, size: 16 }]),
});
/** Each file is another one: a document is never kept twice. */
const deposit = async (...pages: PdfPage[]) => {
  const file = make_pdf([...pages, { texts: [], drawing: `% ${randomUUID()}\n` }]);
  const answer = await anne.ingest({ title: 'Pièces', ...as_file(file) });
  return { file, id: answer.document_id as string, answer };
};
const relaunch = (document_id: string, from = {}) => anne.ingest({ document_id, reprocess: true, ...from });
const idle = () => backend.worker.until_idle({ skip_pauses: true });
async function state(id: string) {
  const [row] = await anne.sql(
    `select documents.status, unread_pages, metadata -> 'scan' as scan, reason_code, metadata ->> 'pipeline_interruption_code' as code,
       (select count(*)::integer from pages_scannees where document_id = $1) as kept_pages
     from documents join process_runs as run on run.id = last_run_id where documents.id = $1`,
    id,
  );
  return row;
}
const read = (text: string, confidence = 90): PageOutcome => ({
  recognised: {
    confidence,
    pieces: [{ text, x: 70, y: 700, width: 200, size: 12, font: { name: 'recognised', is_monospace: false } }],
  },
});
/** Takes the place of the engine. */
function recognise_as(outcome_of: (page: number) => PageOutcome | Error | Promise<PageOutcome>) {
  vi.mocked(recognise_pages).mockImplementation(async (_, pages, { on_page }) => {
    pages_asked.push(pages);
    for (const page of pages) {
      const outcome = await outcome_of(page);
      if (outcome instanceof Error) throw outcome;
      await on_page(page, outcome);
    }
  });
}

test('a mixed file is taken in at once, and found by the words of its scanned page once that is read', async () => {
  const resume = backend.worker.pause();
  const { id, answer, file } = await deposit(typed('Bordereau des pièces'), await scanned('Quittance de Tournebise'));
  expect(answer).toMatchObject({ status: 'pending', queued: true });
  expect((await anne.ingest({ title: 'Copie', ...as_file(file) })).error.details.verdict).toBe('exact_en_cours');
  resume();
  await idle();
  expect(await state(id)).toMatchObject({ status: 'processed', unread_pages: [], scan: { pages: 1 }, kept_pages: 1 });
  const found = await anne.call('search-rag', { query: 'quittance Tournebise' });
  expect(found).toMatchObject([{ document_id: id }]);
});

const WORDS = ['bail', 'loyer', 'congé'];

test('after an interruption only the pages that remain are read, and a relaunch reads none again unless asked to', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const is_killed = (page: number) => page === 3 && pages_asked.length === 1;
  recognise_as((page) => (is_killed(page) ? new Error('killed') : read(WORDS[page - 1] ?? '')));
  const { id } = await deposit(as_picture(), as_picture(), as_picture());
  await idle();
  expect(pages_asked).toEqual([[1, 2, 3], [3]]);
  expect((await anne.document(id))?.['content_markdown']).toMatch(/bail\s+loyer\s+congé/);
  for (const from of [{}, { from_stage: 'hash' }]) {
    await relaunch(id, from);
    await idle();
  }
  expect(pages_asked.slice(2)).toEqual([[1, 2, 3]]);
});

test('a scan that went to the trash before it was read is read once it is restored', async () => {
  recognise_as(() => read('bail'));
  const resume = backend.worker.pause();
  const { id: document_id } = await deposit(as_picture());
  await anne.lifecycle('delete', { document_id });
  resume();
  await anne.lifecycle('restore', { document_id });
  await idle();
  expect(await anne.document(document_id)).toMatchObject({ status: 'processed', content_markdown: 'bail' });
});

test('another scan of the same paper is processed, and told as a duplicate until it is relaunched', async () => {
  const letter = unique_text();
  recognise_as(() => read(letter));
  await deposit(as_picture());
  await idle();
  recognise_as(() => read(letter.replace('# Bail', '# Congé')));
  const standard_letter = await deposit(as_picture());
  await idle();
  expect(await state(standard_letter.id)).toMatchObject({ status: 'processed', reason_code: null });
  recognise_as(() => read(letter.replace('# Bail', '# Bai1')));
  const { id } = await deposit(as_picture());
  await idle();
  expect(await state(id)).toMatchObject({ status: 'processed', reason_code: 'DOUBLON_A_CONFIRMER' });
  const [operation] = await anne.call('documents-read/activity', { projection: 'operations', limit: 1 });
  const issue = { process_id: 'source_extraction', status: 'degraded', reason_code: 'DOUBLON_A_CONFIRMER' };
  expect(operation).toMatchObject({ document_id: id, status: 'degraded', process_issues: [issue] });
  await relaunch(id);
  await idle();
  expect(await state(id)).toMatchObject({ status: 'processed', reason_code: null });
});

test('pages that can’t be read are named, and a relaunch tries them again', async () => {
  const pages = [as_picture(), as_picture()];
  recognise_as((page) => (page === 2 ? { fault: 'too_slow' } : read('Le bail')));
  const { id } = await deposit(...pages);
  await idle();
  expect(await state(id)).toMatchObject({ status: 'degraded', unread_pages: [2], reason_code: 'WORKER_OCR_TROP_LONG' });

  recognise_as(() => ({ fault: 'damaged' }));
  const { id: unreadable } = await deposit(...pages);
  await idle();
  expect(await state(unreadable)).toMatchObject({ status: 'failed', code: 'EXTRACTION_PARTIELLE', kept_pages: 0 });

  recognise_as(() => ({ recognised: { confidence: 0, pieces: [] } }));
  const { id: photo } = await deposit(as_picture());
  await idle();
  expect(await state(photo)).toMatchObject({ status: 'failed', code: 'FICHIER_IMAGES' });

  recognise_as(() => read('Le congé'));
  for (const document_id of [id, unreadable]) await relaunch(document_id);
  await idle();
  for (const document_id of [id, unreadable])
    expect(await state(document_id)).toMatchObject({ status: 'processed', unread_pages: [], reason_code: null });
});

test('a page of which hardly a word is sure counts as unread, and keeps its text', async () => {
  recognise_as((page) => read(WORDS[page - 1] ?? '', page === 2 ? 30 : 90));
  const { id } = await deposit(as_picture(), as_picture(), as_picture());
  await idle();
  expect(await state(id)).toMatchObject({
    status: 'degraded',
    unread_pages: [2],
    reason_code: 'EXTRACTION_PARTIELLE',
  });
  expect((await anne.document(id))?.['content_markdown']).toMatch(/bail\s+loyer\s+congé/);
});

test('a PDF with unread pages stays degraded, and is no duplicate of another with the same cover sheet', async () => {
  recognise_as(() => ({ fault: 'damaged' }));
  const cover = typed('Bordereau de pièces');
  const [one, other] = [await deposit(cover, as_picture(595)), await deposit(cover, as_picture(590))];
  await idle();
  await relaunch(one.id, { from_stage: 'embeddings' });
  await relaunch(other.id);
  await idle();
  for (const { id } of [one, other]) expect(await state(id)).toMatchObject({ status: 'degraded', unread_pages: [2] });
  const hashes = await anne.sql('select distinct text_hash from documents where id in ($1, $2)', one.id, other.id);
  expect(hashes).toHaveLength(2);
  expect((await anne.ingest({ title: 'Copie', ...as_file(one.file) })).error.details.verdict).toBe('exact_actif');
  await anne.ingest({ document_id: one.id, content_markdown: 'Le texte, recopié à la main.' });
  await idle();
  expect(await state(one.id)).toMatchObject({ status: 'processed', unread_pages: [] });
});

test('a long scan holds up neither the firm’s other files nor another firm’s scan', async () => {
  const zoe = await library_caller(backend, await open_firm(backend, 'Voisins', 'zoe@voisins.fr'));
  async function others() {
    const note = await anne.ingest({ title: 'Note', content_markdown: 'Une note' });
    const small_scan = await zoe.ingest({ title: 'Scan', ...as_file(make_pdf([as_picture()])) });
    await vi.waitFor(async () => {
      expect((await anne.document(note.document_id))?.['status']).toBe('processed');
      expect(await zoe.sql('select from pages_scannees where document_id = $1', small_scan.document_id)).toHaveLength(
        1,
      );
    }, 60_000);
  }
  let meanwhile: Promise<void> | undefined;
  recognise_as(async (page) => {
    meanwhile ??= others();
    await meanwhile;
    return read(`Le mot ${page}`);
  });
  const { id } = await deposit(...Array.from({ length: 40 }, () => as_picture()));
  await idle();
  expect(pages_asked.map(({ length }) => length)).toEqual([16, 1, 16, 8]);
  expect(await state(id)).toMatchObject({ status: 'processed', scan: { pages: 40 } });
});
