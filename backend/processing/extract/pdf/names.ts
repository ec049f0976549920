import {
  are_aligned,
  around,
  BLANK_MAX,
  is_value,
  LEADING_MAX,
  middle,
  overlaps,
  PLACES,
  type PlacedCell,
  pieces_of,
  ROW_GAP_MAX,
  type Row,
  rows_of,
  type Span,
} from './cells.ts';

/**
 * All names of a table keep to the same edge of their cells, or to the middle: that tells where the cells are, also those of columns
 * without a value. Names over several columns do the same. Where two explanations differ, there are no names.
 */

const HEADING_LINES = 4;
/** What is free beside a text in its cell, in points. */
const PADDINGS = [2, 4, 6];
const ADDRESS = /\b\d{5} \p{Lu}/u;
/** So many ways to read the names are tried. */
const WAYS_MAX = 500;

/** `is_apart` if no line fills it and the column before it: "7" and "4,5" may stand at two edges of one cell. */
type Column = Span & { is_apart: boolean };
/** `up` is how high its lines stand. */
type Name = Span & { cells: PlacedCell[]; up: Span };
/** A column with its own name and those over several. */
type Named = { column: Span; names: Name[] };

/**
 * The lines above a table that name its columns, and all its columns: some may hold nothing but their name. Each name is put in the
 * place of what it names.
 */
export function find_names(above: Row[], rows: Row[], all: Span[]): { lines: Row[]; columns: Span[] } | undefined {
  const columns = without_totals(rows, all);
  const lines: Row[] = [];
  let best: ReturnType<typeof find_names>;
  let below = rows[0]?.y ?? Infinity;
  for (const line of above.slice(-HEADING_LINES).reverse()) {
    const is_far = Math.abs(line.y - below) > ROW_GAP_MAX * line.size;
    if (is_far || line.cells.some((cell) => is_value(cell) || ADDRESS.test(cell.text))) break;
    lines.unshift(...rows_of(pieces_of(line), (left, right) => right - left > BLANK_MAX * line.size));
    const named = read_names(lines, columns);
    const under = (cell: PlacedCell) =>
      (named ?? []).flatMap(({ column, names }) => (names.some(({ cells }) => cells.includes(cell)) ? column : []));
    // A text by itself over more than two columns is a title.
    const [title, another] = lines[0]?.cells ?? [];
    if (title && !another && under(title).length > 2) break;
    if (named)
      best = {
        lines: lines.map((one) => ({ ...one, cells: one.cells.map((cell) => ({ ...cell, ...around(under(cell)) })) })),
        columns: named.map(({ column }) => column),
      };
    below = line.y;
  }
  return best;
}

/** Totals have their name anywhere before their amount: where only the first texts of lines stand, there is no column. */
const without_totals = (rows: Row[], columns: Span[]): Column[] =>
  columns.flatMap((column, place) => {
    const before = columns[place - 1];
    const is_inside = (cell: Span) => overlaps(cell, column);
    const values = rows.flatMap(({ cells }) => cells.filter((cell) => is_inside(cell) && is_value(cell)));
    const is_own = place === 0 || rows.some(({ cells }) => cells.findIndex(is_inside) > 0);
    const is_apart =
      before !== undefined &&
      !rows.some(({ cells }) => cells.some(is_inside) && cells.some((cell) => overlaps(cell, before)));
    return is_own ? { ...around(values.length > 0 ? values : [column]), is_apart } : [];
  });

/** The simplest way to read these lines: with as few names over others as explain where all stand. */
function read_names(lines: Row[], columns: Column[]): Named[] | undefined {
  const all = lines
    .toReversed()
    .flatMap(({ cells, y }) =>
      cells.map((cell): Name => ({ ...around([cell]), cells: [cell], up: { left: y, right: y } })),
    );
  const higher = all.slice(lines.at(-1)?.cells.length);
  for (let ways: Name[][] = [[]]; ways.length > 0 && ways.length < WAYS_MAX; ) {
    const found = ways.flatMap((uppers) => {
      const named = explain(uppers, all, columns, lines[0]?.size ?? 0);
      return named ? [named] : [];
    });
    if (found.length > 0) return found.length === 1 ? found[0] : undefined;
    ways = ways.flatMap((uppers) =>
      higher.slice(higher.indexOf(uppers.at(-1) as Name) + 1).map((name) => [...uppers, name]),
    );
  }
  return undefined;
}

/** Whether all names can stand where they are, if these `uppers` are over several columns each. */
function explain(uppers: Name[], all: Name[], columns: Column[], size: number) {
  const lower = all.filter((name) => !uppers.includes(name));
  const names = stack(lower, size);
  const owners = names && owners_of(names, columns);
  if (!owners) return undefined;
  const own = [
    ...names.flatMap((name, index) => (owners.includes(index) ? [] : { column: around([name]), names: [name] })),
    ...columns.map((column, place) => ({ column, names: names.filter((_, index) => index === owners[place]) })),
  ].sort((one, other) => one.column.left - other.column.left);
  const places = own.map(({ column, names }) => around([column, ...names]));
  const runs = runs_under(uppers, all, places, size);
  if (!runs) return undefined;
  const named = own.map(({ column, names }, place): Named => {
    const over = uppers.filter((_, index) => runs[index] && runs[index].from <= place && place < runs[index].to);
    return { column, names: [...names, ...over] };
  });
  // Names stand at the top, the bottom or the middle of their cells.
  const heights = named.flatMap(({ names }) => (names.length > 0 ? around(names.map(({ up }) => up)) : []));
  const is_level = PLACES.some((place_of) => {
    const places = heights.map(place_of);
    return Math.max(...places) - Math.min(...places) < 0.3 * size;
  });
  return is_level ? named : undefined;
}

