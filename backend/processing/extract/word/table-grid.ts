import type { Cell, Grid } from '../merged-cells.ts';
import { child, children, number_setting, setting, type XmlElement } from './xml.ts';

/** Where a cell lies between the edges of its table. `is_continued` if it belongs to the one above it. */
export type PlacedCell = Cell & { left: number; right: number; is_merged: boolean; is_continued: boolean };

/** Lengths are in twentieths of a point. Columns for which none is stated are as wide as this. */
const USUAL_WIDTH = 1000;
/** Borders that were moved by hand no longer meet exactly. */
const SAME_BORDER = 200;
/** Word has no more columns. */
const SPAN_MAX = 63;

/** Returns a function that tells where each cell of a row lies. */
export function cell_placer(table: XmlElement) {
  const borders = [0];
  for (const { attributes } of children(child(table, 'tblGrid'), 'gridCol')) {
    borders.push((borders.at(-1) ?? 0) + 1 + (Number(attributes['w']) || 0));
  }
  const last = borders.length - 1;
  const place_of = (border: number) => borders[border] ?? (borders[last] ?? 0) + (border - last) * USUAL_WIDTH;
  return (row: XmlElement, cells: XmlElement[]) => {
    let border = Math.min(number_setting(row, 'trPr', 'gridBefore') ?? 0, SPAN_MAX);
    return cells.map((element) => {
      const left = place_of(border);
      border += Math.min(Math.max(1, number_setting(element, 'tcPr', 'gridSpan') ?? 1), SPAN_MAX);
      const is_merged = child(element, 'tcPr', 'vMerge') !== undefined;
      const is_continued = is_merged && setting(element, 'tcPr', 'vMerge') !== 'restart';
      return { element, left, right: place_of(border), is_merged, is_continued };
    });
  };
}

export function lay_on_grid(rows: PlacedCell[][], same_border = SAME_BORDER): Grid {
  const columns = new Map<number, number>();
  let start = -Infinity;
  let column = -1;
  const edges = new Set(rows.flatMap((row) => row.flatMap(({ left, right }) => [left, right])));
  for (const edge of [...edges].sort((one, other) => one - other)) {
    if (edge - start >= same_border) {
      start = edge;
      column += 1;
    }
    columns.set(edge, column);
  }
  const span_of = ({ left, right }: PlacedCell) => [columns.get(left) ?? 0, columns.get(right) ?? 0] as const;
  const is_lost = (cell: PlacedCell) => cell.text !== '' && span_of(cell)[0] === span_of(cell)[1];
  if (same_border > 1 && rows.some((row) => row.some(is_lost))) return lay_on_grid(rows, 1);
  const grid: (PlacedCell | undefined)[][] = [];
  for (const cells of rows) {
    const row: (PlacedCell | undefined)[] = [];
    for (const cell of cells) {
      const [from, to] = span_of(cell);
      const above = cell.is_continued && !cell.text ? grid.at(-1)?.[from] : undefined;
      for (let place = from; place < to; place += 1) row[place] = above?.is_merged ? above : cell;
    }
    grid.push(row);
  }
  return grid;
}
