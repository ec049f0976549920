/*
 * Checks that filtering ignores case, accents and outer spaces, and keeps the order of the
 * options.
 */
import { expect, test } from 'vitest';
import { filter_options } from './option-search.ts';

const OPTIONS = [
  { value: 'tags', label: 'Étiquettes' },
  { value: 'dossiers', label: 'AFFAIRES' },
  { value: 'code-civil', label: 'Texte' },
  { value: 'mo', label: 'Maître d’œuvre' },
];

// `civil` matches only through the value; the typographic apostrophe and œ match their plain
// forms.
test.each([
  ['eti', ['tags']],
  ['ÉTIQ', ['tags']],
  [' affaires ', ['dossiers']],
  ['civil', ['code-civil']],
  ["d'Oeuvre", ['mo']],
  ['   ', ['tags', 'dossiers', 'code-civil', 'mo']],
  ['absent', []],
])('the query %j keeps %j', (query, values) => {
  expect(filter_options(OPTIONS, query).map((option) => option.value)).toEqual(values);
});
