// Turns rows into chart data. Values are read with `field_value`, so what a cell hides is never drawn.
import { field_value, find_field } from '../model/field-descriptor.ts';
import { compared_value, enum_label_reader } from '../model/field-text.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { is_list, parse_finite_number, value_text } from '../model/unknown-values.ts';
import { cap_bar_categories, cap_bar_segments, cap_line_series } from './chart-limits.ts';
import type { BarCategory, BarSegment, ChartPoint, LineSeries } from './types.ts';

/**
 * Field keys chosen for a chart: lines read the x and split keys, bars the category key, and both
 * the measures. A key whose field is absent or of an unsuitable type is treated as not chosen.
 */
export type ChartKeys = {
  chartXKey?: string | null;
  chartCategoryKey?: string | null;
  chartMeasureKeys?: readonly string[];
  chartSplitKey?: string | null;
};
export type ValueCount = { key: string; count: number };
export type ValueSum = { key: string; sum: number };
/**
 * Counts of rows, not of points. A row without an axis value is not counted again for its measure.
 */
export type LineExclusions = { withoutAxis: number; withoutMeasure: number };
/** `cut` counts the values that the limits of a chart left out. */
export type BarChartData = { segments: readonly BarSegment[]; categories: readonly BarCategory[]; cut: number };

type Descriptors = readonly FieldDescriptor[];

/**
 * Takes the place of a measure's key when bars count rows.
 */
export const COUNT_SEGMENT_ID = '__count';
export const COUNT_SEGMENT_LABEL = 'Comptage';
/** The id of the bar, board column or lane of rows without a value. */
export const EMPTY_VALUE_KEY = ' __empty__';
export const EMPTY_CATEGORY_LABEL = '(vide)';

/**
 * Gives undefined for a field of another type as well as for an unknown key, so callers have a
 * single case to handle.
 */
export function find_typed_field(
  descriptors: Descriptors,
  key: string | null | undefined,
  types: readonly FieldDescriptor['type'][],
): FieldDescriptor | undefined {
  const field = find_field(descriptors, key ?? null);
  return field && types.includes(field.type) ? field : undefined;
}

/**
 * Null means that the row has no place on the axis. Numbers stay numbers so that they sort by
 * size; anything else becomes text.
 */
export function axis_value(value: unknown): number | string | null {
  if (value === null || value === undefined) return null;
  return typeof value === 'number' ? value : value_text(value);
}

/**
 * Two numbers compare by size, any other pair as text: 9 comes before 10, but '10' before '9'. ISO
 * dates sort correctly this way. Equal x values give 0, which leaves their rows in the order they
 * came.
 */
export function compare_points_by_x({ x: a }: Pick<ChartPoint, 'x'>, { x: b }: Pick<ChartPoint, 'x'>): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b;
  return Number(String(a) > String(b)) - Number(String(a) < String(b));
}

/** Most frequent first. `values_of` gives a list, one value or null. */
export function count_values<Item>(rows: readonly Item[], values_of: (row: Item) => unknown): ValueCount[] {
  // A value repeated within one row's list counts each time, so callers that want rows counted
  // must remove duplicates first, as `row_categories` does.
  return sum_by_value(rows, values_of, () => 1).map(({ key, sum }) => ({ key, count: sum }));
}

/** Largest sum first. Rows without a finite measure are skipped. */
export function sum_by_value<Item>(
  rows: readonly Item[],
  values_of: (row: Item) => unknown,
  measure_of: (row: Item) => number | null,
): ValueSum[] {
  const sums = new Map<string, number>();
  for (const row of rows) {
    const measure = measure_of(row);
    // One NaN would spoil the sum of its key for good.
    if (measure === null || !Number.isFinite(measure)) continue;
    const values = values_of(row);
    // The whole measure goes to each value of the list: a fee of 0.1 tagged 'droit' and 'fiscal'
    // adds 0.1 to both. The sums together can therefore exceed the total over the rows.
    for (const value of is_list(values) ? values : [values]) {
      const key = value_text(value).trim();
      if (key !== '') sums.set(key, (sums.get(key) ?? 0) + measure);
    }
  }
  // Rounding comes before sorting, so 0.1 + 0.2 ties with 0.3 and the key decides, rather than an
  // invisible difference.
  return [...sums]
    .map(([key, sum]) => ({ key, sum: without_rounding_error(sum) }))
    .sort((a, b) => b.sum - a.sum || a.key.localeCompare(b.key));
}

