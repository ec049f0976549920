import { days_in_month, parse_calendar_date } from './calendar-days.ts';
import { month_name } from './date-patterns.ts';
import { format_date } from './locale-formats.ts';
import type { FieldDescriptor } from './types.ts';
import { is_one_of, is_record } from './unknown-values.ts';

export const DATE_PRECISIONS = ['jour', 'mois', 'annee'] as const;
export type DatePrecision = (typeof DATE_PRECISIONS)[number];

/** A date known to the day, the month or the year. `date` is the first day of that period. */
export type DatePrecisionValue = { date: string; precision: DatePrecision };

const DAY = /^(?!0000)\d{4}-\d{2}-\d{2}$/;
const LONG_DATE = { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const;

export function parse_date_precision(value: unknown): DatePrecisionValue | null {
  if (!is_record(value) || Object.keys(value).length !== 2) return null;
  const { date, precision } = value;
  if (typeof date !== 'string' || !is_one_of(DATE_PRECISIONS, precision)) return null;
  const period = date_precision_from_day(date, precision);
  return period?.date === date ? period : null;
}

/** "2024", "mars 2024" or "15 mars 2024". */
export function format_date_precision({ date, precision }: DatePrecisionValue): string {
  const year = date.slice(0, 4);
  if (precision === 'annee') return year;
  if (precision === 'mois') return `${month_name(Number(date.slice(5, 7)), 'long')} ${year}`;
  return format_date(date, LONG_DATE);
}

/** "mars 2024" for a day that stands for its month; null for a whole date, which each place writes in its own way. */
export function partial_date_text(day: string, precision: DatePrecision | null | undefined): string | null {
  const period = precision && precision !== 'jour' ? date_precision_from_day(day, precision) : null;
  return period && format_date_precision(period);
}

/** The period that holds a day; null when the text is not a real day. */
export function date_precision_from_day(day: string, precision: DatePrecision): DatePrecisionValue | null {
  if (!DAY.test(day) || !parse_calendar_date(day)) return null;
  if (precision === 'annee') return { date: `${day.slice(0, 4)}-01-01`, precision };
  return { date: precision === 'mois' ? `${day.slice(0, 7)}-01` : day, precision };
}

export function last_day_of_month(day: string): string {
  return `${day.slice(0, 7)}-${days_in_month(Number(day.slice(0, 4)), Number(day.slice(5, 7)))}`;
}

/** A period is accepted as soon as one of its days lies within the bounds. */
export function period_overlaps_bounds(
  { date, precision }: DatePrecisionValue,
  { dateMin, dateMax }: Pick<FieldDescriptor, 'dateMin' | 'dateMax'>,
): boolean {
  const end = { jour: date, mois: last_day_of_month(date), annee: `${date.slice(0, 4)}-12-31` }[precision];
  return (!dateMin || end >= dateMin) && (!dateMax || date <= dateMax);
}
