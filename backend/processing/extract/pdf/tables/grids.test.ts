import { expect, test } from 'vitest';
import type { Sides } from '../drawing.ts';
import type { Piece } from '../lines.ts';
import { find_tables } from './find-tables.ts';

const font = { name: 'f', is_monospace: false };
const text_at = (text: string, x: number, y: number): Piece => ({ text, x, y, width: 5 * text.length, size: 10, font });
const texts_at = (y: number, texts: string[]) => texts.map((text, column) => text_at(text, 64 + 100 * column, y + 6));

/** Boxes side by side, which end at these places. */
const boxes = (y: number, height: number, ends: number[]): Sides => ({
  upright: ends.map((at) => ({ at, from: y, to: y + height })),
  level: ends.slice(1).flatMap((to, index) => [y, y + height].map((at) => ({ at, from: ends[index] ?? to, to }))),
});

function rows_in(pieces: Piece[], drawn: Sides[]) {
  const sides = { upright: drawn.flatMap(({ upright }) => upright), level: drawn.flatMap(({ level }) => level) };
  const [rows = []] = find_tables([{ pieces, sides }]);
  return { rows, tables: new Set(rows.map(({ grid }) => grid.table)).size };
}

test('white rows between shaded ones belong to the same table, also above a much higher one or two', () => {
  const rows = [
    { y: 700, height: 20 },
    { y: 680, height: 20, is_white: true },
    { y: 630, height: 50 },
    { y: 610, height: 20, is_white: true },
    { y: 590, height: 20 },
    { y: 572, height: 18 },
  ];
  const pieces = rows.flatMap(({ y }, index) => texts_at(y, [`Article ${index}`, '700,00', '80,00']));
  // The cells are painted in parts: their margins, and between them two lines of text.
  const margins = [60, 160, 260].flatMap((left) => [left, left + 6, left + 94]);
  const stripes = rows.flatMap(({ y, height, is_white }) =>
    is_white
      ? []
      : [boxes(y, height, [...margins, 360]), ...[66, 166, 266].map((left) => boxes(y, height / 2, [left, left + 88]))],
  );
  // Underlined words part no rows.
  const underlines = { upright: [], level: [64, 164, 264].map((from) => ({ at: 655, from, to: from + 40 })) };
  expect(rows_in(pieces, [...stripes, underlines])).toMatchObject({ rows: { length: rows.length }, tables: 1 });
});

test('tables of the same columns under each other remain tables of their own', () => {
  const rows = [
    { y: 700, texts: ['Diligence', 'Temps', 'Montant'] },
    { y: 680, texts: ['Assignation', '2,50', '700,00'] },
    { y: 660, texts: ['Audience', '1,75', '490,00'] },
    { y: 620, texts: ['Avance', 'Reçu', 'Reste'] },
    { y: 600, texts: ['Greffe', '13,00', '80,00'] },
    { y: 580, texts: ['Expert', '95,00', '60,00'] },
  ];
  const pieces = rows.flatMap(({ y, texts }) => texts_at(y, texts));
  pieces.splice(9, 0, text_at('Provisions', 64, 646));
  const drawn = rows.map(({ y }) => boxes(y, 20, [60, 160, 260, 360]));
  expect(rows_in(pieces, drawn).tables).toBe(2);
});

test('the boxes of a form keep to the labels beside them, also where they stand apart', () => {
  const heights = [700, 676, 652];
  const pieces = heights.flatMap((y) => texts_at(y, ['Salaires', '910,00', '80,00']));
  // A label may go on beside the gap.
  pieces.splice(3, 0, text_at('par mois', 64, 694));
  const drawn = heights.map((y) => boxes(y, 18, [160, 260, 360]));
  expect(rows_in(pieces, drawn).rows.map(({ grid }) => grid.cells.length)).toEqual([3, 3, 3]);
});
