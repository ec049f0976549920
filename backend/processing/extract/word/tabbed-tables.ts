import { type Block, on_one_line } from '../blocks.ts';
import { is_sum } from '../typed-structure.ts';
import { child, children, type XmlElement } from './xml.ts';

/** Where a tab leads to. `share` is how much of the text after it stands to the right of the stop. */
type Stop = { at: number; share: number };
export type Stops = { indent: number; own: Stop[] };
/** What stands between two tabs. How long texts are can only be estimated: `from` and `to` are the first and the last stop possible. */
type Cell = { text: string; from: number; to: number };
export type TabbedBlock = Block & { parts?: Cell[][] };

/** All lengths are in twentieths of a point, as in the file. */
const LETTER = { narrow: 78, wide: 130 };
const USUAL_STOPS = 720;
const SAME_STOP = 200;
const SHARES: Record<string, number> = { right: 0, end: 0, decimal: 0.4, center: 0.5 };
const NO_STOPS = ['clear', 'bar'];

/** Word allows no more in a paragraph. */
const STOPS_MAX = 64;
const COLUMNS_MAX = 20;
const NAME_MAX_LENGTH = 50;
/** This share of the rows may say "none" in place of a sum. */
const OTHERS_MAX = 1 / 3;
/** A number or a sign before an item, whose text stands after a tab. */
const LONE_MARKER = /^(?:[^\p{L}\p{N}]|\(?(?:\d{1,3}|\p{L}|[IVXivx]+)[.)°]|\d{1,2}(?:\.\d{1,2})+\.?)$/u;

/** The stops of a paragraph or a style, given those of the style that it is based on. */
export function read_stops(inherited: Stops | undefined, element: XmlElement): Stops | undefined {
  const [tabs, indents] = [child(element, 'pPr', 'tabs'), child(element, 'pPr', 'ind')?.attributes];
  if (!tabs && !indents) return inherited;
  const stated = children(tabs, 'tab').map(({ attributes: { pos, val = '' } }) => ({ at: Number(pos), kind: val }));
  const kept = (inherited?.own ?? []).filter((stop) => !stated.some(({ at }) => at === stop.at));
  const added = stated.flatMap(({ at, kind }) => (NO_STOPS.includes(kind) ? [] : { at, share: SHARES[kind] ?? 1 }));
  const indent = Number(indents?.['left'] ?? indents?.['start'] ?? inherited?.indent ?? 0);
  return { indent, own: [...kept, ...added].sort((one, other) => one.at - other.at).slice(0, STOPS_MAX) };
}

const next_stop = ({ own }: Stops, after: number): Stop =>
  own.find(({ at }) => at > after) ?? { at: (Math.floor(after / USUAL_STOPS) + 1) * USUAL_STOPS, share: 1 };

/** What is struck out over several cells would no longer be. */
const is_struck_further = (cell: string) => cell.lastIndexOf('\ufdd2') > cell.lastIndexOf('\ufdd3');

/** The cells of each line, if tabs part them. */
export function read_rows(text: string, stops: Stops = { indent: 0, own: [] }): Cell[][] | undefined {
  if (!text.includes('\t') || text.split('\t').some(is_struck_further)) return undefined;
  const lines = text.split('\n').filter((line) => line.trim());
  const rows = lines.map((line) => cells_of(line, stops));
  return rows.every((row) => entries(row).length > 0) ? rows : undefined;
}

function cells_of(line: string, stops: Stops): Cell[] {
  const start = { at: stops.indent, share: 1 };
  let [near, far] = [0, 0];
  const cells = line.split('\t').map((part, index): Cell => {
    const text = part.trim();
    const [first, last] = index > 0 ? [next_stop(stops, near), next_stop(stops, far)] : [start, start];
    near = first.at + text.length * first.share * LETTER.narrow;
    far = last.at + text.length * last.share * LETTER.wide;
    return { text, from: first.at, to: last.at };
  });
  const [marker, label] = cells;
  if (!marker || !label || !LONE_MARKER.test(marker.text)) return cells;
  return [{ ...marker, text: `${marker.text} ${label.text}` }, ...cells.slice(2)];
}

