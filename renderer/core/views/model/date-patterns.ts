/*
 * Turns dates held as text into display text according to a pattern of part order, separator, year
 * and month style and relative wording, and checks patterns of unknown origin. The formatter cuts
 * year, month, day and time out of the text, tries the relative wording if the pattern asks for
 * it, and otherwise joins the cut parts. Because those parts are copied and not computed, no time
 * zone can move the day. Month names are built on first use and cached by language and style.
 */
import { get_locale } from '#renderer/i18n/locale.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { local_minute_text, MS_PER_DAY, parse_calendar_date, parse_instant } from './calendar-days.ts';
import { format_date } from './locale-formats.ts';
import type { DatePattern } from './types.ts';
import { is_one_of, is_record } from './unknown-values.ts';

export type { DatePattern };

export type DatePatternPreset = { id: string; pattern: DatePattern };

const MS_PER_HOUR = 3_600_000;
const MAX_RELATIVE_DAYS = 30;
const PREVIEW_DATE = '2026-09-17T09:30:00';
/**
 * Anchored at the start only, so seconds and a zone after the minutes are left unread. It checks
 * digits, not the calendar: 2024-02-30 matches.
 */
const DATE_AND_TIME = /^(\d{4})-(\d{2})-(\d{2})(?:T(\d{2}:\d{2}))?/;
const NUMERIC_DATE = { day: '2-digit', month: '2-digit', year: 'numeric', timeZone: 'UTC' } as const;

const WEEKDAY_KEYS = [
  'core.date_format.day_1',
  'core.date_format.day_2',
  'core.date_format.day_3',
  'core.date_format.day_4',
  'core.date_format.day_5',
  'core.date_format.day_6',
  'core.date_format.day_7',
] as const;

/**
 * Frozen because the sanitizer hands out this same object and the preset list holds it, so one
 * change would reach them all.
 */
export const DEFAULT_DATE_PATTERN: DatePattern = Object.freeze({
  order: 'ymd',
  separator: '-',
  year: 'yyyy',
  month: 'num',
  relative: false,
});

const DAY_FIRST: DatePattern = { ...DEFAULT_DATE_PATTERN, order: 'dmy', separator: '/' };

export const DATE_PATTERN_PRESETS: readonly DatePatternPreset[] = [
  { id: 'dmy-slash', pattern: DAY_FIRST },
  { id: 'dmy-dash', pattern: { ...DAY_FIRST, separator: '-' } },
  { id: 'iso', pattern: DEFAULT_DATE_PATTERN },
  { id: 'dmy-long', pattern: { ...DAY_FIRST, separator: ' ', month: 'long' } },
  { id: 'dmy-short', pattern: { ...DAY_FIRST, separator: ' ', month: 'short' } },
  { id: 'mdy-dash', pattern: { ...DEFAULT_DATE_PATTERN, order: 'mdy' } },
  { id: 'relative', pattern: { ...DAY_FIRST, relative: true } },
];

const month_names = new Map<string, readonly string[]>();

/** Reads a stored pattern; null when any member is invalid. */
export function exact_date_pattern(value: unknown): DatePattern | null {
  if (!is_record(value)) return null;
  const { order, separator, year, month } = value;
  const valid =
    is_one_of(['dmy', 'mdy', 'ymd'] as const, order) &&
    is_one_of(['/', '-', '.', ' '] as const, separator) &&
    is_one_of(['yyyy', 'yy'] as const, year) &&
    is_one_of(['num', 'short', 'long'] as const, month);
  // Copies the known members, so extra ones are dropped. A missing or non-boolean `relative`
  // becomes false and does not make the pattern invalid.
  return valid ? { order, separator, year, month, relative: value.relative === true } : null;
}

export function sanitize_date_pattern(value: unknown): DatePattern {
  return exact_date_pattern(value) ?? DEFAULT_DATE_PATTERN;
}

export function same_date_pattern(a: DatePattern, b: DatePattern): boolean {
  return (
    a.order === b.order &&
    a.separator === b.separator &&
    a.year === b.year &&
    a.month === b.month &&
    a.relative === b.relative
  );
}

export function is_default_date_pattern(pattern: DatePattern): boolean {
  return same_date_pattern(pattern, DEFAULT_DATE_PATTERN);
}

/** Monday first. */
export function weekday_labels(): string[] {
  return WEEKDAY_KEYS.map((key) => translate(key));
}

export function month_name(month: number, style: 'short' | 'long'): string {
  const key = `${get_locale()} ${style}`;
  let names = month_names.get(key);
  if (!names) {
    const options = { month: style, timeZone: 'UTC' };
    // The first of each month is built and formatted in UTC. Formatting it in local time west of
    // UTC would give the month before.
    names = Array.from({ length: 12 }, (_, index) => format_date(Date.UTC(2026, index, 1), options));
    month_names.set(key, names);
  }
  return names[month - 1] ?? String(month);
}

