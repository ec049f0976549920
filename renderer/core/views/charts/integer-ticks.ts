import { is_finite_number } from '../model/unknown-values.ts';

const TARGET_STEP_COUNT = 5;

/** The smallest range that holds zero and the finite numbers among the values. */
export function range_with_zero(values: readonly unknown[]): { low: number; high: number } {
  const numbers = values.filter(is_finite_number);
  return { low: numbers.reduce((a, b) => Math.min(a, b), 0), high: numbers.reduce((a, b) => Math.max(a, b), 0) };
}

/** Whole-number ticks for an axis of counts. Undefined without values, or when one is fractional. */
export function integer_ticks(values: readonly unknown[]): number[] | undefined {
  const numbers = values.filter(is_finite_number);
  if (numbers.length === 0 || !numbers.every(Number.isInteger)) return undefined;
  const { low, high } = range_with_zero(numbers);
  if (low === high) return [low];

  const raw_step = (high - low) / TARGET_STEP_COUNT;
  const magnitude = 10 ** Math.floor(Math.log10(Math.max(raw_step, 1)));
  const step = magnitude * ([1, 2, 5].find((factor) => factor * magnitude >= raw_step) ?? 10);
  if (!Number.isFinite(step)) return undefined;
  const start = Math.ceil(low / step);
  return Array.from({ length: Math.floor(high / step) - start + 1 }, (_, index) => (start + index) * step);
}
