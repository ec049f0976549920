import { group_by } from '#contract/kit/lists.ts';
import type { Cell } from '../lines.ts';
import { around, overlaps, type PlacedLine, type Span } from './cells.ts';
import { FIGURE_SIGN, is_value } from './figures.ts';

/** The columns of a table that the page doesn't draw. `above` may hold their names. */
export function columns_of(lines: PlacedLine[], above: PlacedLine[]): Span[] {
  // The fullest lines come first: a cell across several columns doesn't join them.
  const cells = lines.toSorted((one, other) => other.cells.length - one.cells.length).flatMap((line) => line.cells);
  const signs = new Set<Cell>(lines.flatMap(signs_in));
  const amounts = join_cells(cells.filter((cell) => !signs.has(cell)));
  const columns = signs.size > 0 && are_minus(lines, amounts, above) ? amounts : join_cells(cells);
  columns.sort((one, other) => one.left - other.left);
  return join_crossed(columns, lines);
}

function join_cells(cells: Cell[]): Span[] {
  const columns: Span[] = [];
  for (const cell of cells) {
    const [column, another] = columns.filter((candidate) => overlaps(candidate, cell));
    if (!column) columns.push({ left: cell.left, right: cell.right });
    else if (!another) Object.assign(column, around([column, cell]));
  }
  return columns;
}

/** The signs of a line that may be those of the figures after them. */
const signs_in = ({ cells }: PlacedLine) =>
  cells.filter(({ text }, index) => FIGURE_SIGN.test(text) && cells.slice(index + 1).some(is_value));

/**
 * The minus of an account stands far before its figures, and makes no column. In a column that has a name, "-" says that there is
 * none. Without names it does if it stands in each row.
 */
function are_minus(lines: PlacedLine[], amounts: Span[], above: PlacedLine[]): boolean {
  const stacks = [...group_by(lines.flatMap(signs_in), ({ left }) => Math.round(left)).values()];
  const names = above.filter(({ cells }) => cells.length > 1);
  if (names.length === 0) return !stacks.some(({ length }) => length === lines.length);
  return names.some((line) => !has_own_name(line, lines, amounts, stacks));
}

/**
 * Where names and amounts are as many, signs have a name if it isn't that of the next figures, or if they stand in each row and
 * labels have no name.
 */
function has_own_name({ cells: names }: PlacedLine, lines: PlacedLine[], amounts: Span[], stacks: Cell[][]): boolean {
  const labels_end = Math.min(...amounts.map(({ right }) => right));
  const are_labels_named = (names[0]?.left ?? 0) < labels_end;
  if (names.length !== amounts.length) return names.length + 1 !== amounts.length || are_labels_named;
  const over = (span?: Span) => names.findIndex((name) => span && overlaps(name, span));
  return stacks.some(([sign, ...others]) => {
    if (!sign || amounts.some((column) => overlaps(column, sign))) return false;
    const [next] = amounts.filter(({ left }) => left > sign.left).sort((one, other) => one.left - other.left);
    const is_in_each_row = others.length + 1 === lines.length;
    return (!are_labels_named && is_in_each_row) || (over(sign) >= 0 && over(next) > over(sign));
  });
}

/**
 * A corridor of white parts two columns, if more lines have a cell on each side of it than one across it. The names of totals
 * stand anywhere before their amount.
 */
function join_crossed([first, ...others]: Span[], lines: PlacedLine[]): Span[] {
  const columns = first ? [first, ...others] : [];
  const full = lines.filter(({ cells: [name, amount] }) => !name || !amount || (first && overlaps(name, first)));
  for (let place = columns.length - 1; place > 0; place -= 1) {
    const two = columns.slice(place - 1, place + 1);
    const is_across = (cell: Span) => two.every((column) => overlaps(cell, column));
    const parted = lines.filter(({ cells }) =>
      two.every((column) => cells.some((cell) => overlaps(cell, column) && !is_across(cell))),
    );
    if (full.flatMap(({ cells }) => cells.filter(is_across)).length > parted.length)
      columns.splice(place - 1, 2, around(two));
  }
  return columns;
}
