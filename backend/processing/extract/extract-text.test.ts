import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as next_turn } from 'node:timers/promises';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { DOCX_TYPE, make_compound_file, make_doc, make_docx, make_pdf, make_zip, picture } from '#e2e/sample-files.ts';
import { extract_text } from './extract-text.ts';
import { open_reader_pool } from './reader-pool.ts';

const [PDF, DOC, HTML, TEXT] = ['application/pdf', 'application/msword', 'text/html', 'text/plain'];
const SENTENCE = 'L’œuvre coûte 12 €.';
const pdf = make_pdf([{ texts: [{ text: SENTENCE, top: 100 }] }]);
const docx = make_docx(`<w:p><w:r><w:t>${SENTENCE}</w:t></w:r></w:p>`);
const windows_1252 = Buffer.from('L\x92\x9cuvre co\xfbte 12 \x80.', 'latin1');

test.each([
  ['a PDF', PDF, pdf, '.pdf'],
  ['a PDF after other bytes', PDF, Buffer.concat([Buffer.alloc(300, ' '), pdf]), '.pdf'],
  ['a .docx', DOCX_TYPE, docx, '.docx'],
  ['a .doc', DOC, make_doc(`${SENTENCE}\r`), '.doc'],
  ['HTML in Windows-1252', HTML, Buffer.concat([Buffer.from('<meta charset="iso-8859-1">'), windows_1252]), '.html'],
  ['UTF-8 with its mark', 'text/markdown', Buffer.from(`\ufeff${SENTENCE}\0`), '.md'],
  ['Windows-1252', TEXT, windows_1252, '.txt'],
  ['UTF-16', TEXT, Buffer.from(`\ufeff${SENTENCE}`, 'utf16le').swap16(), '.txt'],
])('%s is read', async (_, media_type, bytes, extension) => {
  expect(await extract_text({ bytes, media_type })).toMatchObject({ markdown: SENTENCE, raw: SENTENCE, extension });
});

test('the lines of a .txt file are kept, and Markdown stays as it is', async () => {
  const bytes = Buffer.from('Claire Dupont\nAvocate');
  const read = async (media_type: string) => (await extract_text({ bytes, media_type })).markdown;
  expect([await read(TEXT), await read('text/markdown')]).toEqual(['Claire Dupont  \nAvocate', `${bytes}`]);
});

test('the file name decides only when the media type is uninformative', async () => {
  expect((await extract_text({ bytes: pdf, media_type: PDF, name: 'Note sur plan.png' })).route).toBe('pdf_digital');
  expect((await extract_text({ bytes: docx, media_type: '', name: 'BAIL.DOCX' })).route).toBe('docx');
});

const password = `/Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <${'ab'.repeat(32)}> /U <${'cd'.repeat(32)}> >> /ID [<01> <01>]`;
const stamped = { texts: [{ text: 'Numérisé par le copieur', top: 820 }], drawing: picture() };

test.each<[string, string, () => Uint8Array, string, string]>([
  ['an image', 'image/png', () => pdf, 'source_not_routed', 'images'],
  ['an empty file', TEXT, () => Buffer.alloc(0), 'invalid_input', 'aucun texte'],
  ['26 MB', PDF, () => Buffer.concat([pdf], 26_000_000), 'pdf_too_large', '25 Mo'],
  ['too much text', TEXT, () => Buffer.alloc(4_000_001, 'a'), 'payload_too_large', '4 millions'],
  ['a .docx as a PDF', PDF, () => docx, 'source_mismatch', 'Ce PDF n’en est pas un'],
  ['a PDF as text', TEXT, () => pdf, 'source_mismatch', 'son type'],
  ['other bytes as HTML', HTML, () => Buffer.from([...Array(256).keys()]), 'source_mismatch', 'son type'],
  ['a spreadsheet as a .docx', DOCX_TYPE, () => make_zip({ 'xl/workbook.xml': '<a/>' }), 'source_mismatch', 'son type'],
  ['a spreadsheet as a .doc', DOC, () => make_compound_file({ Workbook: pdf }), 'source_mismatch', 'son type'],
  ['a locked PDF', PDF, () => make_pdf([stamped], password), 'pdf_invalid', 'mot de passe'],
  ['a locked .docx', DOCX_TYPE, () => make_compound_file({ EncryptedPackage: pdf }), 'docx_invalid', 'mot de passe'],
  ['a locked .doc', DOC, () => make_doc('Secret', 'eca5c1000000000000000001'), 'doc_invalid', 'mot de passe'],
  ['Word 6', DOC, () => make_doc('Ancien', 'dca56500'), 'doc_invalid', 'trop ancien'],
  ['half a PDF', PDF, () => pdf.subarray(0, 200), 'pdf_invalid', 'endommagé'],
  ['half a .docx', DOCX_TYPE, () => docx.subarray(0, 150), 'docx_invalid', 'endommagé'],
  ['a blank page', PDF, () => make_pdf([{ texts: [] }]), 'pdf_invalid', 'aucun texte'],
  ['a scan', PDF, () => make_pdf([{ ...stamped, texts: [] }]), 'pdf_no_text_layer', 'que des images'],
  ['a scan with a stamp', PDF, () => make_pdf([stamped, stamped, stamped]), 'pdf_no_text_layer', 'que des images'],
  ['a page of scripts', HTML, () => Buffer.from('<script>run()</script>'), 'html_invalid', 'aucun texte'],
  ['a .docx that inflates', DOCX_TYPE, () => make_docx(' '.repeat(70_000_000)), 'docx_too_large', 'une fois ouvert'],
])('%s is refused permanently', async (_, media_type, make, code, words) => {
  await expect(extract_text({ bytes: make(), media_type })).rejects.toMatchObject({
    code,
    message: expect.stringContaining(words),
    details: { retryable: false },
  });
});

