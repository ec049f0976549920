/*
 * Describes a day by its distance from today, or from the start of the current week or month, and
 * resolves it only when asked. Stored input goes through `parse_relative_date`, which relies on
 * `is_relative_date` for every check, so `resolve_relative_date` can do its arithmetic without
 * checking again. The result depends on the given context, not on a clock read here.
 */
import { translate } from '#renderer/i18n/translate.ts';
import { day_start_ms, day_text, days_in_month, utc_day, week_start_ms } from './calendar-days.ts';
import type { DateContext } from './date-context.ts';
import { intl_locales } from './locale-formats.ts';
import type { RelativeAnchor, RelativeDateValue, RelativeUnit } from './types.ts';
import { is_finite_number, is_one_of, is_record } from './unknown-values.ts';

export const RELATIVE_ANCHORS: readonly RelativeAnchor[] = ['today', 'week_start', 'month_start'];
export const RELATIVE_UNITS: readonly RelativeUnit[] = ['day', 'week', 'month'];

/** About a century in either direction. */
export const RELATIVE_OFFSET_LIMITS: Readonly<Record<RelativeUnit, number>> = { day: 36500, week: 5200, month: 1200 };

const UNIT_KEYS = {
  day: { one: 'core.relative_date.label_day_one', other: 'core.relative_date.label_day_other' },
  week: { one: 'core.relative_date.label_week_one', other: 'core.relative_date.label_week_other' },
  month: { one: 'core.relative_date.label_month_one', other: 'core.relative_date.label_month_other' },
} as const;

/** Seven days before today. */
export function default_relative_date(): RelativeDateValue {
  return { relative: { anchor: 'today', unit: 'day', offset: -7 } };
}

export function is_relative_date(value: unknown): value is RelativeDateValue {
  if (!is_record(value) || !is_record(value.relative)) return false;
  const { anchor, unit, offset } = value.relative;
  // The unit has to be checked before the last test, which uses it to look up the limit.
  return (
    is_one_of(RELATIVE_ANCHORS, anchor) &&
    is_one_of(RELATIVE_UNITS, unit) &&
    is_finite_number(offset) &&
    Number.isInteger(offset) &&
    Math.abs(offset) <= RELATIVE_OFFSET_LIMITS[unit]
  );
}

/** Reads a stored value. One without an anchor counts from today. */
export function parse_relative_date(value: unknown): RelativeDateValue | null {
  if (!is_record(value) || !is_record(value.relative)) return null;
  const { anchor = 'today', unit, offset } = value.relative;
  // Only these three members are copied, so anything else stored beside them is dropped.
  const candidate = { relative: { anchor, unit, offset } };
  return is_relative_date(candidate) ? candidate : null;
}

export function clone_relative_date(value: RelativeDateValue): RelativeDateValue {
  return { relative: { ...value.relative } };
}

/** The day as "YYYY-MM-DD". Computed in UTC, so that a change of daylight saving time moves no day. */
export function resolve_relative_date({ relative }: RelativeDateValue, context: DateContext): string {
  const { anchor, unit, offset } = relative;
  let start = context.today;
  if (anchor === 'month_start') start = { ...start, day: 1 };
  if (anchor === 'week_start') start = utc_day(week_start_ms(day_start_ms(start), context.weekStart));

  // The day may leave its month here: the 3rd with an offset of -7 days gives day -4, which the
  // trip through milliseconds turns into a real date.
  if (unit !== 'month') {
    return day_text(utc_day(day_start_ms({ ...start, day: start.day + offset * (unit === 'week' ? 7 : 1) })));
  }
  // The target month is found from its first day, then the day is capped. From 31 March 2024, an
  // offset of -1 gives 29 February and does not spill into March.
  const { year, month } = utc_day(day_start_ms({ year: start.year, month: start.month + offset, day: 1 }));
  return day_text({ year, month, day: Math.min(start.day, days_in_month(year, month)) });
}

/** The words after the number of a relative date: "jours avant". */
export function relative_date_label(unit: RelativeUnit, sign: number, count: number): string {
  // The count only selects the form and is not part of the text. Plural categories other than
  // "one" share the second key.
  const form = new Intl.PluralRules(intl_locales()).select(count) === 'one' ? 'one' : 'other';
  const direction = sign < 0 ? 'core.relative_date.direction_before' : 'core.relative_date.direction_after';
  return `${translate(UNIT_KEYS[unit][form])} ${translate(direction)}`;
}