export function sum_counts(counts: readonly Pick<ValueCount, 'count'>[]): number {
  return counts.reduce((total, { count }) => total + count, 0);
}

export function line_series(rows: readonly Row[], descriptors: Descriptors, keys: ChartKeys): readonly LineSeries[] {
  return line_chart_data(rows, descriptors, keys).series;
}

/** The series, and the number of values that the limits of a chart left out. */
export function line_chart_data(rows: readonly Row[], descriptors: Descriptors, keys: ChartKeys) {
  const all = all_line_series(rows, descriptors, keys);
  const series = cap_line_series(all);
  // Comparing the two counts covers both dropped series and dropped points.
  return { series, cut: count_line_values(all) - count_line_values(series) };
}

/**
 * Points with a null y are gaps and draw nothing, so they are not counted as values.
 */
export function count_line_values(series: readonly LineSeries[]): number {
  return series.reduce((total, { points }) => total + points.filter(({ y }) => y !== null).length, 0);
}

/**
 * A row counts as unmeasured only if every measure is empty. Rows that a split leaves out for lack
 * of a value are not reported here.
 */
export function line_exclusions(rows: readonly Row[], descriptors: Descriptors, keys: ChartKeys): LineExclusions {
  const axis = axis_field(descriptors, keys);
  const measures = measure_fields(descriptors, keys);
  if (!axis || measures.length === 0) return { withoutAxis: 0, withoutMeasure: 0 };
  const placed = rows.filter((row) => field_value(axis, row) !== null);
  const unmeasured = placed.filter((row) => measures.every((measure) => measure_value(measure, row) === null));
  return { withoutAxis: rows.length - placed.length, withoutMeasure: unmeasured.length };
}

export function bar_chart_data(rows: readonly Row[], descriptors: Descriptors, keys: ChartKeys): BarChartData {
  const field = find_typed_field(descriptors, keys.chartCategoryKey, ['enum', 'text_array']);
  if (!field) return { segments: [], categories: [], cut: 0 };

  const measures = measure_fields(descriptors, keys);
  // Without a usable measure each row weighs 1, so the same summing code yields counts.
  const readers = measures.length
    ? measures.map((measure) => ({
        id: measure.key,
        label: measure.label,
        read: (row: Row) => measure_value(measure, row),
      }))
    : [{ id: COUNT_SEGMENT_ID, label: COUNT_SEGMENT_LABEL, read: () => 1 }];

  // Categories are read once per row and reused for the bar order and for every measure.
  const items = rows.map((row) => ({ row, categories: row_categories(field, row) }));
  const label_of = enum_label_reader(field);
  // Bars are ordered by number of rows even when measures are drawn, so the order does not depend
  // on which measures are chosen.
  const bars = count_values(items, (item) => item.categories).map(({ key }) => ({ id: key, label: label_of(key) }));
  const without = items.filter((item) => item.categories.length === 0);
  // Added after the sort, which keeps this bar last however many rows it stands for.
  if (without.length > 0) bars.push({ id: EMPTY_VALUE_KEY, label: EMPTY_CATEGORY_LABEL });

  const totals = readers.map(({ id, read }) => {
    const measure_of = (item: { row: Row }) => read(item.row);
    const sums = sum_by_value(items, (item) => item.categories, measure_of);
    // These rows have no category, so a constant one gathers them in a single sum, absent if none
    // has a measure. The label serves for this because keys are trimmed, and `EMPTY_VALUE_KEY`
    // would lose its leading space and no longer match its bar.
    const [rest] = sum_by_value(without, () => EMPTY_CATEGORY_LABEL, measure_of);
    if (rest) sums.push({ key: EMPTY_VALUE_KEY, sum: rest.sum });
    return { id, by_bar: new Map(sums.map(({ key, sum }) => [key, sum])) };
  });

  const segments = cap_bar_segments(readers.map(({ id, label }) => ({ id, label })));
  // A bar whose rows have no finite measure gets null, distinct from a sum that is really 0.
  const categories = cap_bar_categories(
    bars.map((bar) => ({
      ...bar,
      values: Object.fromEntries(totals.map(({ id, by_bar }) => [id, by_bar.get(bar.id) ?? null])),
    })),
  );
  // Counts pairs of bar and segment: 2005 bars of one segment cut to 2000 give 5. Pairs whose
  // value is null are included.
  return { segments, categories, cut: bars.length * readers.length - categories.length * segments.length };
}

