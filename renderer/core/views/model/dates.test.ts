/*
 * Checks the date model against inputs and expected texts: patterns, calendar days, relative
 * dates, and dates known only to a month or year. The active language is shared state, so a test
 * that switches to English relies on the hook below to put French back. Several instants lie near
 * midnight, where a wrong zone conversion would change the day.
 */
import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { day_text, parse_calendar_date } from './calendar-days.ts';
import { make_date_context } from './date-context.ts';
import {
  DATE_PATTERN_PRESETS,
  DEFAULT_DATE_PATTERN,
  format_date_pattern,
  format_display_date,
  to_local_datetime_input,
} from './date-patterns.ts';
import { format_date_precision, parse_date_precision } from './date-precision.ts';
import { format_date, format_number } from './locale-formats.ts';
import { is_relative_date, relative_date_label, resolve_relative_date } from './relative-dates.ts';

afterEach(() => set_locale('fr'));

test('every preset writes the day as it stands in the text, in the current language', () => {
  // Converted to a zone east of UTC, 23:30 could fall on 6 February. The relative preset also
  // writes the date, as this day is over 30 days from the real clock.
  const written = () => DATE_PATTERN_PRESETS.map(({ pattern }) => format_date_pattern('2024-02-05T23:30:00Z', pattern));
  expect(written()).toEqual([
    '05/02/2024',
    '05-02-2024',
    '2024-02-05',
    '05 février 2024',
    '05 févr. 2024',
    '02-05-2024',
    '05/02/2024',
  ]);
  expect(format_date_pattern('2024-02-05T23:30:00Z', { ...DEFAULT_DATE_PATTERN, year: 'yy' }, true)).toBe(
    '24-02-05 23:30',
  );
  expect(format_display_date('2024-02-05', DEFAULT_DATE_PATTERN)).toBe('05/02/2024');
  set_locale('en');
  // The presets are formatted again after the switch, so month names cached for French must not
  // come back.
  expect(written().slice(3, 5)).toEqual(['05 February 2024', '05 Feb 2024']);
  expect(format_display_date('2024-02-05', DEFAULT_DATE_PATTERN)).toBe('02/05/2024');
});

// Halves round up: 08:30 is -0.5 hours and becomes 0, while 09:30 is 0.5 and becomes 1. 16 May is
// exactly 30 days back and still worded; 15 May is 31 and is written out.
test.each([
  ['2024-06-15T07:00', 'il y a 2 h'],
  ['2024-06-15T08:30', "à l'instant"],
  ['2024-06-15T09:30', 'dans 1 h'],
  ['2024-06-15', 'aujourd’hui'],
  ['2024-06-16', 'dans 1 j'],
  ['2024-06-16T08:40', 'dans 1 j'],
  ['2024-05-16T09:00', 'il y a 30 j'],
  ['2024-05-15T09:00', '2024-05-15'],
  ['05/03/2024', '05/03/2024'],
])('on 15 June at 9:00, %s reads %j', (text, expected) => {
  const now = new Date(2024, 5, 15, 9);
  expect(format_date_pattern(text, { ...DEFAULT_DATE_PATTERN, relative: true }, false, now)).toBe(expected);
});

test('formatters return what is no date as text, and accept a malformed language tag', () => {
  expect([null, 'lot 12', '2024-02-30'].map((value) => format_date(value))).toEqual(['', 'lot 12', '2024-02-30']);
  expect(format_number(1234.5, {}, 'fr_CA')).toBe('1\u202f234,5');
  expect(to_local_datetime_input(new Date(2024, 2, 6, 0, 30).toISOString())).toBe('2024-03-06T00:30');
  expect(to_local_datetime_input(null)).toBeNull();
});

// 23:30 at -05:00 is already 1 March in UTC, yet the written day is kept. Year 0099 would turn
// into 1999 if given to Date.UTC as a plain number.
test.each([
  ['2024-02-29T23:30:00-05:00', '2024-02-29'],
  ['0099-12-31', '0099-12-31'],
  [new Date('2024-03-05T23:30:00Z'), '2024-03-05'],
  ['2023-02-29T10:00:00Z', null],
  ['05/03/2024', null],
])('the calendar day of %j is %j', (value, expected) => {
  const day = parse_calendar_date(value);
  expect(day && day_text(day)).toBe(expected);
  expect(day && new Date(day.ms).toISOString().slice(0, 10)).toBe(expected);
});

// A month step stops at the end of a shorter month: 31 January plus one gives 29 February. 10
// March 2024 is a Sunday, so its week began on 4 March, and one week back is 26 February.
test.each([
  ['2024-01-31', 'today', 'month', 1, '2024-02-29'],
  ['2024-02-29', 'today', 'month', 12, '2025-02-28'],
  ['2024-01-31', 'month_start', 'month', -1, '2023-12-01'],
  ['2024-03-10', 'week_start', 'week', -1, '2024-02-26'],
  ['2024-03-04', 'week_start', 'day', 0, '2024-03-04'],
  ['2024-04-02', 'today', 'day', -7, '2024-03-26'],
] as const)('on %s, from %s by %s × %i is %s', (today, anchor, unit, offset, expected) => {
  const context = make_date_context(new Date(`${today}T10:00Z`), 'Europe/Paris');
  expect(resolve_relative_date({ relative: { anchor, unit, offset } }, context)).toBe(expected);
});

test('today is the day in the given zone, or in UTC when the zone is unknown', () => {
  // At this instant it is still 22:00 on 5 March in New York.
  const now = new Date('2024-03-06T03:00Z');
  expect(make_date_context(now, 'America/New_York').today).toEqual({ year: 2024, month: 3, day: 5 });
  expect(make_date_context(now, 'Mars/Olympe')).toMatchObject({ timeZone: 'UTC', today: { day: 6 } });
});

test('a relative date has a whole offset within bounds, worded by the plural rules of the language', () => {
  const accepted = [36500, 36501, 2.5].map((offset) =>
    is_relative_date({ relative: { anchor: 'today', unit: 'day', offset } }),
  );
  expect(accepted).toEqual([true, false, false]);
  // French treats 0 as singular and English as plural, hence "jour" here and "days" below.
  expect([relative_date_label('day', 0, 0), relative_date_label('week', -1, 2)]).toEqual([
    'jour après',
    'semaines avant',
  ]);
  set_locale('en');
  expect(relative_date_label('day', 0, 0)).toBe('days after');
});

// A period must be stored by its first day, so 15 March is refused for a month. Year 0000 and an
// extra member are refused too.
test.each([
  [{ date: '2024-01-01', precision: 'annee' }, '2024'],
  [{ date: '2024-03-01', precision: 'mois' }, 'mars 2024'],
  [{ date: '2024-02-29', precision: 'jour' }, '29 février 2024'],
  [{ date: '2023-02-29', precision: 'jour' }, null],
  [{ date: '2024-03-15', precision: 'mois' }, null],
  [{ date: '0000-01-01', precision: 'annee' }, null],
  [{ date: '2024-01-01', precision: 'annee', note: '' }, null],
])('the date with precision %j reads %j', (value, expected) => {
  const parsed = parse_date_precision(value);
  expect(parsed && format_date_precision(parsed)).toBe(expected);
});
