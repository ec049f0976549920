/*
 * Follows files from the first check through the preparation of rows to the payload, the
 * reservation and the pre-check requests. The files are built in memory, and the desktop's folder
 * picker and long-name reader are replaced by small stubs. Many assertions match fragments of the
 * French wording, so a change to those texts can break them. Counts and sizes sit just beyond a
 * limit where the limit is what matters.
 */
import { expect, test } from 'vitest';
import { chunk_precheck_items } from './duplicate-precheck.ts';
import { resolve_long_name, validate_import_file } from './file-checks.ts';
import { build_import_row, import_folder_rows, prepare_import_rows } from './import-rows.ts';
import { ImportSourceError } from './import-sources.ts';
import { build_ingest_payload, reservation_item } from './ingest-payload.ts';

/**
 * The fixed time matters because `source_key` includes it: files with equal name, size and time
 * count as the same one.
 */
const file = (name: string, content: BlobPart = 'texte') => new File([content], name, { lastModified: 1 });
const row_of = (source: File) => build_import_row({ kind: 'file', file: source });

// Only the listed properties are compared. The first row sits exactly on the binary limit, and the
// fifth is one byte over the text limit.
test.each([
  ['rapport.PDF', 25_000_000, '', { nature: 'pdf', titre: 'rapport' }],
  ['notes', 10, 'text/plain', { nature: 'texte', titre: 'notes' }],
  ['.md', 10, '', { titre: '.md' }],
  ['rappor~1.pdf', 10, '', { ok: true }],
  ['long.txt', 4_000_001, '', { motif_ref: { parametres: { size: '4.0', maximum: '4' } } }],
  ['PHOTO.JPG', 10, '', { motif: expect.stringContaining('source non routée') }],
  ['plan.dwg', 10, '', { motif: expect.stringContaining('.md, .markdown, .txt, .pdf, .docx, .doc, .html, .htm') }],
  ['RAPPOR~1.PDF', 10, '', { motif: expect.stringContaining('8.3') }],
])('the check of %s', (name, size, type, check) => {
  expect(validate_import_file(name, size, type)).toMatchObject(check);
});

// Surrounding spaces are trimmed; an answer with a slash, a second short name or no answer at all
// falls back to the file's own name.
test.each([
  [' Rapport 2024.pdf ', 'Rapport 2024.pdf'],
  ['../Rapport.pdf', 'RAPPOR~1.PDF'],
  ['RAPPOR~2.PDF', 'RAPPOR~1.PDF'],
  [null, 'RAPPOR~1.PDF'],
])('the long name %j gives %s', async (answer, name) => {
  expect(await resolve_long_name(file('RAPPOR~1.PDF'), async () => answer)).toBe(name);
});

test('sources beyond the cap and sources listed already are counted, not added', async () => {
  // One of the 202 files is listed already, which leaves 201 for 199 free places: 199 rows, 2
  // beyond the cap and 1 repeated.
  const files = Array.from({ length: 202 }, (_, index) => file(`${index}.txt`));
  const { rows, notice } = await prepare_import_rows(files, files.slice(0, 1));
  expect(rows).toHaveLength(199);
  expect(notice).toMatch(/^2 source\(s\) au-delà du plafond de 200\. · 1 fichier\(s\) déjà présent/);
  // Name, size and time are equal here, so only the folder in the path keeps the two files apart.
  const in_folder = (name: string) => Object.assign(file('relevé.pdf'), { webkitRelativePath: `${name}/relevé.pdf` });
  expect((await prepare_import_rows(['Dupont', 'Martin'].map(in_folder), [])).rows).toHaveLength(2);
  // The files arrive in reverse, yet 200.txt must be the first left out. That holds only if names
  // sort by number; in plain text order 98.txt and 99.txt would come last.
  const numbered = files.map((of_disk) => Object.assign(of_disk, { webkitRelativePath: of_disk.name })).toReversed();
  expect((await prepare_import_rows(numbered, [])).notice).toContain('« 200.txt »');

  const entrees = [{ chemin: '/a/bail.pdf', nom: 'bail.pdf', taille: 3 }];
  const folder = await import_folder_rows(
    { choisir: async () => ({ annule: false, entrees, plafond_atteint: true }) },
    [],
  );
  expect(folder).toMatchObject({
    rows: [{ values: { title: 'bail' } }],
    notice: expect.stringContaining('plus de fichiers'),
  });
});

// Each content stays under the import's byte limit, so the row is accepted and the refusal comes
// from building the payload. In the Latin-1 bytes, 0xe9 opens a multi-byte UTF-8 sequence that
// 0x64 can't continue.
test.each([
  ['blank', ' \n', 'fichier vide'],
  ['too long as Markdown', '*'.repeat(2_000_001), 'trop long'],
  ['in Latin-1', Uint8Array.of(0x63, 0xe9, 0x64, 0xe9), 'UTF-8'],
])('a text that is %s is refused', async (_, content, message) => {
  const failure = await build_ingest_payload(row_of(file('a.txt', content)), {}).catch((error: unknown) => error);
  expect(failure).toBeInstanceOf(ImportSourceError);
  expect(String(failure)).toContain(message);
});

// Two spaces before a line break keep it visible in Markdown, so the plain text gains them and the
// Markdown file is left alone.
test.each([
  ['lettre.txt', 'Claire Dupont  \nAvocate'],
  ['lettre.md', 'Claire Dupont\nAvocate'],
])('%s is sent as Markdown', async (name, content_markdown) => {
  expect(await build_ingest_payload(row_of(file(name, 'Claire Dupont\nAvocate')), {})).toMatchObject({
    content_markdown,
  });
});

test('a payload has each relation once, twenty at most, and the matter of its first matter link', async () => {
  const link = (noeud_id: string, type_code = 'cite', nature_code = 'document') => ({
    type_code,
    cible: { noeud_id, nature_code, designation: ' DUPONT ', statut: null },
  });
  // Indexes 0, 1 and 2 all give n2, so 24 links hold 22 distinct targets; with the matter link
  // that makes 23, cut to 20.
  const others = Array.from({ length: 24 }, (_, index) => link(`n${Math.max(index, 2)}`));
  const row = { ...row_of(file('a.txt')), relations: [link('m', 'piece_du_dossier', 'dossier'), ...others] };
  const { relations = [], dossier_id } = await build_ingest_payload(row, {}, undefined, [
    { id: 'd1', label: 'Dupont' },
  ]);
  expect(new Set(relations.map(({ target_noeud_id }) => target_noeud_id)).size).toBe(20);
  expect([relations.length, dossier_id]).toEqual([20, 'd1']);
});

test('a reserved title is cut to its limit without splitting a character', () => {
  // The emoji takes two UTF-16 units, so the cut falls between them, and the half that is left
  // must go too.
  const titre = `${'a'.repeat(499)}😀`;
  expect(reservation_item({ ...row_of(file('a.txt')), titre }, 'key').title).toBe('a'.repeat(499));
});

test('a pre-check request holds fifty files, ten of them with text', () => {
  const text = { sha256: '', prefix: '', length: 1 };
  // The first 11 items carry text. The eleventh would exceed ten, so it opens a second request,
  // which fills up to 50 and leaves 10.
  const items = Array.from({ length: 70 }, (_, at) => ({ client_key: '', file_sha256: '', ...(at < 11 && { text }) }));
  expect(chunk_precheck_items(items).map(({ length }) => length)).toEqual([10, 50, 10]);
});
