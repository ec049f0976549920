import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { group_by } from '#contract/kit/lists.ts';
import { type GridTable, lines_of, type Piece, type PlacedRow, SAME_LINE } from '../lines.ts';
import { around, overlaps, type PlacedCell, places_of, type Span } from './cells.ts';

type Element = Awaited<ReturnType<PDFPageProxy['getStructTree']>>;
/** All rows of a table, each with its cells. Those that stand on other pages have no text here. */
type Table = Piece[][][];
export type TaggedPage = { pieces: Piece[]; tables: Table[] };

/** Each page names all cells of its tables, also those on other pages: a long table would take too long. */
const CELLS_MAX = 1500;
const PIECES_MAX = 20_000;
const COLUMNS_MAX = 50;
const HEADING_ROWS_MAX = 3;

/**
 * The tables that a page's tags name: office programs and browsers write into a PDF what is a row and a cell. Undefined if one
 * is too long.
 */
export function tagged_tables_in(tags: Element, pieces: Piece[]): Table[] | undefined {
  const by_content = group_by(pieces, ({ content }) => content);
  const tables = find_elements(tags, is_data_table).map((table) =>
    find_elements(table, ({ role }) => role === 'TR').map((row) => find_elements(row, is_cell)),
  );
  if (pieces.length > PIECES_MAX || tables.some((table) => table.flat().length > CELLS_MAX)) return undefined;
  /** Wrong tags may name a text twice. */
  const take = (content: string) => {
    const found = by_content.get(content) ?? [];
    by_content.delete(content);
    return found;
  };
  return tables.map((table) => table.map((row) => row.map((cell) => content_names(cell).flatMap(take))));
}

/** Doesn't look inside the elements that it finds. */
const find_elements = ({ children }: Element, matches: (element: Element) => boolean): Element[] =>
  children.flatMap((child) => {
    if (!('role' in child)) return [];
    return matches(child) ? child : find_elements(child, matches);
  });
const content_names = ({ children }: Element): string[] =>
  children.flatMap((child) => ('role' in child ? content_names(child) : child.id));

const is_cell = ({ role }: Element) => role === 'TD' || role === 'TH';
/** Tables that hold headings or other tables only set their contents side by side. */
const is_data_table = (element: Element) =>
  element.role === 'Table' && find_elements(element, ({ role }) => /^(?:Table|H\d?)$/.test(role)).length === 0;

/** The rows of tagged tables, by page. Tags can be wrong: a table whose text stands elsewhere than they say is left out. */
export function find_tagged_tables(pages: TaggedPage[]): PlacedRow[][] {
  let last: { found: Table; end: number; table: GridTable; heading: PlacedRow[] } | undefined;
  return pages.map(({ pieces, tables }) =>
    tables.flatMap((found) => {
      const before = last && is_rest_of(last.found, last.end, found) ? last : undefined;
      const table: GridTable = before ? { before: before.table } : {};
      const rows = placed_rows(found, pieces).map((row) => ({ pieces: row.pieces, grid: { table, cells: row.cells } }));
      if (rows.length === 0) return [];
      const heading = before?.heading ?? rows.slice(0, HEADING_ROWS_MAX);
      last = { found: before?.found ?? found, end: found.findLastIndex(text_of), table, heading };
      return before ? [...repeated(heading, table, pieces), ...rows] : rows;
    }),
  );
}

const text_of = (row: Piece[][]) => row.flatMap((cell) => cell.map(({ text }) => text)).join(' ');

/** Whether these are the other rows of a table that has begun. Its headings may be repeated, and its last row cut in two. */
const is_rest_of = (begun: Table, end: number, found: Table) =>
  String(found.map(({ length }) => length)) === String(begun.map(({ length }) => length)) &&
  found.slice(0, end).every((row, index) => !text_of(row) || text_of(row) === text_of(begun[index] ?? [])) &&
  !found.slice(0, end + 1).every(text_of);

