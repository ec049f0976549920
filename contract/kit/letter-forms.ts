const MARKS = /\p{M}+/gu;

/**
 * "Élodie" → "Elodie". Ligatures such as "œ" are kept; "NFKD" also makes plain letters of variants such as "ﬁ" and "²".
 * Loose accents go first: Unicode's normalisation puts them in order, which takes minutes for a long run of them.
 */
export function without_accents(text: string, form: 'NFD' | 'NFKD' = 'NFD'): string {
  return text.replace(MARKS, '').normalize(form).replace(MARKS, '');
}

/** "mars" → "Mars" */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
