/*
 * Checks, without rendering, the computations that decide where a row lands: its board column, its
 * calendar period, and its position, lane and stacking row on a timeline.
 */
import { expect, test } from 'vitest';
import { day_text } from '../model/calendar-days.ts';
import { field, options, rows_of } from '../model/sample-fields.ts';
import { board_columns } from './board-columns.ts';
import { add_calendar_period, calendar_period_offset, dated_rows, week_days } from './calendar-periods.ts';
import { pack_timeline_rows, position_rows, timeline_lanes, timeline_min_gap } from './timeline-packing.ts';

const ABC = field('enum', { enumValues: options({ a: 'A', b: 'B', c: 'C' }) });

// Declared values keep their declared order and their empty columns, while the undeclared `z`
// joins null under the empty label. For a text field the columns come from the data, sorted, with
// both `f` rows in one. A sensitive field puts its rows under the empty label, so no column name
// reveals a value.
test.each([
  ['declared values', ABC, ['c', 'a', null, 'z'], 'A 1, B 0, C 1, (vide) 2'],
  ['no row without a value', ABC, ['a'], 'A 1, B 0, C 0'],
  ['values found', field('text'), ['f', 'é', 'f', null, ''], ' 1, é 1, f 2, (vide) 1'],
  ['an empty declaration', field('enum', { enumValues: [] }), ['a'], '(vide) 1'],
  ['a sensitive field', field('text', { sensible: true }), ['a', 'b'], '(vide) 2'],
])('board columns: %s', (_, pivot, values, expected) => {
  const columns = board_columns(rows_of(...values), pivot, '(vide)');
  expect(columns.map(({ label, rows }) => `${label} ${rows.length}`).join(', ')).toBe(expected);
});

// Steps by month or year land on the first of the month. May is 56 days away because 25 days
// remain in March, April has 30, and 1 May is one more; its week starts on 29 April, 8 weeks after
// that of 4 March.
test.each([
  ['day', -6, '2024-02-29', 56],
  ['week', 43, '2025-01-01', 8],
  ['month', -3, '2023-12-01', 2],
  ['year', 1, '2025-03-01', 0],
] as const)('from 6 March 2024 by %s: %i periods give %s, and May is %i away', (grain, count, day, offset) => {
  const anchor = { year: 2024, month: 3, day: 6 };
  expect(day_text(add_calendar_period(anchor, grain, count))).toBe(day);
  expect(calendar_period_offset(anchor, grain, 2024, 5)).toBe(offset);
});

test('a Sunday ends its week, across the end of a year too', () => {
  // 5 January 2025 is a Sunday, so its week starts on Monday 30 December.
  expect(week_days({ year: 2025, month: 1, day: 5 }).map(({ day }) => day)).toEqual([30, 31, 1, 2, 3, 4, 5]);
});

test('rows stand on a timeline by their written day, in the lane of their declared value', () => {
  const days = ['2024-01-01', '2024-01-11T08:00', '2024-01-11T23:30-05:00', '2024-02-30', '2024-01-21'];
  const rows = days.map((day, index) => ({ day, v: ['c', null, 'z', 'b', 'a'][index] }));
  const items = position_rows(dated_rows(rows, [field('date', { key: 'day' })], 'day'));
  // Four positions for five rows: 30 February does not exist and its row is dropped. The 11th is
  // 10 days into a span of 20, hence 0.5, and the time and zone written after a day do not move
  // it.
  expect(items.map(({ fraction }) => fraction)).toEqual([0, 0.5, 0.5, 1]);
  expect(timeline_lanes(items, ABC, '(vide)').map((lane) => [lane.label, lane.items.length])).toEqual([
    ['A', 1],
    ['C', 1],
    ['(vide)', 1],
  ]);
});

test.each([
  [1000, [0.25, 0, 0.1], 56, [0, 1, 0], 0],
  [1000, [0, 0, 0, 0.5, 0.5, 0.5], 2, [0, 1, 0, 1], 2],
  [100, [0, 0.5, 1], 56, [0, 1, 2], 0],
  [Number.POSITIVE_INFINITY, [0, 0, 1], 56, [0, 0, 0], 0],
])('on a track of %d px, marks at %j with %i rows allowed go to rows %j', (width, fractions, limit, rows, overflow) => {
  const packed = pack_timeline_rows(fractions, Number, timeline_min_gap(width, 168), limit);
  expect([packed.placed.map(({ row }) => row), packed.overflow]).toEqual([rows, overflow]);
});
