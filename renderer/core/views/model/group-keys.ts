import { capitalized } from '#contract/kit/letter-forms.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { day_start_ms, MS_PER_DAY, parse_calendar_date, two_digits, week_start_ms } from './calendar-days.ts';
import { format_date } from './locale-formats.ts';
import type { GroupGrain } from './types.ts';
import { is_finite_number, is_one_of, parse_finite_number, value_text } from './unknown-values.ts';

/** The group of a value. Groups are ordered by ascending `sort`. The label is a function because few are shown. */
export type GroupKey = { key: string; label: () => string; sort: number };

/** Names the day that starts at this UTC midnight. */
export type DayLabel = (ms: number) => string;

export const DEFAULT_CUSTOM_DAYS = 7;
export const DEFAULT_NUMBER_INTERVAL = 10;
export const MAX_CUSTOM_DAYS = 1_000_000;

const MONDAY = 1;
const TRUE_GROUP: GroupKey = { key: 'true', label: () => translate('core.view_rows.yes'), sort: 0 };
const FALSE_GROUP: GroupKey = { key: 'false', label: () => translate('core.view_rows.no'), sort: 1 };

export function boolean_group_key(value: unknown): GroupKey | null {
  if (is_one_of([true, 'true', 1, '1'], value)) return TRUE_GROUP;
  return is_one_of([false, 'false', 0, '0'], value) ? FALSE_GROUP : null;
}

export function number_group_key(value: unknown, interval: number | null): GroupKey | null {
  const number = parse_finite_number(value);
  if (number === null) return null;
  const width = positive_or(interval, DEFAULT_NUMBER_INTERVAL);
  // In binary arithmetic 0.3 / 0.1 is just below 3, and 3 * 0.1 just above 0.3.
  const exact = Number.isInteger(width) ? Number : without_rounding_error;
  const start = exact(Math.floor(exact(number / width)) * width);
  return { key: `N${start}`, label: () => `${start} – ${exact(start + width)}`, sort: start };
}

export function relation_group_key(value: unknown): GroupKey | null {
  const text = value_text(value);
  return text.trim() === '' ? null : { key: text, label: () => text, sort: 0 };
}

export function date_group_key(
  value: unknown,
  grain: GroupGrain,
  custom_days: number | null,
  day_label: DayLabel = day_group_label,
): GroupKey | null {
  const day = parse_calendar_date(value);
  if (!day) return null;
  const { year, month } = day;
  const ms = day_start_ms(day);

  switch (grain) {
    case 'day':
      return { key: `D${ms}`, label: () => day_label(ms), sort: ms };
    case 'week': {
      const monday = week_start_ms(ms, MONDAY);
      const label = () => translate('core.view_rows.week_of', { date: day_label(monday) });
      return { key: `W${monday}`, label, sort: monday };
    }
    case 'month':
      return { key: `${year}-${two_digits(month)}`, label: () => month_group_label(ms), sort: year * 12 + month };
    case 'quarter': {
      const quarter = Math.ceil(month / 3);
      // As a number the year would be written "2 024".
      const label = () => translate('core.view_rows.quarter', { quarter, year: String(year) });
      return { key: `${year}-Q${quarter}`, label, sort: year * 4 + quarter };
    }
    case 'year':
      return { key: String(year), label: () => String(year), sort: year };
    case 'custom': {
      const span = Math.ceil(Math.min(positive_or(custom_days, DEFAULT_CUSTOM_DAYS), MAX_CUSTOM_DAYS) * MS_PER_DAY);
      const start = Math.floor(ms / span) * span;
      const label = () => translate('core.view_rows.starting_from', { date: day_label(start) });
      return { key: `C${start}`, label, sort: start };
    }
  }
}

/** "4 mars 2024", "1er avril 2024". */
export function day_group_label(ms: number): string {
  return format_date(ms, { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' });
}

/** "Mars 2024". */
export function month_group_label(ms: number): string {
  const label = format_date(ms, { month: 'long', year: 'numeric', timeZone: 'UTC' });
  return capitalized(label);
}

function positive_or(interval: number | null, fallback: number): number {
  return is_finite_number(interval) && interval > 0 ? interval : fallback;
}

function without_rounding_error(number: number): number {
  return Number(number.toPrecision(15));
}
