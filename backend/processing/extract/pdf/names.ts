import { TOWN } from '../typed-structure.ts';
import {
  around,
  is_value,
  LEADING_MAX,
  middle,
  overlaps,
  type PlacedCell,
  pieces_of,
  type Row,
  rows_of,
  type Span,
} from './cells.ts';

/**
 * All names of a table keep to the same edge of their cells, or to the middle: that tells where the cells are, also those of columns
 * without a value. Names over several columns do the same. Where two explanations differ, there are no names.
 */

/** Names further above than this belong to something else. Distances are multiples of the type size. */
const NAME_GAP_MAX = 3.5;
const HEADING_LINES = 4;
/** The words of a name are closer to each other than this. */
const WORD_GAP_MAX = 0.4;
/** What is free beside a text in its cell, in points. */
const PADDINGS = [2, 4, 6];
/** So many ways to read the names are tried. */
const WAYS_MAX = 500;

const PLACES = [({ left }: Span) => left, ({ right }: Span) => right, middle];

/** `is_apart` if no line fills it and the column before it. */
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
    const is_far = Math.abs(line.y - below) > NAME_GAP_MAX * line.size;
    if (is_far || line.cells.some((cell) => is_value(cell) || TOWN.test(cell.text))) break;
    lines.unshift(...rows_of(pieces_of(line), (left, right) => right - left > WORD_GAP_MAX * line.size));
    const named = read_names(lines, columns);
    const place_of = (cell: PlacedCell) =>
      around(
        (named ?? []).flatMap(({ column, names }) => (names.some(({ cells }) => cells.includes(cell)) ? column : [])),
      );
    if (named)
      best = {
        lines: lines.map((one) => ({ ...one, cells: one.cells.map((cell) => ({ ...cell, ...place_of(cell) })) })),
        columns: named.map(({ column }) => column),
      };
    below = line.y;
  }
  return best;
}

/** The first rows of a drawn table are one if a name in them is over several columns. */
export function join_names(rows: Row[][], columns: Span[]): Row[][] {
  const start = rows.findIndex((row) => row.some(({ cells }) => cells.some(is_value)));
  const lines = rows.slice(0, Math.max(0, start)).flat();
  const named = find_names(lines, rows.slice(start).flat(), columns)?.lines ?? [];
  const is_joined = named.some(({ cells }) =>
    cells.some((cell) => columns.filter((column) => is_over(cell, column)).length > 1),
  );
  return is_joined && named.length === lines.length ? [named, ...rows.slice(start)] : rows;
}

/** Totals have their name anywhere before their amount: where only the first texts of lines stand, there is no column. */
const without_totals = (rows: Row[], columns: Span[]): Column[] =>
  columns.flatMap((column, place) => {
    const before = columns[place - 1];
    if (!before) return { ...column, is_apart: false };
    const is_inside = (cell: Span) => overlaps(cell, column);
    const values = rows.flatMap(({ cells }) => cells.filter((cell) => is_inside(cell) && is_value(cell)));
    const is_own = rows.some(({ cells }) => cells.findIndex(is_inside) > 0);
    const is_apart = !rows.some(({ cells }) => cells.some(is_inside) && cells.some((cell) => overlaps(cell, before)));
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
    const found = ways.flatMap((uppers) => explain(uppers, all, columns, lines[0]?.size ?? 0) ?? []);
    if (found.length > 0) return found.length === 1 && found[0]?.is_sure ? found[0].named : undefined;
    ways = ways.flatMap((uppers) =>
      higher.slice(higher.indexOf(uppers.at(-1) as Name) + 1).map((name) => [...uppers, name]),
    );
  }
  return undefined;
}

/** Whether all names can stand where they are, if these `uppers` are over several columns each. */
function explain(uppers: Name[], all: Name[], columns: Column[], size: number) {
  const names = stack(
    all.filter((name) => !uppers.includes(name)),
    size,
  );
  const owners = names && owners_of(names, columns);
  if (!owners) return undefined;
  const own = [
    ...names.flatMap((name, index) => (owners.includes(index) ? [] : { column: around([name]), names: [name] })),
    ...columns.map((column, place) => ({ column, names: names.filter((_, index) => index === owners[place]) })),
  ].sort((one, other) => one.column.left - other.column.left);
  const runs = runs_under(
    uppers,
    all,
    own.map(({ column, names }) => around([column, ...names])),
    size,
  );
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
  return is_level ? { named, is_sure: runs.every(({ from, to }) => to - from > 1) } : undefined;
}

/** Names of several lines, from the lowest. Other names don't overlap. */
function stack(lines: Name[], size: number): Name[] | undefined {
  const names: Name[] = [];
  for (const line of lines) {
    const [under, another] = names.filter((name) => overlaps(name, line));
    const is_next = under && !another && line.up.right - under.up.right < LEADING_MAX * size;
    if (!under) names.push({ ...line });
    else if (is_next && PLACES.some((place_of) => Math.abs(place_of(under) - place_of(line)) < 1.5))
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

/** Which name is that of each column: -1 for none, as the first columns may have. */
function owners_of(names: Span[], columns: Column[]): number[] | undefined {
  const [name, next] = names;
  const [first] = columns;
  if (!name || !next || !first) return undefined;
  const fits = (owners: number[]) =>
    columns.every(({ left, right, is_apart }, place) => {
      const [owner = -2, before = -2] = [owners[place], owners[place - 1]];
      // Nothing lies over two cells, but they may touch.
      return (
        (owner > before || owner === -1 || (is_apart && owner === before)) &&
        names.every((one, index) => index === owner || one.left > right - 1 || one.right < left + 1)
      );
    });
  const start = overlaps(name, first) ? 0 : -1;
  // Names and figures often keep to the same edge.
  const same = columns.map((column, place) =>
    place === 0
      ? start
      : names.findIndex((one) => PLACES.some((place_of) => Math.abs(place_of(one) - place_of(column)) < 1)),
  );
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
    columns.map(({ left, right }, place) => {
      if (place === 0 && (start === 0 || right < name.left)) return start;
      const owner = borders.findLastIndex((border) => border < left + 1);
      return owner < names.length && right < (borders[owner + 1] ?? Infinity) + 1 ? owner : -2;
    }),
  );
  const found = new Map(ways.filter(fits).map((owners) => [owners.join(), owners]));
  const in_turn = columns.map((_, place) => place + start);
  if (found.size === 0 && names.length === columns.length + start && fits(in_turn)) return in_turn;
  return found.size === 1 ? [...found.values()][0] : undefined;
}

/** Whether half of the name lies over the column, or half of the column under the name. */
export const is_over = (name: Span, column: Span) =>
  Math.min(name.right, column.right) - Math.max(name.left, column.left) >
  Math.min(name.right - name.left, column.right - column.left) / 2;
