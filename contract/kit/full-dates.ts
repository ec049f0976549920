/**
 * Whether a date starts with a year as people mean it. A browser's date field turns "04/03/26" into the year 0026, and
 * takes years of six digits.
 */
export function has_full_year(date: string): boolean {
  return /^[1-9]\d{3}(?!\d)/.test(date);
}

/** French writes "1er avril 2026" where `Intl` writes "1 avril 2026". */
export const with_ordinal_first = (french_date: string): string => french_date.replace(/^1 (?=\p{L}{3})/u, '1er ');

/** A day "YYYY-MM-DD" that exists: not 30 February, which JavaScript would roll over into March. */
export function is_full_date(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    /^\d{4}-\d{2}-\d{2}$/.test(value) &&
    has_full_year(value) &&
    new Date(`${value}T00:00Z`).toJSON()?.slice(0, 10) === value
  );
}
