import { around, PLACES, type PlacedCell, type PlacedLine } from './cells.ts';

/** Names over others tell columns of the same name apart: no column keeps the name of another one if that can be. */

/** Columns side by side: those in the places from `from` to before `to`. */
export type Run = { from: number; to: number };
/** The lines of a column's name. */
type Name = (PlacedLine & PlacedCell)[];

/** Whether names stand at the top, the bottom or the middle of their cells. */
export function are_level(names: Name[]): boolean {
  const heights = names.flatMap((name) =>
    name.length > 0 ? around(name.map(({ y }) => ({ left: y, right: y }))) : [],
  );
  const near = 0.3 * (names.flat()[0]?.size ?? 0);
  return PLACES.some((place_of) =>
    heights.every((one) => Math.abs(place_of(one) - place_of(heights[0] ?? one)) < near),
  );
}

/**
 * The columns under each name of a line. Each of the `ways` to explain where they stand has, for each of them, the runs that it may
 * be over: this takes what all ways have in common that serve most of the columns which need a name over their own, or all if
 * `needs_all`. Undefined if there is no way.
 */
export function choose_runs(ways: Run[][][], names: Name[], needs_all = false): Run[] | undefined {
  const texts = names.map((name) => name.map(({ text }) => text).join(' '));
  const is_repeated = (text: string) => text !== '' && texts.indexOf(text) !== texts.lastIndexOf(text);
  // Where names can't all be in one row, the lowest stand under others. A name with a line there and one above may be two.
  const tops = names.map((name) => Math.max(...name.map(({ y }) => y)));
  const lowest = Math.min(...tops.filter(Number.isFinite));
  const is_lowest = (y = Infinity) => y < lowest + 1;
  const are_sure =
    !are_level(names) && names.every((name, place) => is_lowest(tops[place]) || !name.some(({ y }) => is_lowest(y)));
  const is_needed = texts.map((text, place) => is_repeated(text) || (are_sure && is_lowest(tops[place])));
  const count_in = ({ from, to }: Run) => {
    const own = texts.slice(from, to).filter(Boolean);
    return new Set(own).size < own.length ? -Infinity : is_needed.slice(from, to).filter(Boolean).length;
  };
  const found = ways.map((runs) => best_runs(runs, names.length, count_in));
  const most = Math.max(...found.map(({ count }) => count));
  const least = needs_all ? Math.max(1, is_needed.filter(Boolean).length) : 0;
  if (most < least) return undefined;
  const best = found.filter(({ count }) => count === most);
  return ways[0]?.map((_, index) => {
    const runs = best.flatMap(({ runs }) => runs[index] ?? []);
    return { from: Math.max(...runs.map(({ from }) => from)), to: Math.min(...runs.map(({ to }) => to)) };
  });
}

/** Of the runs that each name may be over, those with which all together count most. No column is under two of them. */
function best_runs(choice: Run[][], end: number, count_in: (run: Run) => number): { count: number; runs: Run[][] } {
  const mirror = ({ from, to }: Run) => ({ from: end - to, to: end - from });
  const before = counts_before(choice, end, count_in);
  const after = counts_before(choice.map((runs) => runs.map(mirror)).reverse(), end, (run) => count_in(mirror(run)));
  const count = before.at(-1)?.[end] ?? 0;
  const runs = choice.map((some, index) => {
    const [left, right] = [before[index] ?? [], after[choice.length - 1 - index] ?? []];
    return some.filter((run) => (left[run.from] ?? 0) + count_in(run) + (right[end - run.to] ?? 0) === count);
  });
  return { count, runs };
}

/** For each name, the most that those before it can count, by the place where their last run ends. */
function counts_before(choice: Run[][], end: number, count_in: (run: Run) => number): number[][] {
  const counts = [Array.from({ length: end + 1 }, () => 0)];
  for (const runs of choice) {
    const last = counts.at(-1) ?? [];
    const most = last.map(() => -Infinity);
    for (const run of runs) most[run.to] = Math.max(most[run.to] ?? 0, (last[run.from] ?? 0) + count_in(run));
    counts.push(most.map((_, to) => Math.max(...most.slice(0, to + 1))));
  }
  return counts;
}
