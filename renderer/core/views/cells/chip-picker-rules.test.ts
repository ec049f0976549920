import { expect, test } from 'vitest';
import { chip_suggestions, is_new_text } from './chip-picker-rules.ts';

test('a value is found without its accents, and another one can still be spelt without them', () => {
  const options = ['Client fidèle', 'Côte d’Ivoire', 'Cote', 'Propriété'].map((label) => ({ value: label, label }));
  const found = (term: string) => chip_suggestions(options, [], [], term).map(({ label }) => label);
  expect(['fidele', 'COTE', 'propriété'].map(found)).toEqual([
    ['Client fidèle'],
    ['Cote', 'Côte d’Ivoire'],
    ['Propriété'],
  ]);
  expect(['propriete', 'PROPRIÉTÉ'].map((term) => is_new_text(options, [], term))).toEqual([true, false]);
});
