import { expect, test } from 'vitest';
import { join_signs } from './signs.ts';

test('in a drawn column, a sign at its left edge is that of its figure; elsewhere "-" says that there is none', () => {
  const cell = (text: string, left: number) => ({ text, left, right: left + 5 * text.length, pieces: [] });
  const cells = [cell('02/03', 0), cell('-', 42), cell('80,00', 75), cell('-', 135), cell('7,00', 170)];
  const line = { y: 0, size: 10, cells };
  join_signs(
    [line],
    [0, 40, 105].map((left, place, all) => ({ left, right: all[place + 1] ?? 200 })),
  );
  expect(line.cells.map(({ text }) => text)).toEqual(['02/03', '- 80,00', '-', '7,00']);
});