/** Office programs repeat the headings of a table on each page, without a tag. */
function repeated(heading: PlacedRow[], table: GridTable, pieces: Piece[]): PlacedRow[] {
  const loose = pieces.filter(({ content }) => !content);
  const copies = heading.map((row) => ({
    grid: { ...row.grid, table },
    pieces: row.pieces.flatMap(
      ({ text, x }) => loose.find((copy) => copy.text === text && Math.abs(copy.x - x) < 1) ?? [],
    ),
  }));
  const end = copies.findIndex((copy, index) => copy.pieces.length < (heading[index]?.pieces.length ?? 0));
  return end === -1 ? copies : copies.slice(0, end);
}

/** Whether these are the columns of the cells. One that stands between two columns without a name may belong to either. */
const are_sure = (cells: Span[], places: number[], columns: Span[]) =>
  cells.every((cell, index) => {
    const place = places[index] ?? 0;
    const column = columns[place];
    const other = column && cell.left >= column.right ? place + 1 : place - 1;
    return (column && overlaps(cell, column)) || !columns[other] || places.includes(other);
  });

const placed_cell = (pieces: Piece[]): PlacedCell => ({
  ...around(pieces.map(({ x, width }) => ({ left: x, right: x + width }))),
  text: pieces.map(({ text }) => text).join(' '),
  pieces,
});

const has_text = ({ pieces }: PlacedCell) => pieces.length > 0;

function placed_rows(table: Table, pieces: Piece[]): { pieces: Piece[]; cells: string[][] }[] {
  const width = table.reduce((most, { length }) => Math.max(most, length), 0);
  const is_full = (row: unknown[]) => row.length === width;
  // A single row or column only frames its text or sets it side by side.
  if (table.length < 2 || width < 2 || width > COLUMNS_MAX || 2 * table.filter(is_full).length < table.length)
    return [];
  const rows = table.filter(text_of).map((row) => row.map(placed_cell));
  const columns = Array.from({ length: width }, (_, place) =>
    rows.filter(is_full).flatMap((row) => (row[place] && has_text(row[place]) ? row[place] : [])),
  );
  if (!columns.every(is_column)) return [];
  const spans = columns.map(around);
  const own = new Set(rows.flat().flatMap((cell) => cell.pieces));
  const [bottom, top] = [Math.min(...[...own].map(({ y }) => y)), Math.max(...[...own].map(({ y }) => y))];
  const is_between = ({ y, size }: Piece) => y > bottom - SAME_LINE * size && y < top + SAME_LINE * size;
  if (pieces.some((piece) => !own.has(piece) && is_between(piece))) return [];
  // A label that is too long for its column reaches into the next one.
  const are_in_order = spans.slice(1).every(({ left, right }, place) => {
    const before = spans[place];
    return before && left >= before.left && right >= before.right;
  });
  if (!are_in_order) return [];
  const loose = rows.slice(0, rows.findIndex(is_full)).map((row) => row.filter(has_text));
  if (!loose.every((cells) => are_sure(cells, places_of(cells, spans), spans))) return [];
  return rows.map((row) => {
    const cells = is_full(row) ? row : row.filter(has_text);
    const places = is_full(row) ? row.map((_, place) => place) : places_of(cells, spans);
    return {
      pieces: cells.flatMap((cell) => cell.pieces),
      cells: spans.map((_, place) =>
        cells
          .filter((_, at) => places[at] === place)
          .flatMap(({ pieces }) => {
            // Programs tag both sides of a hard blank as texts of their own.
            const is_line = pieces.every(({ y }) => y === pieces[0]?.y);
            return [...group_by(pieces, ({ content }) => (is_line ? '' : content)).values()].flatMap(lines_in);
          }),
      ),
    };
  });
}

/** The lines of a text. Those of a number are one: programs break it at its blanks. */
function lines_in(pieces: Piece[]): string[] {
  const lines = lines_of(pieces, 0).map(({ text }) => text);
  return lines.every((line) => /^[\d,€]+$/.test(line)) ? [lines.join(' ')] : lines;
}

/** Browsers leave out empty cells, so that the third cell may be the debit in one row and the credit in another. */
function is_column([, ...cells]: PlacedCell[]): boolean {
  const [widest] = cells.toSorted((one, other) => other.right - other.left - one.right + one.left);
  return cells.every((cell) => widest && overlaps(cell, widest));
}
