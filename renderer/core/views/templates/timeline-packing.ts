import { group_by } from '#contract/kit/lists.ts';
import { EMPTY_VALUE_KEY } from '../charts/chart-data.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { pivot_value_key } from './board-columns.ts';
import { type DatedRow, date_range } from './calendar-periods.ts';

/** `fraction` runs from 0 at the earliest date to 1 at the latest. */
export type PositionedRow = { row: Row; fraction: number };
export type TimelineLane = { id: string; label: string; items: readonly PositionedRow[] };
export type PlacedMark<Item> = { item: Item; fraction: number; row: number };
export type PackedLane<Item> = { placed: PlacedMark<Item>[]; rows: number; overflow: number };

export const TIMELINE_MAX_ROWS = 56;
export const TIMELINE_ALL_LANE_ID = '__all__';

export function position_rows(dated: readonly DatedRow[]): PositionedRow[] {
  const range = date_range(dated);
  if (!range) return [];
  const span = range.latest.ms - range.earliest.ms;
  return dated.map(({ row, date }) => ({ row, fraction: span === 0 ? 0.5 : (date.ms - range.earliest.ms) / span }));
}

/** One lane per declared value that has rows, then one for rows without a value. Undeclared values get no lane. */
export function timeline_lanes(
  items: readonly PositionedRow[],
  field: FieldDescriptor,
  empty_label: string,
): TimelineLane[] {
  const buckets = group_by(items, ({ row }) => pivot_value_key(field, row));
  const labels = new Map(field.enumValues?.map(({ value, label }) => [value, label])).set(EMPTY_VALUE_KEY, empty_label);
  return [...labels].flatMap(([id, label]) => {
    const members = buckets.get(id);
    return members ? { id, label, items: members } : [];
  });
}

/** Puts each item on the first row where it is at least `min_gap` past the previous one. */
export function pack_timeline_rows<Item>(
  items: readonly Item[],
  fraction_of: (item: Item) => number,
  min_gap: number,
  max_rows: number,
): PackedLane<Item> {
  const sorted = items.map((item) => ({ item, fraction: fraction_of(item) })).sort((a, b) => a.fraction - b.fraction);
  const last_fractions: number[] = [];
  const placed: PlacedMark<Item>[] = [];
  let previous = Number.NaN;
  let row = 0;
  for (const { item, fraction } of sorted) {
    // The rows that were too full for the previous item are too full for another one of the same date.
    if (fraction !== previous) row = 0;
    previous = fraction;
    while (row < last_fractions.length && fraction - (last_fractions[row] ?? 0) < min_gap) row += 1;
    if (row >= max_rows) continue;
    last_fractions[row] = fraction;
    placed.push({ item, fraction, row });
  }
  return { placed, rows: last_fractions.length, overflow: items.length - placed.length };
}

/** The difference of fractions from which two marks do not overlap; 0 until both widths are measured. */
export function timeline_min_gap(track_width: number, mark_width: number): number {
  if (![track_width, mark_width].every((width) => Number.isFinite(width) && width > 0)) return 0;
  return track_width <= mark_width ? Number.POSITIVE_INFINITY : mark_width / (track_width - mark_width);
}
