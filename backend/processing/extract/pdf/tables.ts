import { type Cell, type Line, sure_cells } from './lines.ts';

/** Rows further apart than this, in multiples of the type size, belong to different things. */
const ROW_GAP_MAX = 3.5;

type Span = Pick<Cell, 'left' | 'right'>;
export type FoundTable = { rows: string[][][]; line_count: number };

/**
 * The table that begins at `lines[start]`, if any: two rows or more whose cells stand under each other. A cell is the
 * list of its lines. A PDF has no tables, only positions, so a cell that spans several columns ends the table.
 */
export function find_table(lines: Line[], start: number): FoundTable | undefined {
  const first = lines[start];
  if (!first || sure_cells(first).length < 2) return undefined;
  // A table of contents reads better as lines.
  if (lines.slice(start, start + 2).some(({ text }) => / … \S+$/.test(text))) return undefined;
  const columns: Span[] = sure_cells(first).map(({ left, right }) => ({ left, right }));
  const placed: { line: Line; cells: Cell[]; places: number[] }[] = [];
  for (let line: Line | undefined = first; line; line = lines[start + placed.length]) {
    const above = placed.at(-1)?.line ?? line;
    // Once the columns are known, a narrow gap may separate two of them too.
    const sure = sure_cells(line);
    const cells = places_of(sure, columns) ? sure : line.cells;
    const places = places_of(cells, columns);
    if (!places || line.size > first.size + 1 || above.y - line.y > ROW_GAP_MAX * line.size) break;
    cells.forEach(({ left, right }, index) => {
      const column = columns[places[index] ?? 0];
      if (column) Object.assign(column, { left: Math.min(column.left, left), right: Math.max(column.right, right) });
    });
    placed.push({ line, cells, places });
  }
  // Short lines after the table fit under its first column too.
  while (placed.at(-1)?.places.every((place) => place === 0)) placed.pop();

  const rows: string[][][] = [];
  let last_place = columns.length;
  for (const { cells, places } of placed) {
    const [place = 0] = places;
    // Cells are drawn one after the other, each with all its lines: going back to the left begins a row.
    if (place === 0 && last_place > 0) rows.push(columns.map(() => []));
    for (const [index, { text }] of cells.entries()) rows.at(-1)?.[places[index] ?? 0]?.push(text);
    last_place = places.at(-1) ?? 0;
  }
  return rows.length >= 2 ? { rows, line_count: placed.length } : undefined;
}

/** The column of each cell. Undefined when a cell lies across two columns or under none. */
function places_of(cells: Cell[], columns: Span[]): number[] | undefined {
  const places: number[] = [];
  for (const cell of cells) {
    const overlaps = ({ left, right }: Span) => cell.left < right && cell.right > left;
    const touched = columns.filter(overlaps).length;
    if (touched > 1) return undefined;
    // A heading is often centred above figures that are set to the right.
    const place = touched === 1 ? columns.findIndex(overlaps) : cells.length === columns.length ? places.length : -1;
    if (place <= (places.at(-1) ?? -1)) return undefined;
    places.push(place);
  }
  return places;
}
