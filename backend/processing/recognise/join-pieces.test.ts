import { expect, test } from 'vitest';
import { join_pieces } from './join-pieces.ts';

/** Words of a line with the gaps between them, in parts of the type size. */
function read(...line: (string | number)[]): string[] {
  const font = { name: 'recognised', is_monospace: false };
  let x = 0;
  const words = line.flatMap((part) => {
    const width = typeof part === 'number' ? part * 10 : part.length * 5;
    x += width;
    return typeof part === 'number' ? [] : { text: `${part} `, x: x - width, y: 0, width, size: 10, font };
  });
  return join_pieces(words).map(({ text, begins_cell }) => (begins_cell ? '+' : '') + text.trim());
}

test.each([
  [
    'a blank in a figure parts no columns',
    ['Loyer', 2, '1', 0.47, '003,11', 2, '41,10'],
    ['Loyer', '1 003,11', '41,10'],
  ],
  ['neither do several', ['-12', 0.3, '500', 0.3, '250,00'], ['-12 500 250,00']],
  ['two figures stay two', ['2', 1.2, '150,00', 0.4, '250', 0.3, '12,00'], ['2', '150,00', '250', '12,00']],
  [
    'a rule is no sign, and parts them',
    ['|', 0.3, 'Qté', 0.3, '2', 0.2, '|', 0.2, '150', 0.3, '|'],
    ['Qté', '2', '+150'],
  ],
])('%s', (_, line, words) => expect(read(...line)).toEqual(words));