function all_line_series(rows: readonly Row[], descriptors: Descriptors, keys: ChartKeys): LineSeries[] {
  const axis = axis_field(descriptors, keys);
  const measures = measure_fields(descriptors, keys);
  const [first_measure] = measures;
  if (!axis || !first_measure) return [];

  // A row without an x is dropped, while one without a measure stays as a null point and marks a
  // gap.
  const points_of = (members: readonly Row[], measure: FieldDescriptor): ChartPoint[] =>
    members
      .flatMap((row) => {
        const x = axis_value(field_value(axis, row));
        return x === null ? [] : { x, y: measure_value(measure, row) };
      })
      .sort(compare_points_by_x);

  // Splitting needs exactly one measure; with several, each measure is its own line and the split
  // key is ignored.
  const split = measures.length === 1 && find_typed_field(descriptors, keys.chartSplitKey, ['enum']);
  if (!split) return measures.map((field) => ({ id: field.key, label: field.label, points: points_of(rows, field) }));

  // A map keeps the order of insertion, so series appear in the order in which their values are
  // first met.
  const by_value = new Map<string, Row[]>();
  for (const row of rows) {
    const value = field_value(split, row);
    // Rows without an axis value are dropped before grouping; otherwise a value found only in such
    // rows would give a series without points.
    if (value === null || field_value(axis, row) === null) continue;
    const id = value_text(value);
    const members = by_value.get(id);
    if (members) members.push(row);
    else by_value.set(id, [row]);
  }
  const label_of = enum_label_reader(split);
  return [...by_value].map(([id, members]) => ({ id, label: label_of(id), points: points_of(members, first_measure) }));
}

function axis_field(descriptors: Descriptors, keys: ChartKeys): FieldDescriptor | undefined {
  return find_typed_field(descriptors, keys.chartXKey, ['date', 'timestamp']);
}

function measure_fields(descriptors: Descriptors, keys: ChartKeys): FieldDescriptor[] {
  // A key chosen twice would give two series with the same id. Fields that are not numbers
  // disappear, as do unknown keys.
  return [...new Set(keys.chartMeasureKeys)].flatMap((key) => find_typed_field(descriptors, key, ['number']) ?? []);
}

function measure_value(measure: FieldDescriptor, row: Row): number | null {
  return parse_finite_number(field_value(measure, row));
}

/**
 * Gives the distinct categories of a row, and an empty list for a row that belongs in the bar
 * without a value. Texts are trimmed before duplicates go, so 'droit' and ' droit' count the row
 * once; blanks and items that are not text are dropped.
 */
function row_categories(field: FieldDescriptor, row: Row): string[] {
  const value = compared_value(field, row);
  if (field.type === 'enum') return value === null ? [] : [value_text(value)];
  const texts = is_list(value) ? value.flatMap((item) => (typeof item === 'string' && item.trim()) || []) : [];
  return [...new Set(texts)];
}

/** In binary arithmetic 0.1 + 0.2 is 0.30000000000000004, which the data table would spell out. */
function without_rounding_error(sum: number): number {
  // Whole sums are returned untouched, so large ones keep all their digits. Others keep 13
  // significant digits.
  return Number.isInteger(sum) ? sum : Number(sum.toPrecision(13));
}
