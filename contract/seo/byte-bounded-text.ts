import { type TextOptions, text, utf8_length, without_direction_marks } from '#contract/kit/text-limits.ts';

/** A text of at most `max` UTF-16 units and at most `max` bytes. The byte-limit error names `field`. */
export function byte_bounded_text(field: string, max: number, options: Pick<TextOptions, 'trim' | 'min'> = {}) {
  const fits = {
    holds: (value: string) => utf8_length(value) <= max,
    message: `${field} dépasse ${max} octets (UTF-8)`,
  };
  return text({ ...options, max, rules: [fits], normalise: without_direction_marks });
}
