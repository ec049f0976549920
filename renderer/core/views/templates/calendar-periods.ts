// All arithmetic is in UTC, so that the machine's time zone never moves a row to another day.
import { group_by } from '#contract/kit/lists.ts';
import {
  type CalendarDay,
  day_start_ms,
  days_in_month,
  MS_PER_DAY,
  on_local_clock,
  parse_calendar_date,
  utc_day,
  week_start_ms,
} from '../model/calendar-days.ts';
import { field_value, find_field } from '../model/field-descriptor.ts';
import type { CalendarGrain, FieldDescriptor, Row } from '../model/types.ts';

export type DatedRow = { row: Row; date: CalendarDay & { ms: number } };

const MONDAY = 1;

export const MONTHS = Array.from({ length: 12 }, (_, index) => index + 1);

export function add_calendar_period(date: CalendarDay, grain: CalendarGrain, count: number): CalendarDay {
  const { year, month, day } = date;
  const moved: Record<CalendarGrain, CalendarDay> = {
    day: { year, month, day: day + count },
    week: { year, month, day: day + 7 * count },
    month: { year, month: month + count, day: 1 },
    year: { year: year + count, month, day: 1 },
  };
  return utc_day(day_start_ms(moved[grain]));
}

/** The number of periods from the anchor to the start of that month. */
export function calendar_period_offset(anchor: CalendarDay, grain: CalendarGrain, year: number, month: number): number {
  const days = Math.round((day_start_ms({ year, month, day: 1 }) - day_start_ms(anchor)) / MS_PER_DAY);
  const years = year - anchor.year;
  return { day: days, week: Math.round(days / 7), month: years * 12 + month - anchor.month, year: years }[grain];
}

/** Monday to Sunday. */
export function week_days(date: CalendarDay): CalendarDay[] {
  const monday = week_start_ms(day_start_ms(date), MONDAY);
  return Array.from({ length: 7 }, (_, index) => utc_day(monday + index * MS_PER_DAY));
}

export function month_days({ year, month }: CalendarDay): CalendarDay[] {
  return Array.from({ length: days_in_month(year, month) }, (_, index) => ({ year, month, day: index + 1 }));
}

/** 0 is Monday. */
export function weekday_index(date: CalendarDay): number {
  return (new Date(day_start_ms(date)).getUTCDay() + 6) % 7;
}

export function day_key({ year, month, day }: CalendarDay): string {
  return `${year}-${month}-${day}`;
}

export function month_key({ year, month }: Omit<CalendarDay, 'day'>): string {
  return `${year}-${month}`;
}

/** The rows whose pivot value is a readable date, whatever the field's type, in their order. */
export function dated_rows(
  rows: readonly Row[],
  descriptors: readonly FieldDescriptor[],
  key: string | null,
): DatedRow[] {
  if (key === null) return [];
  const pivot = find_field(descriptors, key);
  return rows.flatMap((row) => {
    const value = pivot ? field_value(pivot, row) : row[key];
    const date = parse_calendar_date(pivot?.type === 'timestamp' ? on_local_clock(value) : value);
    return date ? { row, date } : [];
  });
}

/** The earliest and the latest date; undefined without rows. */
export function date_range(dated: readonly DatedRow[]) {
  const [first] = dated;
  if (!first) return undefined;
  let [earliest, latest] = [first.date, first.date];
  for (const { date } of dated) {
    if (date.ms < earliest.ms) earliest = date;
    if (date.ms > latest.ms) latest = date;
  }
  return { earliest, latest };
}

export function calendar_index(dated: readonly DatedRow[]) {
  return {
    /** The calendar opens on the most recent date. */
    anchor: date_range(dated)?.latest,
    count: dated.length,
    by_day: group_by(dated, ({ date }) => day_key(date)),
    by_month: group_by(dated, ({ date }) => month_key(date)),
    years: [...new Set(dated.map(({ date }) => date.year))].sort((a, b) => b - a),
  };
}

export type CalendarIndex = ReturnType<typeof calendar_index>;
