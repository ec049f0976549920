import { is_finite_number } from '../model/unknown-values.ts';

/** The ends in ascending order, and how much of the `span` between them the value fills. */
export function gauge_range(value: number | null | undefined, min: number, max: number) {
  const usable = Number.isFinite(min) && Number.isFinite(max);
  const low = usable ? Math.min(min, max) : 0;
  const high = usable ? Math.max(min, max) : 1;
  const amount = is_finite_number(value) ? Math.min(high, Math.max(low, value)) - low : 0;
  return { low, high, span: high - low || 1, amount };
}
