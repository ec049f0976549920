import { normalised_text } from '../../database/normalised-text.ts';

export type DetectedDate = { date: string; precision: 'jour' | 'mois' | 'annee'; excerpt: string };

/** How much of "2024-03-12" a date of each precision gives. */
export const WRITTEN_LENGTHS = { annee: 4, mois: 7, jour: 10 };
const FIRST_YEAR = 1800;
export const MONTHS = 'janvier fevrier mars avril mai juin juillet aout septembre octobre novembre decembre'.split(' ');

/** A real day, from 1800 to the end of next year. */
export const is_plausible = (date: string) =>
  is_real_day(date) &&
  Number(date.slice(0, 4)) >= FIRST_YEAR &&
  Number(date.slice(0, 4)) <= new Date().getFullYear() + 1;

const is_real_day = (date: string) => new Date(`${date}T00:00Z`).toJSON()?.slice(0, 10) === date;

/** "1er mars 2024", "1/3/2024", "2024-03-01", "mars 2024", "2024" */
export function read_date(written: string): Omit<DetectedDate, 'excerpt'> | undefined {
  const parts = normalised_text(written)
    .replace(/^(?:1 ?er|premier)/, '1')
    .split(' ');
  const [year, month = '1', day = '1'] = /^\d{4}\D/.test(written) ? parts : parts.toReversed();
  const two_digits = (value: string | number) => String(value).padStart(2, '0');
  const date = `${year}-${two_digits(MONTHS.indexOf(month) + 1 || month)}-${two_digits(day)}`;
  const precision = parts.length === 3 ? 'jour' : parts.length === 2 ? 'mois' : 'annee';
  return is_real_day(date) ? { date, precision } : undefined;
}

const NUMBERS = 'un deux trois quatre cinq six sept huit neuf dix onze douze treize quatorze quinze seize'.split(' ');
const OTHERS: Record<string, number> = {
  et: 0,
  premier: 1,
  vingt: 20,
  trente: 30,
  quarante: 40,
  cinquante: 50,
  soixante: 60,
};

/** "vingt et un" → 21, "mil neuf cent quatre vingt dix huit" → 1998, "premier" → 1. A misread word gives no number. */
export function number_of(words: string): number {
  if (/^\d/.test(words)) return Number.parseInt(words, 10);
  return words.split(' ').reduce((sum, word) => {
    const singular = word.replace(/s$/, '');
    if (/^mil(?:le)?$/.test(word)) return (sum || 1) * 1000;
    if (singular === 'cent') return sum - (sum % 10) + (sum % 10 || 1) * 100;
    if (singular === 'vingt' && sum % 20 === 4) return sum + 76;
    return sum + (OTHERS[word] ?? (NUMBERS.indexOf(word) + 1 || Number.NaN));
  }, 0);
}
