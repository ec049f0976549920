import { group_by } from '#contract/kit/lists.ts';
import {
  are_aligned,
  around,
  BLANK_MAX,
  LEADING_MAX,
  lines_by_height,
  middle,
  overlaps,
  PLACES,
  type PlacedCell,
  type PlacedLine,
  pieces_of,
  ROW_GAP_MAX,
  type Span,
  touched,
  width_of,
} from './cells.ts';
import { is_value } from './figures.ts';
import type { Row } from './rows.ts';
import { are_level, choose_runs, type Run } from './upper-names.ts';

/**
 * All names of a table keep to the same edge of their cells, or to the middle: that tells where the cells are, also those of columns
 * without a value. Names over several columns do the same. Where two explanations differ, there are no names.
 */

const HEADING_LINES = 4;
const ADDRESS = /\b\d{5} \p{Lu}/u;
/** So many ways to read the names are tried. */
const WAYS_MAX = 20;
/** Wider tables are drawings, and would take long. */
const COLUMNS_MAX = 80;

type Named = { lines: Row; columns: Span[] };
/** `is_apart` if no line fills it and the column before it: "7" and "4,5" may stand at two edges of one cell. */
type Column = Span & { is_apart: boolean };
type Text = PlacedLine & PlacedCell;
type Place = (span: Span) => number;
/** A name over one column has its lines, from the lowest. `uppers` are over several. */
type Reading = { names: Text[][]; uppers: Text[] };

/**
 * The lines above a table that name its columns, and all its columns: some may hold nothing but their name. Each name is put in the
 * place of what it names.
 */
export function find_names(above: PlacedLine[], table: PlacedLine[], all: Span[]): Named | undefined {
  const columns = without_totals(table, all);
  const lines: Text[][] = [];
  let below = table[0]?.y ?? Infinity;
  for (const line of above.slice(-HEADING_LINES).reverse()) {
    const is_far = Math.abs(line.y - below) > ROW_GAP_MAX * line.size;
    const is_title = line.size > (lines[0]?.[0]?.size ?? line.size) + 1;
    if (is_far || is_title || line.cells.some((cell) => is_value(cell) || ADDRESS.test(cell.text))) break;
    const [close] = lines_by_height(pieces_of(line), (left, right) => right - left > BLANK_MAX * line.size);
    lines.push((close ?? line).cells.map((cell) => ({ ...line, ...cell })));
    below = line.y;
  }
  for (; lines.length > 0 && columns.length < COLUMNS_MAX; lines.pop()) {
    const found = read_names(lines.flat(), columns);
    if (found) return found;
  }
  return undefined;
}

/** Totals have their name anywhere before their amount: where only the first texts of lines stand, there is no column. */
const without_totals = (lines: PlacedLine[], columns: Span[]): Column[] =>
  columns.flatMap((column, place) => {
    const inside = (span: Span) => lines.map(({ cells }) => cells.findIndex((cell) => overlaps(cell, span)));
    const [own, before] = [inside(column), inside(columns[place - 1] ?? column)];
    const values = lines.flatMap(({ cells }) => cells.filter((cell) => overlaps(cell, column) && is_value(cell)));
    const is_apart = own.every((at, line) => at === -1 || before[line] === -1);
    return place === 0 || Math.max(...own) > 0 ? { ...around(values.length > 0 ? values : [column]), is_apart } : [];
  });

/** The simplest way to read these texts, from the lowest: with as few names over others as explain where all stand. */
function read_names(texts: Text[], columns: Column[]): Named | undefined {
  let readings: Reading[] = [{ names: [], uppers: [] }];
  for (const text of texts)
    readings = readings
      .flatMap(({ names, uppers }) => {
        const under = names.find((name) => overlaps(around(name), text)) ?? [];
        const is_next = under.some(({ y }) => text.y - y < LEADING_MAX * text.size);
        const fits = under.length === 0 || (is_next && are_aligned(around(under), text));
        const joined = { names: [...names.filter((name) => name !== under), [...under, text]], uppers };
        const over = { names, uppers: [...uppers, text] };
        return [...(fits ? [joined] : []), ...(text.y === texts[0]?.y ? [] : [over])];
      })
      .slice(0, WAYS_MAX);
  readings.sort((one, other) => one.uppers.length - other.uppers.length);
  return readings.reduce<Named | undefined>((found, reading) => found ?? explain(reading, texts, columns), undefined);
}

