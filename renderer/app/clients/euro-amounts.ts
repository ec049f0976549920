import { get_locale } from '#renderer/i18n/locale.ts';

const EUR_SUMMARY_DECIMALS = 2;
const EUR_TABLE_MAX_DECIMALS = 4;
const EUR_SMALL_AMOUNT = 0.01;
const EUR_ROUNDING_DECIMALS = 6;

/** "synthese": two decimals, for summaries. "tableau": two to four, for table cells. */
export type EuroMode = 'synthese' | 'tableau';

const SMALLEST_SHOWN: Record<EuroMode, number> = { synthese: EUR_SMALL_AMOUNT, tableau: 0.0001 };

/** Creating a format costs far more than using one, and a table formats an amount in every row. */
const formats = new Map<string, Intl.NumberFormat>();

function euros(amount: number, minimumFractionDigits: number, maximumFractionDigits: number): string {
  const key = `${get_locale()}:${minimumFractionDigits}:${maximumFractionDigits}`;
  const options = { style: 'currency', currency: 'EUR', minimumFractionDigits, maximumFractionDigits } as const;
  const format = formats.get(key) ?? new Intl.NumberFormat(get_locale(), options);
  formats.set(key, format);
  return format.format(amount);
}

/** An amount too small to display reads "< 0,01 €", not zero. */
export function format_eur(amount: number, mode: EuroMode = 'synthese'): string {
  const decimals = mode === 'tableau' ? EUR_TABLE_MAX_DECIMALS : EUR_SUMMARY_DECIMALS;
  const threshold = SMALLEST_SHOWN[mode];
  if (amount > 0 && amount < threshold) return `< ${euros(threshold, EUR_SUMMARY_DECIMALS, decimals)}`;
  return euros(amount, EUR_SUMMARY_DECIMALS, decimals);
}

/** A price per million tokens, with as many decimals as it takes to see it, four at most. */
export function format_unit_price(amount: number): string {
  let decimals = EUR_SUMMARY_DECIMALS;
  while (decimals < EUR_TABLE_MAX_DECIMALS && amount !== 0 && Number(amount.toFixed(decimals)) === 0) decimals += 1;
  return euros(amount, decimals, decimals);
}

/** Rounds to a millionth of a euro; an amount that would round to zero is kept as it is. */
export function round_eur(amount: number | null): number | null {
  if (amount === null) return null;
  const unit = 10 ** EUR_ROUNDING_DECIMALS;
  return Math.round(amount * unit) / unit || amount;
}
