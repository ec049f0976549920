import { compare_points_by_x } from './chart-data.ts';
import type { ChartPoint, LineSeries } from './types.ts';

type X = ChartPoint['x'];

const X_TICKS_TARGET = 10;

/**
 * The distinct x values of all series. When every series ascends they are merged in order, or a date that only the
 * second series has would come after the last date of the first. Otherwise they stay in order of first appearance.
 */
export function x_positions(series: readonly LineSeries[]): X[] {
  const lines = series.map(({ points }) => points.flatMap(({ x }) => (x === null ? [] : { x })));
  const distinct = [...new Map(lines.flat().map((point) => [String(point.x), point])).values()];
  const ascending = lines.every((line) =>
    line.every((point, index) => compare_points_by_x(line[index - 1] ?? point, point) <= 0),
  );
  return (ascending ? distinct.sort(compare_points_by_x) : distinct).map(({ x }) => x);
}

/** About ten evenly spaced indices, always ending on the last. `min_stride` keeps their labels from touching. */
export function x_tick_indices(count: number, min_stride = 0): number[] {
  const stride = Math.max(1, Math.ceil(count / X_TICKS_TARGET), Math.ceil(min_stride));
  const indices = Array.from({ length: Math.ceil(count / stride) }, (_, index) => index * stride);
  const last = count - 1;
  const distance = last - (indices.at(-1) ?? last);
  if (distance === 0) return indices;
  if (distance < Math.max(stride / 2, min_stride)) indices.pop();
  return [...indices, last];
}
