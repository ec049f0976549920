import type { Cell } from '../lines.ts';

/** What counts as a figure in a table. */

const UNIT = /(?:EUR|CR|DB|[CD]|h(?: ?\d\d)?|j|m²|kg|km|p\.?|ans?|mois)[^\p{L}\d]*$/u;
const DATE = /^(?:\d\d?[/.-]\d\d?[/.-])?(?:19|20)\d\d$/;
/** A figure by itself, perhaps with a unit, such as columns of values hold. Years and dates are names of columns too. */
export const is_value = ({ text }: Pick<Cell, 'text'>) =>
  text.length < 40 && /\d/.test(text) && !/\p{L}/u.test(text.replace(UNIT, '')) && !DATE.test(text);

/** By itself it is the sign of the next figure, or says that there is none. */
export const FIGURE_SIGN = /^[-–−+]$/;

/** An amount, or the sign that there is none. */
const ENDS_AMOUNT = /(?:\d,\d\d(?: ?€)?|^[-–−] *€) *$/;
const BEGINS_FIGURE = /^[-–−(+]?(?:\d|$)/;
/** Whether the text after an amount must be another figure, or its sign, however close it stands. */
export const is_next_figure = (before: string, after: string) =>
  ENDS_AMOUNT.test(before) && BEGINS_FIGURE.test(after.trim());

const AMOUNT = /^\d[\d\s]*,\d\d(?!\d)[^\p{L}]*$/u;
/** Whether the sign may be that of another column, and say that there is none. */
export const is_amount_after_sign = (before: string, after: string) =>
  FIGURE_SIGN.test(before.trim()) && AMOUNT.test(after);

/** A figure that didn't fit in its column: "05/02/202" above "4", "205 236," above "19", "12" above "298,68", "98,68" above "€". */
export function join_figure(before: string, after: string): string | undefined {
  const is_date = /\b\d\d?\/\d\d?\/\d{0,3}$/.test(before) && /\/\d{4}$/.test(before + after);
  if (is_date || (/\d,$/.test(before) && /^\d\d(?: ?€)?$/.test(after))) return before + after;
  const is_amount = /^[-–−+]?[1-9]\d{0,2}(?: \d{3})*$/.test(before) && /^\d{3}(?: \d{3})*,\d\d(?: ?€)?$/.test(after);
  return is_amount || (/\d$/.test(before) && /^[€%]$/.test(after)) ? `${before} ${after}` : undefined;
}
