import { type Block, on_one_line } from '../blocks.ts';
import { is_sum } from '../typed-structure.ts';
import { child, children, setting, type XmlElement } from './xml.ts';

/** Where a tab leads to. `share` is how much of the text after it stands to the right of the stop. */
type Stop = { at: number; share: number };
/** `indent` is that of the first line. */
export type Stops = { left: number; indent: number; is_aligned: boolean; own: Stop[] };
/** What stands between two tabs. It has no stop where it isn't certain to which one the tab leads. */
type Cell = { text: string; stop?: Stop };
export type TabbedBlock = Block & { parts?: Cell[][] };

/** How wide a letter is at least and at most, on average, in parts of the type size. Capitals take more. */
const LETTER = { narrow: 0.22, wide: 0.7, capital: 0.15 };
/** Stops that were drawn by hand differ a little. All lengths are in twentieths of a point, as in the file. */
const SAME_STOP = 100;
const SHARES: Record<string, number> = { right: 0, end: 0, decimal: 0.9, center: 0.5 };
const NO_STOPS = ['clear', 'bar'];

/** Word allows no more in a paragraph. */
const STOPS_MAX = 64;
const COLUMNS_MAX = 20;
const NAME_MAX_LENGTH = 50;
/** In this share of the rows it may be uncertain where the sums stand. */
const UNSURE_MAX = 1 / 3;
/** A number or a sign before an item, whose text stands after a tab. */
const LONE_MARKER = /^(?:[^\p{L}\p{N}]|\(?(?:\d{1,3}|\p{L}|[IVXivx]+)[.)°]|\d{1,2}(?:\.\d{1,2})+\.?)$/u;
/** Columns that were set with blanks. */
const WIDE_GAP = /[^\S\t\n]{3}/;

/** The stops of a paragraph or a style, given those of the style that it is based on. */
export function read_stops(inherited: Stops | undefined, element: XmlElement): Stops | undefined {
  const [tabs, indents] = [child(element, 'pPr', 'tabs'), child(element, 'pPr', 'ind')?.attributes];
  const alignment = setting(element, 'pPr', 'jc');
  if (!tabs && !indents && !alignment) return inherited;
  const stated = children(tabs, 'tab').map(({ attributes: { pos, val = '' } }) => ({ at: Number(pos), kind: val }));
  const kept = (inherited?.own ?? []).filter((stop) => !stated.some(({ at }) => at === stop.at));
  const added = stated.flatMap(({ at, kind }) => (NO_STOPS.includes(kind) ? [] : { at, share: SHARES[kind] ?? 1 }));
  const left = Number(indents?.['left'] ?? indents?.['start'] ?? inherited?.left ?? 0);
  const hanging = indents?.['hanging'];
  const first = hanging === undefined ? indents?.['firstLine'] : -Number(hanging);
  return {
    left,
    indent: Number(first ?? inherited?.indent ?? 0),
    is_aligned: alignment ? !['center', 'right', 'end'].includes(alignment) : (inherited?.is_aligned ?? true),
    own: [...kept, ...added].sort((one, other) => one.at - other.at).slice(0, STOPS_MAX),
  };
}

/** What is struck out over several cells would no longer be. */
const is_struck_further = (cell: string) => cell.lastIndexOf('\ufdd2') > cell.lastIndexOf('\ufdd3');

/** The cells of each line, if tabs part them. `size` is that of the largest letters. */
export function read_rows(text: string, stops: Stops | undefined, size: number): Cell[][] | undefined {
  if (!text.includes('\t') || WIDE_GAP.test(text) || text.split('\t').some(is_struck_further)) return undefined;
  const lines = text.split('\n').filter((line) => line.trim());
  const rows = lines.map((line, index) => cells_of(line, stops, index === 0, size));
  return rows.every((row) => entries(row).length > 0) ? rows : undefined;
}

