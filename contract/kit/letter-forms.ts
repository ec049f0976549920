/** "Élodie" → "Elodie". Ligatures such as "œ" are kept. */
export function without_accents(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '');
}

/** "mars" → "Mars" */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}