export function pattern_month_name(month: number, pattern: DatePattern): string {
  return month_name(month, pattern.month === 'short' ? 'short' : 'long');
}

/** The heading of a month in a calendar: "mars 2024". */
export function pattern_month_year_label(year: number, month: number, pattern: DatePattern): string {
  return `${pattern_month_name(month, pattern)} ${pattern_year(String(year), pattern)}`;
}

export function join_date_parts(year: string, month: string, day: string, pattern: DatePattern): string {
  const number = Number(month);
  // A month outside 1 to 12 has no name and keeps its digits: 2024-13-05 in the long day-first
  // pattern gives "05 13 2024".
  const named = pattern.month !== 'num' && Number.isInteger(number) && number >= 1 && number <= 12;
  const y = pattern_year(year, pattern);
  const m = named ? pattern_month_name(number, pattern) : month;
  const parts = { dmy: [day, m, y], mdy: [m, day, y], ymd: [y, m, day] }[pattern.order];
  return parts.join(pattern.month === 'num' ? pattern.separator : ' ');
}

/** "il y a 3 j"; undefined more than 30 days from now. */
export function relative_time_label(instant: Date | number, now: Date | number): string | undefined {
  const difference = Number(instant) - Number(now);
  const hours = Math.round(difference / MS_PER_HOUR);
  const days = Math.round(difference / MS_PER_DAY);
  // The limit applies to rounded days, so 30 days and 11 hours still get a wording. An invalid
  // date gives NaN, which the comparison alone would let through.
  if (Number.isNaN(days) || Math.abs(days) > MAX_RELATIVE_DAYS) return undefined;
  if (hours === 0) return translate('core.date.relative_instant');
  if (Math.abs(hours) < 24) {
    const key = hours < 0 ? 'core.date.relative_hours_ago' : 'core.date.relative_in_hours';
    return translate(key, { count: Math.abs(hours) });
  }
  // Rounded hours are at least 24 here, so days cannot round to 0: a gap of 23 h 40 min reads as
  // one day.
  return translate(days < 0 ? 'core.date.relative_days_ago' : 'core.date.relative_in_days', { count: Math.abs(days) });
}

/** For a day at noon: "aujourd’hui" all day long, and whole days before and after. */
function relative_day(noon: number, now: Date | number): string | undefined {
  // A day with a clock change can last 23 or 25 hours; rounding the gap between two local noons
  // still gives whole days. Passing on multiples of 24 hours then skips the hour wording.
  const days = Math.round((noon - new Date(now).setHours(12, 0, 0, 0)) / MS_PER_DAY);
  return days === 0 ? translate('core.relative_date.today') : relative_time_label(days * MS_PER_DAY, 0);
}

/** Formats the day and time as written in the text, ignoring any zone. Any other text is returned unchanged. */
export function format_date_pattern(
  text: string,
  pattern: DatePattern,
  with_time = false,
  now: Date | number = Date.now(),
): string {
  const match = DATE_AND_TIME.exec(text);
  if (!match) return text;
  const [, year = '', month = '', day = '', time] = match;

  const instant = pattern.relative ? parse_instant(`${year}-${month}-${day}T${time ?? '12:00'}`) : null;
  // A text with a time is worded from the exact gap, one without by whole days. A date that cannot
  // be parsed or lies too far away gets no wording and is written out below.
  const wording = instant === null ? undefined : time ? relative_time_label(instant, now) : relative_day(instant, now);
  if (wording) return wording;

  const date = join_date_parts(year, month, day, pattern);
  return with_time && time ? `${date} ${time}` : date;
}

/** The chosen pattern, or the locale's own numeric date as long as none was chosen. */
export function format_display_date(text: string, pattern: DatePattern): string {
  if (!is_default_date_pattern(pattern)) return format_date_pattern(text, pattern);
  // Text of the right shape that names no real day, such as 2024-02-30, is shown unchanged.
  const day = DATE_AND_TIME.test(text) ? parse_calendar_date(text) : null;
  return day ? format_date(day.ms, NUMERIC_DATE) : text;
}

export function preview_date_pattern(pattern: DatePattern): string {
  return format_date_pattern(PREVIEW_DATE, { ...pattern, relative: false });
}

/** An instant as the local "YYYY-MM-DDTHH:MM". */
export function to_local_datetime_input(value: unknown): string | null {
  // Unlike the pattern formatter, this honours a zone in the value and converts to local time.
  const ms = parse_instant(value);
  return ms === null ? null : local_minute_text(ms);
}

/** A timestamp in the user's time zone, to the minute. An unreadable one is kept. */
export function local_time(timestamp: string): string {
  return to_local_datetime_input(timestamp) ?? timestamp;
}

function pattern_year(year: string, pattern: DatePattern): string {
  return pattern.year === 'yy' ? year.slice(-2) : year;
}
