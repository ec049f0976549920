import { comparable } from '#contract/kit/letter-forms.ts';

/**
 * Normalises a text for comparison: no accents, case or punctuation, one space between words. Used for `label_norm` and
 * similar columns, and for the terms searched in them.
 */
export function normalised_text(text: string): string {
  return comparable(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
