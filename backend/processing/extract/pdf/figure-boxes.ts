import { edge_distance, middle, pieces_of, ROW_GAP_MAX, type Row } from './figure-rows.ts';
import type { Cell, PlacedRow } from './lines.ts';

/** A name and its figure share an edge or their middle, but for this many points. */
const TOLERANCE = 1.5;

const is_name = ({ text }: Cell) => /\p{L}{2}/u.test(text) && !/\d/.test(text);
const is_value = ({ text }: Cell) => /^[-–−+(]?\s?\d/.test(text);
const are_aligned = (one: Cell, other: Cell) =>
  Math.min(edge_distance(one, other), Math.abs(middle(one) - middle(other))) < TOLERANCE;

/** Among figures may stand a word, if they are drawn unlike the names. */
function names(row: Row, values: Row): boolean {
  const is_other_type = row.font !== values.font || row.size !== values.size;
  return row.cells.every(is_name) && (values.cells.every(is_value) || (is_other_type && values.cells.some(is_value)));
}

/** Whether one of these rows holds names and the other figures under or over them. The last line may have fewer boxes. */
function take_turns(above: Row | undefined, row: Row | undefined): boolean {
  if (!above || !row || above.y - row.y > ROW_GAP_MAX * row.size || above.cells.length < row.cells.length) return false;
  const is_under = row.cells.every((cell, index) => above.cells[index] && are_aligned(above.cells[index], cell));
  return is_under && (names(above, row) || names(row, above));
}

/**
 * Key figures in boxes, as in offers and bills: rows of names and rows of figures take turns, so that the first names aren't those
 * of all figures. Each figure shares a cell with the name that is closer to it.
 */
export function find_boxes(rows: Row[], free: number, start: number): { rows: PlacedRow[]; end: number } | undefined {
  let [first, end] = [start, start + 1];
  while (first > free && take_turns(rows[first - 1], rows[first])) first -= 1;
  while (take_turns(rows[end - 1], rows[end])) end += 1;
  const [top = 0, second = 0, third = 0] = rows.slice(first, end).map(({ y }) => y);
  if (top - second > second - third + 1) first += 1;
  end -= (end - first) % 2;
  const table = {};
  const width = rows[first]?.cells.length ?? 0;
  const found: PlacedRow[] = [];
  for (let index = first; index < end; index += 2) {
    const [above, below] = [rows[index], rows[index + 1]];
    if (!above || !below || above.cells.length !== below.cells.length) return undefined;
    const cells = Array.from({ length: width }, (_, place) =>
      [above, below].flatMap((row) => row.cells[place]?.text ?? []),
    );
    found.push({ pieces: [above, below].flatMap(pieces_of), grid: { table, cells } });
  }
  return found.filter(({ grid }) => grid.cells[1]?.length).length > 1 ? { rows: found, end } : undefined;
}
