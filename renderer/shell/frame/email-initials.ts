/** "camille.durand@…" gives "CD", "secretariat@…" gives "SE". */
export function email_initials(email: string | null): string {
  // Normalizing joins a letter and its combining accent into one character, which the match below
  // would otherwise split apart.
  const [local_part = ''] = (email ?? '').normalize().split('@');
  const [first, second] = local_part.match(/[\p{L}\p{N}]+/gu)?.map((piece) => [...piece]) ?? [];
  if (!first) return '?';
  return (second ? [first[0], second[0]] : first.slice(0, 2)).join('').toLocaleUpperCase('fr');
}