/** Where all texts belong, if they can stand where they are. */
function explain({ names, uppers }: Reading, texts: Text[], columns: Column[]): Named | undefined {
  names.sort((one, other) => around(one).left - around(other).left);
  const spans = spans_under(names, columns);
  if (!spans) return undefined;
  const all = [...columns, ...spans.filter((span) => touched(span, columns).length === 0)]
    .sort((one, other) => one.left - other.left)
    .map((column) => ({
      column,
      over: names.flatMap((name, at) => (spans[at] && overlaps(spans[at], column) ? name : [])),
    }));
  const cells = all.map(({ column, over }) => around([column, ...over]));
  for (const line of group_by(uppers, ({ y }) => y).values()) {
    const own = all.map(({ over }) => over);
    const ways_over = (least: number) =>
      PLACES.map((place_of) => line.map((upper) => runs_under(upper, texts, cells, place_of, least)));
    // A name may be over a single column if then no column lacks one.
    const runs = choose_runs(ways_over(2), own) ?? choose_runs(ways_over(1), own, true);
    for (const [index, upper] of line.entries()) {
      const { from, to } = runs?.[index] ?? { from: 0, to: 0 };
      // Over more than two columns, a text by itself or over all of them is a title. At the right edge it is a date, or "in euros".
      const is_single = is_alone(upper, texts);
      const is_title = to - from > 2 && (is_single || to - from > all.length - 2);
      const is_at_edge = upper.right > around(cells).right - 1 && upper.left > around(cells.slice(from, to)).left;
      if (from >= to || is_title || (is_single && is_at_edge)) return undefined;
      for (const { over } of all.slice(from, to)) over.push(upper);
    }
  }
  const lines = texts.map((text): PlacedLine => {
    const under = all.flatMap(({ column, over }) => (over.includes(text) ? column : []));
    return { ...text, cells: [{ ...text, ...around(under) }] };
  });
  lines.sort((one, other) => other.y - one.y);
  // All stand in one row, or names over others in a row of their own.
  const are_in_rows = are_level(names) || are_level(all.map(({ over }) => over));
  return are_in_rows ? { lines, columns: all.map(({ column }) => column) } : undefined;
}

const is_alone = (text: Text, texts: Text[]) => texts.every((other) => other === text || other.y !== text.y);

/** The cells that a name over others can stand over, if it keeps to this edge of them or to the middle. */
function runs_under(upper: Text, texts: Text[], cells: Span[], place_of: Place, least: number): Run[] {
  const beside = texts.filter((text) => text !== upper && text.y === upper.y);
  const end = { left: around(cells).right + 3 * upper.size, right: Infinity };
  const length = beside.length > 0 ? least : 2;
  return cells.flatMap((before, index) =>
    cells.slice(index + length).flatMap((_, more) => {
      const run = { from: index + 1, to: index + 1 + length + more };
      const named = around(cells.slice(run.from, run.to));
      return cell_around(upper, named, place_of, [...beside, end, before, cells[run.to]]) ? [run] : [];
    }),
  );
}

/** The spans under names that follow each other, and how many columns are in them. */
type Way = { cost: number; count: number; spans: Span[] };

/** What is under each name, or the name itself. As few names and columns as can be are without each other. */
function spans_under(lines: Text[][], columns: Column[]): Span[] | undefined {
  const names = lines.map(around);
  const [first, second] = names;
  if (!first || !second) return undefined;
  const ways = PLACES.flatMap((place_of) => {
    let ways: Way[] = [{ cost: 0, count: 0, spans: [] }];
    // Only the first column may have no name, unless all names could be those of the columns before them.
    const is_sure = names.some((name) => touched(name, columns).length > 0) || first.left < (columns[1]?.right ?? 0);
    if (first.left > (columns[0]?.right ?? 0) - 1 && is_sure) ways.push({ cost: 1, count: 1, spans: [] });
    for (const [index, name] of names.entries()) {
      const longer = ways.flatMap(({ cost, count, spans }) => {
        const own = count > 0 ? [{ cost: cost + 1, count, spans: [...spans, name] }] : [];
        const two = columns.slice(count, count + 2);
        const named = [two.slice(0, 1), two[1]?.is_apart ? two : []].flatMap((run) => {
          const others = [names[index - 1], names[index + 1], columns[count + run.length]];
          const cell = run.length > 0 && cell_around(name, around(run), place_of, others);
          if (!cell || (count === 0 && place_of !== middle && name.left > around(run).left + 1)) return [];
          // Of centred names, those closest to what they name are right.
          const distance = place_of === middle ? width_of(cell) / 1e4 : 0;
          return { cost: cost + distance, count: count + run.length, spans: [...spans, around(run)] };
        });
        return [...own, ...named];
      });
      // Two are enough to know that there are several.
      ways = [...group_by(longer, ({ count }) => count).values()].flatMap((some) => simplest(some).slice(0, 2));
    }
    return ways.filter(({ count }) => count === columns.length);
  });
  const found = new Map(simplest(ways).map(({ spans }) => [JSON.stringify(spans), spans]));
  return found.size === 1 ? [...found.values()][0] : undefined;
}

function simplest(ways: Way[]): Way[] {
  const least = Math.min(...ways.map(({ cost }) => cost));
  return ways.filter(({ cost }) => cost === least);
}

/** The cell around a name and what it names, if the name can stand there at this place of it, without `others` in it. */
function cell_around(name: Span, named: Span, place_of: Place, others: (Span | undefined)[]) {
  const both = around([name, named]);
  const half = Math.max(middle(name) - both.left, both.right - middle(name));
  const is_there = are_aligned(name, named) || Math.abs(place_of(both) - place_of(name)) < 1.5;
  const cell = is_there ? both : { left: middle(name) - half, right: middle(name) + half };
  return (is_there || place_of === middle) && !others.some((other) => other && overlaps(other, cell))
    ? cell
    : undefined;
}