describe('the child processes', () => {
  const small = { format: 'docx', bytes: docx } as const;
  const huge = { format: 'docx', bytes: make_docx('<w:p/>'.repeat(9_000_000)) } as const;

  test('a file that takes too much memory is refused, and the next one is read', async () => {
    const pool = open_reader_pool({ processes: 1, memory_mb: 350 });
    const [first, second] = await Promise.allSettled([pool.read(huge), pool.read(small)]);
    expect(first).toMatchObject({ reason: { fault: 'inflating' } });
    expect(second).toMatchObject({ value: { markdown: SENTENCE } });
  });

  test('a file that takes too long is refused', async () => {
    await expect(open_reader_pool({ time_ms: 300 }).read(huge)).rejects.toMatchObject({ fault: 'too_slow' });
  });

  test('two files are read and eight wait; the next is refused as busy, unless it asks to wait', async () => {
    const file = { bytes: docx, media_type: DOCX_TYPE };
    const reads = [...Array.from({ length: 11 }, () => extract_text(file)), extract_text(file, { patient: true })];
    const outcomes = await Promise.allSettled(reads);
    expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(11);
    expect(outcomes[10]).toMatchObject({ reason: { code: 'extraction_busy', details: { retry_after_ms: 3000 } } });
  });

  /** The reader processes that start before `ready` read nothing until `release`. */
  function hold_readers() {
    const held = mkdtempSync(join(tmpdir(), 'zelu-reader-'));
    const release = () => rmSync(held, { recursive: true, force: true });
    onTestFinished(release);
    // On a busy machine even a small file takes long. Here time passes for the pool only when the test says so.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const hold = `const { existsSync } = await import('node:fs');
      while (existsSync(${JSON.stringify(held)})) await new Promise((resolve) => setTimeout(resolve, 20));`;
    vi.stubEnv('NODE_OPTIONS', `--import=data:text/javascript,${encodeURIComponent(hold)}`);
    const ready = async () => {
      await next_turn();
      vi.unstubAllEnvs();
    };
    return { ready, release };
  }

  test('a firm whose files are slow to read holds up no other, and fills only its own queue', async () => {
    const pool = open_reader_pool({ waiting: 1 });
    const { ready, release } = hold_readers();
    const slow = [pool.read(small, { firm: 'one' }), pool.read(small, { firm: 'one' })];
    await ready();
    slow.push(pool.read(small, { firm: 'one' }));
    await expect(pool.read(small, { firm: 'one' })).rejects.toMatchObject({ code: 'extraction_busy' });
    expect((await pool.read(small, { firm: 'other' })).markdown).toBe(SENTENCE);
    release();
    expect(await Promise.all(slow)).toHaveLength(3);
  });

  test('several firms with slow files leave a process to quick ones, and are served in the end', async () => {
    const pool = open_reader_pool({ quick_ms: 1000 });
    const { ready, release } = hold_readers();
    const slow = ['one', 'one', 'two', 'three'].map((firm) => pool.read(small, { firm }));
    await ready();
    const quick = pool.read(small, { firm: 'other' });
    vi.advanceTimersByTime(1000);
    expect((await quick).markdown).toBe(SENTENCE);
    release();
    expect(await Promise.all(slow)).toHaveLength(4);
  });

  test('a process that dies causes a transient failure, and is replaced', async () => {
    const pool = open_reader_pool();
    const log = vi.spyOn(console, 'error').mockImplementation(() => {});
    vi.stubEnv('NODE_OPTIONS', '--import=data:text/javascript,process.exit(3)');
    await expect(pool.read(small)).rejects.toMatchObject({ code: 'extraction_transient' });
    vi.unstubAllEnvs();
    log.mockRestore();
    expect((await pool.read(small)).markdown).toBe(SENTENCE);
  });
});
