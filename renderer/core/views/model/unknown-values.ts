const MAX_TEXT_DEPTH = 16;
const DECIMAL_NUMBER = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

export function is_record(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function is_list(value: unknown): value is readonly unknown[] {
  return Array.isArray(value);
}

export function is_text_list(value: unknown): value is readonly string[] {
  return is_list(value) && value.every((item) => typeof item === 'string');
}

export function is_finite_number(value: unknown): value is number {
  return Number.isFinite(value);
}

export function is_one_of<Choice>(choices: readonly Choice[], value: unknown): value is Choice {
  return choices.some((choice) => choice === value);
}

/** Looks a key up without finding inherited members such as "constructor". */
export function own_entry<Value>(table: Readonly<Record<string, Value>> | undefined, key: string): Value | undefined {
  return table && Object.hasOwn(table, key) ? table[key] : undefined;
}

/** The text of any value: a list's items joined by commas, a record's values by spaces. Unlike `String`, it never throws. */
export function value_text(value: unknown, depth = 0): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean' || typeof value === 'bigint') return String(value);
  if (depth >= MAX_TEXT_DEPTH) return '';
  if (is_list(value)) return value.map((item) => value_text(item, depth + 1)).join(',');
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString();
  if (!is_record(value)) return '';
  return Object.values(value)
    .map((member) => value_text(member, depth + 1))
    .filter((text) => text !== '')
    .join(' ');
}

/** The text of each item of a list; any other value has none. */
export function text_values(value: unknown): string[] {
  return is_list(value) ? value.map((item) => value_text(item)) : [];
}

export function text_or_null(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function trim_or_null(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null;
}

/** Null, white space only, or an empty list. Zero and false are values. */
export function is_blank_value(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() === '';
  return value === null || value === undefined || (is_list(value) && value.length === 0);
}

/** Whether a form holds something else than at first. Blank values are all the same. */
export function has_changes(values: object, initial: object = {}): boolean {
  const compared = (value: unknown) => JSON.stringify(is_blank_value(value) ? null : value);
  const before = new Map<string, unknown>(Object.entries(initial));
  return Object.entries(values).some(([key, value]) => compared(value) !== compared(before.get(key)));
}

/** A finite number, or a text that is wholly one. A decimal comma is not accepted. */
export function parse_finite_number(value: unknown): number | null {
  const number = typeof value === 'string' && DECIMAL_NUMBER.test(value.trim()) ? Number(value) : value;
  return is_finite_number(number) ? number : null;
}

/** Like `parse_finite_number`, but with the decimal comma that people type into a filter. */
export function to_filter_number(value: unknown): number | null {
  return parse_finite_number(typeof value === 'string' ? value.replace(',', '.') : value);
}
