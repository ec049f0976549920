import { expect, test } from 'vitest';
import { type Font, lines_of } from '../lines.ts';
import { tables_by_line } from './tables-by-line.ts';

const [bold, plain]: Font[] = ['bold', 'plain'].map((name) => ({ name, is_monospace: false }));

type Row = [distance: number, font: Font | undefined, ...texts: string[]];
const HEADING: Row = [0, bold, 'Poste', 'Montant'];
const RENT: Row = [20, plain, 'Loyer', '900 €'];
const WATER: Row = [20, plain, 'Eau', '40 €'];

test.each<[rows: Row[], tables: number[]]>([
  [
    [HEADING, RENT, WATER, [30, bold, 'Créancier', 'Somme'], [20, plain, 'Banque', '12 €']],
    [3, 2],
  ],
  [[HEADING, RENT, WATER, [20, bold, 'dont charges', 'comprises'], [20, plain, 'Gaz', '9 €']], [5]],
  [[HEADING, RENT, WATER, [30, bold, 'Total', 'à calculer'], [20, plain, 'Gaz', '9 €']], [5]],
  [[HEADING, RENT, WATER, [30, bold, 'Solde', 'néant']], [4]],
  [[HEADING, RENT, [30, plain, 'Créancier', 'Somme'], [20, plain, 'Banque', '12 €']], [4]],
])('rows under each other make tables of one kind of heading: %j', (rows, tables) => {
  let y = 800;
  const pieces = rows.flatMap(([distance, font = { name: '', is_monospace: false }, ...texts]) => {
    y -= distance;
    return texts.map((text, column) => ({ text, x: 70 + 180 * column, y, width: 6 * text.length, size: 11, font }));
  });
  const found = [...tables_by_line(lines_of(pieces, 1), () => true).values()];
  expect(found.map((table) => table.rows.length)).toEqual(tables);
});
