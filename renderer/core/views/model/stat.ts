import type { TextKey } from '#renderer/i18n/translate.ts';
import { field_value, find_field } from './field-descriptor.ts';
import type { FieldDescriptor, Row, StatAggregate, ViewConfig } from './types.ts';
import { parse_finite_number } from './unknown-values.ts';

export type StatResult = {
  /** Null when no row holds a readable number. */
  value: number | null;
  aggregate: StatAggregate;
  measure: FieldDescriptor | null;
  rowCount: number;
};

export const STAT_AGGREGATES: readonly StatAggregate[] = ['count', 'sum', 'avg'];

export const STAT_AGGREGATE_LABELS = {
  count: 'core.stat_projection.count',
  sum: 'core.stat_projection.sum',
  avg: 'core.stat_projection.average',
} as const satisfies Record<StatAggregate, TextKey>;

/** Counts the rows unless the view asks for the sum or average of a number field. */
export function stat_projection(
  rows: readonly Row[],
  descriptors: readonly FieldDescriptor[],
  { statMeasureKey, statAggregate: aggregate }: Pick<ViewConfig, 'statMeasureKey' | 'statAggregate'>,
): StatResult {
  const rowCount = rows.length;
  const measure = find_field(descriptors, statMeasureKey);
  if (measure?.type !== 'number' || aggregate === 'count') {
    return { value: rowCount, aggregate: 'count', measure: null, rowCount };
  }
  const numbers = rows.map((row) => parse_finite_number(field_value(measure, row))).filter((number) => number !== null);
  if (numbers.length === 0) return { value: null, aggregate, measure, rowCount };
  const sum = numbers.reduce((total, number) => total + number, 0);
  return { value: aggregate === 'sum' ? sum : sum / numbers.length, aggregate, measure, rowCount };
}
