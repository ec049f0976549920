import { expect, test } from 'vitest';
import { join_figures } from './cut-figures.ts';

test('figures under each other in a cell are one only where they have no room beside each other', () => {
  const font = { name: 'f', is_monospace: false };
  const pieces = ['12', '225,00 €'].map((text, index) => ({
    ...{ text, x: 65, y: 700 - 12 * index },
    ...{ width: 5 * text.length, size: 10, font },
  }));
  const read_between = (...borders: number[]) =>
    join_figures(pieces, (left, right) => borders.some((at) => at > left && at < right)).map(({ text }) => text);
  expect(read_between(60, 110)).toEqual(['12 225,00 €']);
  expect(read_between(60, 200)).toEqual(['12', '225,00 €']);
});
