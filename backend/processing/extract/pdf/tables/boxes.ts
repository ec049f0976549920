import { are_aligned, around, type PlacedLine, ROW_GAP_MAX } from './cells.ts';
import { is_value } from './figures.ts';
import type { Found, Row } from './rows.ts';

const holds_names = ({ cells }: PlacedLine) => cells.every(({ text }) => !/\d/.test(text));
/** Among figures may stand a word. In the first place it would be the name of a table's row. */
const holds_figures = ({ cells }: PlacedLine) => cells.slice(0, 1).some(is_value);

/** Whether one of two lines holds names and the other figures under or over them. The last boxes may be fewer. */
const take_turns = (above: PlacedLine | undefined, line: PlacedLine | undefined) =>
  above &&
  line &&
  above.y - line.y < ROW_GAP_MAX * line.size &&
  line.cells.every((cell, index) => above.cells.slice(index, index + 1).some((over) => are_aligned(cell, over))) &&
  ((holds_names(above) && holds_figures(line)) || (holds_figures(above) && holds_names(line)));

/** Key figures in boxes that aren't drawn, as in offers and bills: each shares a cell with its name. */
export function find_boxes(lines: PlacedLine[]): Found[] {
  const found: Found[] = [];
  for (let start = 0, end = 1; start < lines.length; start = end, end += 1) {
    while (take_turns(lines[end - 1], lines[end])) end += 1;
    const rows: Row[] = [];
    for (let at = start; at + 1 < end; at += 2) rows.push(lines.slice(at, at + 2));
    const columns = (lines[start]?.cells ?? []).map((_, place) =>
      around(rows.flat().flatMap(({ cells }) => cells[place] ?? [])),
    );
    if (rows.length < 2 || columns.length < 2) continue;
    // The last names are those of a table with more rows.
    if (lines[end] && lines.slice(end - 1, end + 1).every(holds_figures)) rows.pop();
    found.push({ columns, rows });
  }
  return found;
}
