/*
 * Exercises the steps between choosing files and sending them: the duplicate check, the
 * preparation of files into rows, and the checks on the values of a row. The first test stores
 * documents through the ingest client and then submits files to one DuplicateCheck, whose state it
 * goes on using after a restoration. The second swaps the pre-check call for one that can fail.
 * The last two are tables in which each entry carries its input and the outcome expected.
 */
import { expect, test } from 'vitest';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { post_ingest_document } from '../data/ingest-client.ts';
import { delete_document } from '../data/lifecycle-client.ts';
import { precheck_duplicates } from '../import/duplicate-precheck.ts';
import { DuplicateCheck } from './duplicate-check.ts';
import { build_ingest_row, document_date_max } from './row-validation.ts';
import { prepare_import, prepare_version } from './source-preparation.ts';

set_up_page_firm();

/**
 * At 62 characters this tag exceeds the limit of 50. It is accepted alone because it is passed in
 * held_tags, and refused once 'bail' joins it.
 */
const LONG_TAG = 'clause de non-concurrence et de non-sollicitation de clientèle';
const file = (name: string, content: BlobPart = `Texte de ${name}`) => new File([content], name);

/**
 * Reduces each finding to its verdict followed by the choices offered, so 'exact skip' is an exact
 * duplicate that can only be skipped, and 'exact' alone offers no choice. File names serve as
 * keys, and are distinct within each call here.
 */
async function findings(check: DuplicateCheck, files: File[]) {
  const keys = files.map(({ name }) => name);
  const found = await check.client_enrich(files, keys, [], new AbortController().signal);
  return [...found.values()].map(({ values, decision }) =>
    [values?.duplicate_verdict, ...(decision?.choices ?? [])].join(' '),
  );
}

test('the duplicate check distinguishes duplicates in the batch, in the library and in the trash', async () => {
  const deposit = async (text: string) =>
    value_or_throw(await post_ingest_document({ title: text, content_markdown: text }));
  await deposit('Au fonds');
  // As a .txt file was stored before its lines were kept.
  await deposit('Claire Dupont\nAvocate');
  // The stored text has two spaces before the line break and nouveau.txt has none, yet the pair
  // must still count as exact.
  await deposit('Paul Martin  \nNotaire');
  const { document_id } = await deposit('À la corbeille');
  await delete_document(document_id);
  const trashed = file('corbeille.txt', 'À la corbeille');
  const files = [
    file('neuf.txt'),
    file('a.txt', 'Double'),
    file('b.txt', 'Double'),
    file('fonds.txt', 'Au fonds'),
    file('ancien.txt', 'Claire Dupont\nAvocate'),
    file('nouveau.txt', 'Paul Martin\nNotaire'),
    trashed,
  ];

  const check = new DuplicateCheck(() => {});
  // The verdicts follow the order of the files. The first 'Double' has no choice to make, the
  // second is offered skip, and only the trashed text also offers import_anyway.
  expect(await findings(check, files)).toEqual([
    'none',
    'exact',
    'exact skip',
    'exact skip',
    'exact skip',
    'exact skip',
    'exact skip import_anyway',
  ]);

  // A missing record would make the value undefined and fail the comparison. Once the document is
  // noted as restored, the same check must stop offering import_anyway for this file.
  const record = check.record_of(trashed);
  expect(record && check.note_restored(trashed, record, document_id).choices).toEqual(['skip']);
  expect(await findings(check, [trashed])).toEqual(['exact skip']);
});

test('after a failed pre-check files are not verified, and are asked about again', async () => {
  const announced: string[] = [];
  let is_down = true;
  // The replacement reads is_down at each call, so changing the flag later lets the same instance
  // succeed. This shows that an unknown verdict is not kept for the file.
  const check = new DuplicateCheck(
    (text) => announced.push(text),
    (body) => (is_down ? Promise.reject(new Error('down')) : precheck_duplicates(body)),
  );
  const files = [file('seul.txt')];
  expect(await findings(check, files)).toEqual(['unknown']);
  expect(announced).toEqual([expect.stringMatching(/seul\.txt.+non vérifié/)]);
  is_down = false;
  expect(await findings(check, files)).toEqual(['none']);
});

test.each([
  [prepare_import, [file('RAPPOR~1.TXT')], { values: { title: '' }, decision: { state: 'ready' } }],
  [prepare_import, [file('RAPPOR~1.TXT'), file('b.txt')], { decision: { state: 'refused' } }],
  [prepare_import, [file('vide.txt', ' ')], { decision: { detail: expect.stringContaining('est vide') } }],
  [
    prepare_import,
    [file('gros.html', new Uint8Array(25_000_001))],
    { decision: { detail: expect.stringMatching(/maximum 25/) } },
  ],
  [prepare_version, [file('a.pdf')], { decision: { detail: expect.stringContaining('republication') } }],
  [prepare_version, [file('a.md', 'Suite')], { preview_text: 'Suite' }],
])('preparation %#', async (prepare, files, row) => {
  // Only the first row is compared, and only on the keys listed. In the second entry b.txt
  // therefore serves just to make a batch of two, in which the short name is refused instead of
  // getting an empty title.
  expect((await prepare(files, [])).rows[0]).toMatchObject(row);
});

// Several entries sit on a boundary: 2024-02-30 is well formed but no such day exists, and 501
// characters is one too many. 'Bail' and ' bail' count as one label, so three entries still fit a
// cap of 2.
test.each([
  [{ title: 'Bail', document_date: '2024-02-30' }, /« Bail ».+invraisemblable/],
  [{ document_date: '1799-12-31' }, /invraisemblable/],
  [{ document_date: '2999-01-01' }, /invraisemblable/],
  [{ categories_primary: ['a', 'b', 'c'] }, /Au plus 2 .+ 3 choisies/],
  [{ categories_primary: ['Bail', 'Baux'] }, /« Baux » n'appartient pas/],
  [{ title: 'x'.repeat(501) }, /dépasse 500/],
  [{ tags: [LONG_TAG, 'bail'] }, /dépasse les 50/],
  [{ tags: [LONG_TAG] }, null],
  [{ document_date: document_date_max(), categories_primary: ['Bail', ' bail', 'Acte'] }, null],
])('the values %j are checked before sending', (values, refusal) => {
  // The call is wrapped because toThrow has to run it itself to catch the error.
  const build = () =>
    build_ingest_row(file('a.txt'), values, { labels: ['BAIL', 'Acte'], cap: 2, held_tags: [LONG_TAG] });
  if (refusal) expect(build).toThrow(refusal);
  else expect(build().etat).toBe('en_attente');
});
