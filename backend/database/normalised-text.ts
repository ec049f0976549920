import { without_accents } from '#contract/kit/letter-forms.ts';

/** Letters that Unicode does not split into a base letter and an accent. */
const LETTERS = new Map([
  ['œ', 'oe'],
  ['æ', 'ae'],
  ['ß', 'ss'],
  ['ø', 'o'],
  ['ł', 'l'],
  ['đ', 'd'],
]);

/**
 * Normalises a text for comparison: no accents, case or punctuation, one space between words. Used for `label_norm` and
 * similar columns, and for the terms searched in them.
 */
export function normalised_text(text: string): string {
  return without_accents(text, 'NFKD')
    .toLowerCase()
    .replace(/[œæßøłđ]/g, (letter) => LETTERS.get(letter) ?? letter)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