function cells_of(line: string, stops: Stops | undefined, is_first: boolean, size: number): Cell[] {
  const { left, indent, is_aligned, own } = stops ?? { left: 0, indent: 0, is_aligned: true, own: [] };
  // A hanging indent is a stop too.
  const all = indent < 0 ? [{ at: left, share: 1 }, ...own].sort((one, other) => one.at - other.at) : own;
  const start = left + (is_first ? indent : 0);
  // Behind its own stops a paragraph has the usual ones, which stand so close that nobody can tell which one is meant.
  const next_stop = (after: number) => (is_aligned ? all.find(({ at }) => at > after) : undefined);
  let [near, far] = [start, start];
  const cells = line.split('\t').map((part, index): Cell => {
    const text = part.trim();
    const [first, last] = index > 0 ? [next_stop(near), next_stop(far)] : [{ at: start, share: 1 }];
    const capitals = part.match(/\p{Lu}/gu)?.length ?? 0;
    const width = size * (part.length * LETTER.wide + capitals * LETTER.capital);
    near = first ? first.at + (first.share === 1 ? part.length * size * LETTER.narrow : 0) : Infinity;
    if (index === 0) far += width;
    else far = last ? Math.max(last.at + last.share * width, far + width) : Infinity;
    return { text, ...(first && first === last && { stop: first }) };
  });
  const [marker, label] = cells;
  if (!marker || !label || !LONE_MARKER.test(marker.text)) return cells;
  return [{ ...marker, text: `${marker.text} ${label.text}` }, ...cells.slice(2)];
}

/** What stands after the first column. */
const entries = (row: Cell[]) => row.slice(1).filter(({ text }) => text);
const has_sum = (row: Cell[]) => entries(row).some(({ text }) => is_sum(text));
/** "Poste", "Madame", "Monsieur". */
const names_columns = (row: Cell[]) => entries(row).length > 1 || !row[0]?.text;
const has_sums = ({ parts }: TabbedBlock) => parts?.some(has_sum) ?? false;

/**
 * Accounts are often set with tabs: their paragraphs become the rows of a table. All others stay as they are, and so do accounts
 * of a single column, which need none, and those where it isn't certain in which column each sum stands.
 */
export function join_rows(blocks: TabbedBlock[]): Block[] {
  const joined: Block[] = [];
  let run: TabbedBlock[] = [];
  for (const [index, block] of blocks.entries()) {
    if (block.parts || stands_between(run.at(-1), block, blocks[index + 1])) {
      run.push(block);
      continue;
    }
    joined.push(...with_table(run), block);
    run = [];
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
  if (first === -1) return run;
  const end = run.findLastIndex(has_sums) + 1;
  const rows_of = (blocks: TabbedBlock[]) =>
    blocks.flatMap((block): Cell[][] => block.parts ?? [[{ text: block.kind === 'table' ? '' : block.text }]]);
  const above = rows_of(run.slice(0, first)).map(names_columns);
  const start = above.at(-1) ? first - 1 : first;
  const rows = rows_of(run.slice(start, end));
  const names = rows.findIndex(has_sum);
  // Only the first row can do without a sum. Below others it may name the columns anew.
  const is_clear =
    above.slice(0, -1).every((is_naming) => !is_naming) &&
    names <= 1 &&
    rows.slice(names).every((row) => row.length === 1 || has_sum(row));
  const placed = is_clear ? in_columns(rows, names === 1) : undefined;
  return placed ? [...run.slice(0, start), { kind: 'table', rows: placed }, ...run.slice(end)] : run;
}

const is_same = (one: Stop, other: Stop) => one.share === other.share && Math.abs(one.at - other.at) < SAME_STOP;

/** Undefined if too few rows tell where their cells stand. The others remain one text, which claims no column. */
function in_columns(rows: Cell[][], has_names: boolean): string[][] | undefined {
  const columns: Stop[] = [];
  const column_of = (stop: Stop) => columns.findIndex((column) => is_same(column, stop));
  const stops = rows.flatMap((row) => entries(row).flatMap(({ stop }) => stop ?? []));
  for (const stop of stops.sort((one, other) => one.at - other.at)) if (column_of(stop) === -1) columns.push(stop);
  if (columns.length < 2 || columns.length > COLUMNS_MAX) return undefined;
  const blanks = columns.map(() => '');
  const placed = rows.map((row) => {
    const cells = [...blanks];
    for (const { text, stop } of entries(row)) {
      const column = stop ? column_of(stop) : -1;
      if (column === -1 || cells[column]) return undefined;
      cells[column] = text;
    }
    return [row[0]?.text ?? '', ...cells];
  });
  const names = has_names ? placed[0]?.slice(1) : blanks;
  const is_filled = columns.map((_, column) => placed.slice(has_names ? 1 : 0).some((row) => row?.[column + 1]));
  // Names with stops of their own stand beside their columns.
  const is_beside = names?.includes('') && names.some((name, column) => name && !is_filled[column]);
  const unsure = placed.filter((row) => !row).length;
  if (!names || is_beside || unsure > UNSURE_MAX * rows.length) return undefined;
  return placed.map((cells, index) => cells ?? [on_one_line((rows[index] ?? []).map(({ text }) => text)), ...blanks]);
}
