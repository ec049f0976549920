import { around, edge_distance, middle, type Row, type Span } from './cells.ts';
import type { Found } from './rows.ts';

/** A name and its figure share an edge or their middle, but for this many points. */
const TOLERANCE = 1.5;
/** There is room around the texts of boxes: they are no further apart than this multiple of the type size. */
const GAP_MAX = 5;

const is_figure = ({ text }: { text: string }) => /^[-–−+(]?\s?\d/.test(text);
const holds_names = ({ cells }: Row) => cells.every(({ text }) => /\p{L}{2}/u.test(text) && !/\d/.test(text));
/** Among figures may stand a word. In the first place it would be the name of a table's row. */
const holds_figures = ({ cells }: Row) => cells.slice(0, 1).some(is_figure);

const are_aligned = (one: Span, other: Span | undefined) =>
  other && Math.min(edge_distance(one, other), Math.abs(middle(one) - middle(other))) < TOLERANCE;

/** Whether one of two lines holds names and the other figures under or over them. The last boxes may be fewer. */
const take_turns = (above: Row | undefined, line: Row | undefined) =>
  above &&
  line &&
  above.y - line.y < GAP_MAX * line.size &&
  line.cells.every((cell, index) => are_aligned(cell, above.cells[index])) &&
  ((holds_names(above) && holds_figures(line)) || (holds_figures(above) && holds_names(line)));

/** Key figures in boxes that aren't drawn, as in offers and bills: each shares a cell with its name. */
export function find_boxes(lines: Row[]): Found[] {
  const found: Found[] = [];
  for (let start = 0, end = 1; start < lines.length; start = end, end += 1) {
    while (take_turns(lines[end - 1], lines[end])) end += 1;
    const turns = lines.slice(start, end);
    // A line too many belongs to something else: names mostly stand over their figures.
    if (turns.length % 2 === 1) turns.splice(turns.slice(0, 1).some(holds_figures) ? 0 : -1, 1);
    if (turns.length < 4 || (turns[0]?.cells.length ?? 0) < 2) continue;
    // The last names are those of a table with more rows.
    if (lines.slice(end - 1, end + 1).every(holds_figures) && lines[end]) turns.splice(-2);
    const columns = (turns[0]?.cells ?? []).map((_, place) => around(turns.flatMap(({ cells }) => cells[place] ?? [])));
    const rows = turns.flatMap((line, index) =>
      index % 2 === 0 ? [[line, ...turns.slice(index + 1, index + 2)]] : [],
    );
    found.push({ columns, rows, is_first: false, is_last: false });
  }
  return found;
}