/** Names of several lines, from the lowest. Other names don't overlap. */
function stack(lines: Name[], size: number): Name[] | undefined {
  const names: Name[] = [];
  for (const line of lines) {
    const under = names.find((name) => overlaps(name, line));
    const is_next = under && line.up.right - under.up.right < LEADING_MAX * size;
    if (!under) names.push({ ...line });
    else if (is_next && are_aligned(under, line))
      Object.assign(under, around([under, line]), {
        cells: [...under.cells, ...line.cells],
        up: around([under.up, line.up]),
      });
    else return undefined;
  }
  return names.sort((one, other) => one.left - other.left);
}

/** The columns under each name that is over several: those that it covers in every way to explain where all these names stand. */
function runs_under(uppers: Name[], all: Name[], columns: Span[], size: number) {
  const ends = around(columns);
  // Between two columns there is a border, somewhere.
  const border = (place: number): Span => ({
    left: (columns[place - 1]?.right ?? ends.left - size) - 1,
    right: (columns[place]?.left ?? ends.right + size) + 1,
  });
  const runs = columns
    .flatMap((_, from) => columns.map((_, last) => ({ from, to: last + 1 })))
    .filter(({ from, to }) => from > 0 && to - from > 1);
  const found = PLACES.map((place_of) =>
    uppers.map((upper) =>
      runs.filter(({ from, to }) => {
        const [start, end, inside] = [border(from), border(to), around(columns.slice(from, to))];
        return (
          place_of(upper) > place_of({ left: start.left, right: end.left }) &&
          place_of(upper) < place_of({ left: start.right, right: end.right }) &&
          upper.left > start.left &&
          upper.right < end.right &&
          !all.some((other) => other !== upper && other.up.left === upper.up.left && overlaps(other, inside))
        );
      }),
    ),
  ).filter((ways) => ways.every(({ length }) => length > 0));
  if (found.length === 0) return undefined;
  return uppers.map((_, index) => {
    const ways = found.flatMap((some) => some[index] ?? []);
    return { from: Math.max(...ways.map(({ from }) => from)), to: Math.min(...ways.map(({ to }) => to)) };
  });
}

/** Which name is that of each column: -1 for none. The first name may be that of the second column, or lie too far to the right. */
function owners_of(names: Span[], columns: Column[]): number[] | undefined {
  const [name, next] = names;
  const [first, ...others] = columns;
  if (!name || !next || !first) return undefined;
  const is_over_first = middle(name) < middle({ left: first.left, right: next.left });
  const with_first = (owners: number[]) => [is_over_first && !owners.includes(0) ? 0 : -1, ...owners];
  const fits = (owners: number[]) => {
    const is_full = names.every((_, index) => owners.includes(index));
    return columns.every((column, place) => {
      const [owner = -2, before = -2] = [owners[place], owners[place - 1]];
      const is_in_turn = owner > before || owner === -1 || (is_full && column.is_apart && owner === before);
      return is_in_turn && names.every((one, index) => index === owner || !overlaps(one, column));
    });
  };
  // Names and figures often keep to the same edge.
  const same = with_first(others.map((column) => names.findIndex((one) => are_aligned(one, column))));
  if (fits(same) && same.lastIndexOf(-1) < 1) return same;
  const ways = [
    names.map(({ left }) => left),
    [-Infinity, ...names.map(({ right }) => right)],
    ...PADDINGS.map((padding) => {
      const borders = [around([name, first]).left - padding];
      for (const one of names) borders.push(2 * middle(one) - (borders.at(-1) ?? 0));
      return borders;
    }),
  ].map((borders) =>
    with_first(
      others.map(({ left, right }) => {
        const owner = borders.findLastIndex((border) => border < left + 1);
        return owner < names.length && right < (borders[owner + 1] ?? Infinity) + 1 ? owner : -2;
      }),
    ),
  );
  const found = new Map(ways.filter(fits).map((owners) => [owners.join(), owners]));
  const in_turn = columns.map((_, place) => place + Math.min(0, names.length - columns.length));
  if (found.size === 0 && fits(in_turn)) return in_turn;
  // Centred names that leave no column without a name, and no name without a column, need no other explanation.
  const whole = ways.slice(2).find((owners) => fits(owners) && !owners.includes(-1) && owners.length === names.length);
  return found.size === 1 ? [...found.values()][0] : whole;
}

/** Whether half of the name lies over the column, or half of the column under the name. */
export const is_over = (name: Span, column: Span) =>
  Math.min(name.right, column.right) - Math.max(name.left, column.left) >
  Math.min(name.right - name.left, column.right - column.left) / 2;