/** What stands after the first column. */
const entries = (row: Cell[]) => row.slice(1).filter(({ text }) => text);
const has_sum = (row: Cell[]) => entries(row).some(({ text }) => is_sum(text));
const has_sums = ({ parts }: TabbedBlock) => parts?.some(has_sum) ?? false;

/**
 * Accounts are often set with tabs: their paragraphs become the rows of a table. All others stay as they are, and so do accounts
 * where it isn't certain in which column each sum stands.
 */
export function join_rows(blocks: TabbedBlock[]): Block[] {
  const joined: Block[] = [];
  let run: TabbedBlock[] = [];
  let has_columns = false;
  for (const [index, block] of blocks.entries()) {
    if (block.parts || (has_columns && stands_between(run.at(-1), block, blocks[index + 1]))) {
      run.push(block);
      has_columns ||= block.parts?.some((row) => entries(row).length > 1) ?? false;
      continue;
    }
    joined.push(...with_table(run), block);
    run = [];
    has_columns = false;
  }
  return [...joined, ...with_table(run)];
}

/** "Passif", between rows that both need the names of the columns above them. */
const stands_between = (above: TabbedBlock | undefined, block: TabbedBlock, below: TabbedBlock | undefined) =>
  (block.kind === 'paragraph' || block.kind === 'heading') &&
  block.text.length <= NAME_MAX_LENGTH &&
  [above?.parts?.at(-1), below?.parts?.[0]].every((row) => row && has_sum(row));

function with_table(run: TabbedBlock[]): Block[] {
  const first = run.findIndex(has_sums);
  const end = run.findLastIndex(has_sums) + 1;
  const body = run.slice(first, end).flatMap((block): Cell[][] => {
    return block.parts ?? [[{ text: block.kind === 'table' ? '' : block.text, from: 0, to: 0 }]];
  });
  const others = body.filter((row) => row.length > 1 && !has_sum(row)).length;
  if (first === -1 || body.length - others < 2 || others > OTHERS_MAX * body.length) return run;
  const above = run[first - 1]?.parts ?? [];
  const names = above.length === 1 && above.flat().every(({ text }) => text.length <= NAME_MAX_LENGTH) ? above : [];
  const [all, columns] = [[...names, ...body], columns_of(body)];
  const rows = in_columns(all, columns_of(all)) ?? in_columns(all, columns) ?? in_columns(body, columns);
  if (!rows) return run;
  const start = rows.length > body.length ? first - 1 : first;
  // With a single column of sums it may be an address, a description or a letter's references.
  const is_whole = start === 0 && end === run.length && !(start < first && /\d/.test(rows[0]?.[1] ?? ''));
  if (columns.length < 2 && !is_whole) return run;
  return [...run.slice(0, start), { kind: 'table', rows }, ...run.slice(end)];
}

const may_stand_at = ({ from, to }: Cell, stop: number) => from - SAME_STOP < stop && stop < to + SAME_STOP;

/** The fewest stops at which all cells can stand. */
function columns_of(rows: Cell[][]): number[] {
  const columns: number[] = [];
  for (const cell of rows.flatMap(entries).sort((one, other) => one.to - other.to)) {
    if (!columns.slice(-2).some((stop) => may_stand_at(cell, stop))) columns.push(cell.to);
  }
  return columns;
}

/** Undefined if too few rows tell where their cells stand. The others remain one text, which claims no column. */
function in_columns(rows: Cell[][], columns: number[]): string[][] | undefined {
  if (columns.length > COLUMNS_MAX) return undefined;
  let unsure = 0;
  const placed = rows.map((row, index) => {
    const cells = [row[0]?.text ?? '', ...columns.map(() => '')];
    const found = entries(row);
    const places = found.map((cell, order) => {
      const possible = columns.flatMap((stop, place) => (may_stand_at(cell, stop) ? place : []));
      return found.length === columns.length ? order : possible.length === 1 ? possible[0] : undefined;
    });
    if (places.includes(undefined) || new Set(places).size < places.length) {
      unsure += index === 0 ? rows.length : 1;
      return [on_one_line(row.map(({ text }) => text)), ...columns.map(() => '')];
    }
    for (const [order, place = 0] of places.entries()) cells[place + 1] = found[order]?.text ?? '';
    return cells;
  });
  return unsure <= OTHERS_MAX * rows.length ? placed : undefined;
}
