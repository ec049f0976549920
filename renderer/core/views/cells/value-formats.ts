/*
 * Turns a field's raw value into the string that a cell shows. `field_value_text` is the way in:
 * it answers missing values at once, then picks a branch by field type. Numbers pass on to
 * `format_field_number` and JSON to `json_preview_text`, while dates go to the shared model
 * helpers. Nothing is stored between calls.
 */
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { on_local_clock } from '../model/calendar-days.ts';
import { format_date_pattern, format_display_date } from '../model/date-patterns.ts';
import { format_date_precision, parse_date_precision, partial_date_text } from '../model/date-precision.ts';
import { format_number } from '../model/locale-formats.ts';
import type { DateDisplay, DatePattern, FieldDescriptor } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';
import { format_file_size, parse_record_ref } from './cell-rules.ts';

const JSON_PREVIEW_LENGTH = 80;
/** Under it, six decimals would show zero. */
const SMALLEST_PLAIN_QUANTITY = 0.0000005;
const SMALL_QUANTITY_FORMAT = { maximumSignificantDigits: 2 };
const QUANTITY_FORMAT = { maximumFractionDigits: 6 };

/** Undefined for a value that JSON cannot write, such as a cycle. */
function json_text(value: unknown): string | undefined {
  try {
    // A function or a symbol gives undefined here without throwing, so the caller's fallback to
    // `value_text` covers that case as well as the caught one.
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}

export function json_preview_text(value: unknown): string {
  const text = json_text(value) ?? value_text(value);
  // The ellipsis counts towards the limit: 81 characters become 79 plus "…", while 80 are shown
  // whole.
  return text.length > JSON_PREVIEW_LENGTH ? `${text.slice(0, JSON_PREVIEW_LENGTH - 1)}…` : text;
}

export function format_field_number(value: number, format: FieldDescriptor['numberFormat'] = 'quantity'): string {
  // NaN and the infinities skip every format, the currency and file size ones included.
  if (!Number.isFinite(value) || format === 'raw') return String(value);
  if (format === 'currency') return format_eur(value, 'tableau');
  if (format === 'file_size') {
    return format_file_size(value, [
      translate('core.field_cell.file_size_0'),
      translate('core.field_cell.file_size_1'),
      translate('core.field_cell.file_size_2'),
      translate('core.field_cell.file_size_3'),
    ]);
  }
  // Zero keeps the plain format. The absolute value lets -0.0000002 take the two-digit format too,
  // instead of being rounded away.
  const is_small = value !== 0 && Math.abs(value) < SMALLEST_PLAIN_QUANTITY;
  return format_number(value, is_small ? SMALL_QUANTITY_FORMAT : QUANTITY_FORMAT);
}

export type ValueTextOptions = Pick<FieldDescriptor, 'numberFormat' | 'localeDate' | 'datePrecision'> & {
  dateDisplay: DateDisplay;
  datePattern: DatePattern;
};

/** The text that a cell shows for one value of a type, in the current language. */
export function field_value_text(type: FieldDescriptor['type'], value: unknown, options: ValueTextOptions): string {
  // Must come before the switch: the boolean branch would otherwise show a missing value as "no".
  if (value === null || value === undefined) return '';
  const { dateDisplay, datePattern, numberFormat, localeDate, datePrecision } = options;
  switch (type) {
    case 'timestamp':
      return format_date_pattern(on_local_clock(value), datePattern, dateDisplay === 'datetime');
    case 'date': {
      // Keeps the day as written, without moving it to the local clock as a timestamp is:
      // '2024-03-01T23:30:00Z' stays '2024-03-01'.
      const day = value_text(value).slice(0, 10);
      const partial = partial_date_text(day, datePrecision);
      // A partial date wins over `localeDate`, which only matters for a full day.
      if (partial) return partial;
      return localeDate ? format_display_date(day, datePattern) : format_date_pattern(day, datePattern, false);
    }
    case 'date_precision': {
      const date = parse_date_precision(value);
      return date ? format_date_precision(date) : translate('core.field_cell.date_unavailable');
    }
    case 'boolean':
      return translate(value ? 'core.field_cell.boolean_yes' : 'core.field_cell.boolean_no');
    case 'jsonb':
      return json_preview_text(value);
    case 'record_ref': {
      const reference = parse_record_ref(value);
      return reference ? (reference.label ?? translate('core.field_cell.record_untitled')) : '';
    }
    case 'number':
      // A number that arrives as text is not parsed, so `numberFormat` has no effect on it.
      return typeof value === 'number' ? format_field_number(value, numberFormat) : value_text(value);
    default:
      return value_text(value);
  }
}
