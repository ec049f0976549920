/*
 * Checks that one stored date or timestamp is read as the same local day wherever it is used:
 * formatted in a cell, searched, edited, filtered, grouped by day and placed on a calendar. The
 * inputs are computed from the clock of the machine, so the expected texts hold in whatever zone
 * the tests run.
 */
import { expect, test } from 'vitest';
import { value_to_edit_text } from '../cells/edit-values.ts';
import { field_value_text } from '../cells/value-formats.ts';
import { day_text } from '../model/calendar-days.ts';
import { DEFAULT_DATE_PATTERN } from '../model/date-patterns.ts';
import { value_display_text } from '../model/field-text.ts';
import { apply_filter_tree } from '../model/filter-apply.ts';
import { filter_tree_from_flat } from '../model/filter-tree.ts';
import { quick_search_rows, table_search_rule } from '../model/quick-search.ts';
import { group_rows_by } from '../model/row-groups.ts';
import { condition, field, rows_of } from '../model/sample-fields.ts';
import { dated_rows } from './calendar-periods.ts';

/** A time on this machine's clock, written for a zone that is `hours` ahead of UTC. */
function written_in_zone(local: string, hours: number, zone: string): string {
  // Without a zone, `Date.parse` reads a date with a time as local. On a machine set to UTC, 23:30
  // on 5 March with 14 hours becomes 13:30 on 6 March, written +14:00, which is the same instant.
  return new Date(Date.parse(local) + hours * 3_600_000).toISOString().replace('Z', zone);
}

// A timestamp with a zone is moved to the local clock, one without a zone keeps its written time,
// and one without a time shows none. A plain date keeps its written day whatever its zone. The
// second case also stretches the fraction of a second to six digits.
test.each([
  ['timestamp', written_in_zone('2024-03-06T00:30', 0, 'Z'), '2024-03-06 00:30'],
  ['timestamp', written_in_zone('2024-07-06T00:30', -11, '123-11:00'), '2024-07-06 00:30'],
  ['timestamp', written_in_zone('2024-03-05T23:30', 14, '+14:00'), '2024-03-05 23:30'],
  ['timestamp', '2024-03-05T23:30', '2024-03-05 23:30'],
  ['timestamp', '2024-03-05', '2024-03-05'],
  ['date', '2024-03-05T00:00:00+14:00', '2024-03-05'],
] as const)('the %s %s is %s in cells, searches, editors, filters, groups and calendars', (type, value, shown) => {
  const [descriptor, rows, day] = [field(type), rows_of(value), shown.slice(0, 10)];

  expect(field_value_text(type, value, { dateDisplay: 'datetime', datePattern: DEFAULT_DATE_PATTERN })).toBe(shown);
  expect(value_display_text(descriptor, value)).toBe(shown);
  expect(value_to_edit_text(type, value)).toBe(day);
  // Under a day-first rule, the row must be found by the default text as well as by the day-first
  // one.
  const day_first = { ...DEFAULT_DATE_PATTERN, order: 'dmy', separator: '/' } as const;
  for (const text of [shown, field_value_text(type, value, { dateDisplay: 'datetime', datePattern: day_first })]) {
    expect(quick_search_rows(rows, [descriptor], text, undefined, table_search_rule(day_first))).toEqual(rows);
  }
  expect(apply_filter_tree(rows, [descriptor], filter_tree_from_flat([condition('is', day)]))).toEqual(rows);
  const groups = group_rows_by(rows, { descriptor, grain: 'day', interval: null });
  // A string with only a date parses as midnight UTC, so the expected key does not depend on the
  // zone of the machine.
  expect(groups.map(({ key }) => key)).toEqual([`D${Date.parse(day)}`]);
  expect(dated_rows(rows, [descriptor], 'v').map(({ date }) => day_text(date))).toEqual([day]);
});
