import { z } from 'zod';

/** How a length is counted: UTF-16 units, code points ("characters"), or bytes of the UTF-8 text. */
export type LengthUnit = 'units' | 'characters' | 'bytes';

export type TextRule = {
  holds: (value: string) => boolean;
  /** Defaults to a generic message. */
  message?: string;
  /** Reported as `params.code`, for callers that compare codes and not sentences. */
  code?: string;
};

export type TextOptions = {
  min?: number;
  max?: number;
  unit?: LengthUnit;
  pattern?: RegExp;
  /** `trim` removes white space around the text before anything is tested; `lower` lower-cases it after that. */
  trim?: boolean;
  lower?: boolean;
  normalise?: (value: string) => string;
  rules?: TextRule[];
};

const UTF8 = new TextEncoder();

/** At most `max` code points. The test on units first keeps a huge text from being walked. */
export function within_char_limit(value: string, max: number): boolean {
  if (value.length > 2 * max) return false;
  if (value.length <= max) return true;
  return count_characters(value) <= max;
}

export function count_characters(value: string): number {
  let count = 0;
  for (const _ of value) count += 1;
  return count;
}

export function utf8_length(value: string): number {
  return UTF8.encode(value).length;
}

/** Truncates to at most `max` UTF-16 units without splitting a character. */
export function cut_text(value: string, max: number): string {
  return value.length > max ? value.slice(0, max).replace(/[\uD800-\uDBFF]$/, '') : value;
}

/** Without the plain spaces around it: other white space stays. A pattern would take hours on a long run of spaces. */
export function trim_spaces(value: string): string {
  let start = 0;
  let end = value.length;
  while (value[start] === ' ') start += 1;
  while (end > start && value[end - 1] === ' ') end -= 1;
  return value.slice(start, end);
}

function length_in(value: string, unit: LengthUnit): number {
  if (unit === 'units') return value.length;
  return unit === 'bytes' ? utf8_length(value) : count_characters(value);
}

/** Whether the text is longer than `max`; stops counting as soon as that is known. */
function is_too_long(value: string, max: number, unit: LengthUnit): boolean {
  if (unit === 'units') return value.length > max;
  if (unit === 'characters') return !within_char_limit(value, max);
  return value.length > max || (value.length * 3 > max && utf8_length(value) > max);
}

/**
 * A text field. Its checks run in a fixed order (normalisation, lengths, pattern, own rules) and stop at the first
 * one that fails, so a refused field always reports one issue.
 */
export function text(options: TextOptions = {}) {
  const { min = 0, max, unit = 'units', pattern, rules = [] } = options;
  let base = z.string();
  if (options.trim) base = base.trim();
  if (options.lower) base = base.toLowerCase();
  if (options.normalise) base = base.overwrite(options.normalise);

  const check = z.check<string>(({ value, issues }) => {
    const common = { input: value, continue: false } as const;
    if (max !== undefined && is_too_long(value, max, unit)) {
      issues.push({ ...common, code: 'too_big', origin: 'string', maximum: max, inclusive: true });
    } else if (min > 0 && value.length < min * 2 && length_in(value, unit) < min) {
      issues.push({ ...common, code: 'too_small', origin: 'string', minimum: min, inclusive: true });
    } else if (pattern && !pattern.test(value)) {
      issues.push({ ...common, code: 'invalid_format', format: 'regex', pattern: String(pattern) });
    } else {
      const broken = rules.find((rule) => !rule.holds(value));
      if (broken) issues.push({ ...common, code: 'custom', message: broken.message, params: params_of(broken.code) });
    }
  });
  check._zod.onattach.push(({ _zod }) => Object.assign(_zod.bag, published_limits(options)));
  return base.check(check);
}

/**
 * What `z.toJSONSchema` writes as `minLength`, `maxLength` and `pattern`. JSON Schema counts characters and knows no
 * flags, so the bounds in another unit are approximate, and a pattern that ignores case is left out.
 */
function published_limits({ min, max, pattern }: TextOptions) {
  return { minimum: min || undefined, maximum: max, patterns: pattern && !pattern.ignoreCase ? [pattern] : undefined };
}

const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/**
 * A name without the marks that turn the reading direction: one of them makes "annexe" and "fdp.exe" read "annexeexe.pdf".
 * They are dropped and not refused, since nobody sees them: names and numbers copied from a telephone often hold some.
 */
export const without_direction_marks = (name: string) => name.replace(DIRECTION_MARKS, '');

/** Not white space, nor a sign without a shape of its own: joiners, soft hyphens, fillers, the empty Braille cell. */
const VISIBLE_SIGN = /[^\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800\ufff9-\ufffb]/u;

export const is_visible = (name: string) => VISIBLE_SIGN.test(name);

/**
 * A short text as it is stored: without white space around it and marks of direction. It is empty if nobody could see it;
 * beside others, invisible signs stay, since emoji and several scripts need them.
 */
export const tidy_name = (name: string) => (is_visible(name) ? without_direction_marks(name).trim() : '');

/** A name, or another short text that somebody types. The bounds apply to its stored form, which is also the parsed value. */
export function trimmed_text(min: number, max: number, options: Omit<TextOptions, 'normalise'> = {}) {
  return text({ ...options, min, max, trim: true, normalise: tidy_name });
}

/**
 * A stored name in a list that is read or sent whole. One may date from when invisible names were accepted, and must not
 * keep people from the others.
 */
export const listed_name = (max: number) =>
  text({ min: 1, max, trim: true, normalise: (name) => without_direction_marks(name).trim() });

export function params_of(code: string | undefined): { code: string } | undefined {
  return code === undefined ? undefined : { code };
}
