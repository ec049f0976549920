/*
 * Checks the text helpers of this folder: heading ids, title comparison, Markdown slicing, preview
 * kinds and slice-by-slice file reading. The table rows pair an input with its exact result, while
 * one group only bounds the run time on extreme inputs. No component is rendered.
 */
import { expect, test } from 'vitest';
import { write_title } from '#renderer/ui/editor/escape-markdown.ts';
import { create_slice_reader, cut_excerpt, is_markdown_file, preview_kind } from './local-file-slices.ts';
import { slice_markdown, source_headings } from './markdown-slices.ts';
import { markdown_title_matches, slugify_heading } from './markdown-titles.ts';

test.each([
  ['Résiliation — délais', 12, 'l12-resiliation-delais'],
  ['?!', 3, 'l3'],
  ['Objet', undefined, 'h-objet'],
])('the heading %j on line %j has the id %s', (text, line, id) => expect(slugify_heading(text, line)).toBe(id));

test.each([
  ['\uFEFF\n\r\n# **BAIL  Dupont** ##\r\nTexte', true],
  ['Bail Dupont\n===', true],
  ['- Bail Dupont\n===', false],
  ['## Bail Dupont', false],
  ['#Bail Dupont', false],
])('%j opens with its title: %j', (text, matches) => expect(markdown_title_matches(text, 'Bail dupont')).toBe(matches));

test.each([
  ['paragraphs', 'Une clause.\n\n', '', ''],
  ['code', '# not a heading\n\n', '```\n', '```\n'],
  ['a table', '| a | b |\n', '| A | B |\n| - | - |\n', '| A | B |\n| - | - |\n'],
  ['one word', '😀', 'a', ''],
])('a long run of %s is cut into small slices that lose nothing', (_name, unit, opening, lead) => {
  // The single "a" before the emoji puts each pair at an odd offset, so offset 6000 falls on the
  // second half of one and the cut must move to 6001.
  const text = opening + unit.repeat(40_000);
  const slices = slice_markdown(text);
  expect(slices.map((slice) => slice.text).join('')).toBe(text);
  expect(slices.filter((slice) => slice.text.length > 24_000 || /^[\uDC00-\uDFFF]/.test(slice.text))).toEqual([]);
  expect(new Set(slices.slice(1).map((slice) => slice.lead))).toEqual(new Set([lead]));
  // The "#" lines of the code case stay out of the headings only because each later slice brings
  // its fence opening as lead.
  expect(slices.flatMap(source_headings)).toEqual([]);
});

/**
 * The second kind of accent sorts before the first in Unicode's canonical order, so normalising
 * the whole run would have to reorder it.
 */
const ACCENTS = `a${'\u0300'.repeat(200_000)}${'\u0316'.repeat(200_000)}`;

/** Each froze the window of whoever opened or saved the document for a minute or more. */
test.each<[string, () => unknown]>([
  ['many blocks of code', () => slice_markdown('```\n\na\n\nb\n```\n'.repeat(120_000))],
  ['a heading made of accents', () => markdown_title_matches(`# ${ACCENTS}`, 'Bail')],
  ['a link’s title made of spaces', () => write_title(`a${' '.repeat(400_000)}b`)],
])('the page isn’t held up by %s', (_, read) => {
  const start = performance.now();
  read();
  expect(performance.now() - start).toBeLessThan(40_000);
});

test.each([
  ['NOTE.MD', '', 'text', true],
  ['note.txt', 'text/markdown', 'text', false],
  ['note', 'text/markdown', 'text', true],
  ['acte.pdf', '', 'pdf', false],
  ['acte.docx', 'text/plain', 'unavailable', false],
])('%s of type %j is previewed as %s', (name, type, kind, is_markdown) => {
  expect([preview_kind({ name, type }), is_markdown_file({ name, type })]).toEqual([kind, is_markdown]);
});

test('a file is read by whole lines and whole characters', async () => {
  // Four bytes end in the middle of "é", so the first slice is "abc" and the decoder holds the
  // half character. The next read gives "é\nfi", which is cut after the line end, and "fi" waits
  // for the final "n".
  const reader = create_slice_reader(new Blob(['abcé\nfin']), 4);
  const [first, same] = await Promise.all([reader.suivante(), reader.suivante()]);
  const texts = [first.text, same.text];
  while (!reader.fini) texts.push((await reader.suivante()).text);
  expect(texts).toEqual(['abc', 'abc', 'é\n', 'fin']);
  expect([cut_excerpt('ab😀', 3), cut_excerpt('abc', 3), cut_excerpt('abc', 3, true)]).toEqual(['ab…', 'abc', 'abc…']);
});
