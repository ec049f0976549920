import { value_text } from './unknown-values.ts';

/** `month` runs from 1 to 12. */
export type CalendarDay = { year: number; month: number; day: number };

export const MS_PER_DAY = 86_400_000;

const LEADING_DAY = /^\d{4}-\d{2}-\d{2}/;
// The platform's own parser guesses: it reads "05/03/2024" as May 3 and "lot 12" as a day of 2001.
const ISO_8601 = /^(\d{4}|[+-]\d{6})(-\d{2}(-\d{2}([T ]\d.*)?)?)?$/;
const TIME_WITH_ZONE = /[T ]\d{2}:\d{2}[\d:.]*(Z|[+-]\d{2}(:?\d{2})?)$/;

/** Midnight UTC of a day. Months and days out of range roll over, as in `Date.UTC`. */
export function day_start_ms({ year, month, day }: CalendarDay): number {
  // `Date.UTC` takes the years 0 to 99 for 1900 to 1999.
  return year >= 100 ? Date.UTC(year, month - 1, day) : new Date(0).setUTCFullYear(year, month - 1, day);
}

export function utc_day(ms: number): CalendarDay {
  const date = new Date(ms);
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate() };
}

export function days_in_month(year: number, month: number): number {
  return utc_day(day_start_ms({ year, month: month + 1, day: 0 })).day;
}

/** Midnight UTC of the latest day, the given one included, whose weekday is `week_start` (0 is Sunday). */
export function week_start_ms(day_ms: number, week_start: number): number {
  return day_ms - ((new Date(day_ms).getUTCDay() - week_start + 7) % 7) * MS_PER_DAY;
}

/** "YYYY-MM-DD". */
export function day_text({ year, month, day }: CalendarDay): string {
  return `${String(year).padStart(4, '0')}-${two_digits(month)}-${two_digits(day)}`;
}

export function two_digits(number: number): string {
  return String(number).padStart(2, '0');
}

/** Milliseconds of a `Date`, a number or an ISO 8601 text. A time without a zone is local. */
export function parse_instant(value: unknown): number | null {
  const readable = typeof value === 'number' || value instanceof Date || is_iso_text(value);
  const ms = readable ? new Date(value).getTime() : Number.NaN;
  return Number.isNaN(ms) ? null : ms;
}

/** An instant as the local "YYYY-MM-DDTHH:MM". */
export function local_minute_text(ms: number): string {
  const date = new Date(ms);
  const day = day_text({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() });
  return `${day}T${two_digits(date.getHours())}:${two_digits(date.getMinutes())}`;
}

/** A timestamp on the user's clock, for showing it or taking its day. A text without a zone is kept. */
export function on_local_clock(timestamp: unknown): string {
  const text = value_text(timestamp);
  const ms = TIME_WITH_ZONE.test(text) ? parse_instant(text) : null;
  return ms === null ? text : local_minute_text(ms);
}

/** The day as it is written, whatever time and zone follow it; for other forms, the UTC day of the instant. */
export function parse_calendar_date(value: unknown): (CalendarDay & { ms: number }) | null {
  const text = value_text(value);
  if (LEADING_DAY.test(text)) {
    const day = written_day(text);
    return day && { year: day.year, month: day.month, day: day.day, ms: day_start_ms(day) };
  }
  const ms = parse_instant(text);
  return ms === null ? null : { ...utc_day(ms), ms };
}

function is_iso_text(value: unknown): value is string {
  return typeof value === 'string' && ISO_8601.test(value) && (!LEADING_DAY.test(value) || written_day(value) !== null);
}

function written_day(text: string): CalendarDay | null {
  const year = Number(text.slice(0, 4));
  const month = Number(text.slice(5, 7));
  const day = Number(text.slice(8, 10));
  const exists = month >= 1 && month <= 12 && day >= 1 && (day <= 28 || day <= days_in_month(year, month));
  return exists ? { year, month, day } : null;
}
