import { edge_distance, middle, pieces_of, type Row } from './figure-rows.ts';
import type { Cell, PlacedRow } from './lines.ts';

/** A name and its figure share an edge or their middle, but for this many points. */
const TOLERANCE = 1.5;
/** Boxes have room around their texts: their rows may be further apart than those of other tables, by this multiple of the type size. */
const BOX_GAP_MAX = 5;

const is_name = ({ text }: Cell) => /\p{L}{2}/u.test(text) && !/\d/.test(text);
const is_value = ({ text }: Cell) => /^[-–−+(]?\s?\d/.test(text);
const begins_with_value = ({ cells }: Row) => cells.slice(0, 1).some(is_value);
const are_aligned = (one: Cell, other: Cell) =>
  Math.min(edge_distance(one, other), Math.abs(middle(one) - middle(other))) < TOLERANCE;

/** Among figures may stand a word, if they are drawn unlike the names. In the first place it would be the name of a table's row. */
function names(row: Row, values: Row): boolean {
  const is_other_type = row.font !== values.font || row.size !== values.size;
  return row.cells.every(is_name) && (values.cells.every(is_value) || (is_other_type && begins_with_value(values)));
}

/** Whether one of these rows holds names and the other figures under or over them. The last line may have fewer boxes. */
function take_turns(above: Row | undefined, row: Row | undefined): boolean {
  if (
    !above ||
    !row ||
    above.y - row.y > BOX_GAP_MAX * Math.max(above.size, row.size) ||
    above.cells.length < row.cells.length
  )
    return false;
  const is_under = row.cells.every((cell, index) => above.cells[index] && are_aligned(above.cells[index], cell));
  return is_under && (names(above, row) || names(row, above));
}

/** What is free between two rows: figures are often larger than their names. */
const gap_between = (above: Row, row: Row) => above.y - row.y - 0.25 * above.size - 0.75 * row.size;

/**
 * Key figures in boxes, as in offers and bills: rows of names and rows of figures take turns, so that the first names aren't those
 * of all figures. Each figure shares a cell with the name that is closer to it.
 */
export function find_boxes(rows: Row[], free: number, start: number): { rows: PlacedRow[]; end: number } | undefined {
  let [first, end] = [start, start + 1];
  while (first > free && take_turns(rows[first - 1], rows[first])) first -= 1;
  while (take_turns(rows[end - 1], rows[end])) end += 1;
  if ((end - first) % 2 === 1) {
    // The first row or the last one belongs to something else.
    const [top, second, third] = rows.slice(first, end);
    if (top && second && third && gap_between(top, second) > gap_between(second, third) + 1) first += 1;
    else end -= 1;
  }
  // The last names are those of a table with more rows.
  const after = rows[end];
  const is_before_table = rows[end - 1]?.is_data && after?.is_data && begins_with_value(after);
  if (is_before_table) end -= 2;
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
  return found.filter(({ grid }) => grid.cells[1]?.length).length > (is_before_table ? 0 : 1)
    ? { rows: found, end }
    : undefined;
}
