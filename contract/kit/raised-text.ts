const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹';
const LOWERED = '₀₁₂₃₄₅₆₇₈₉';
/** Nothing but numbers, as note calls and exponents are. In brackets, a number can't be taken for another's digits. */
const NUMBERS = /^[\d\s.,;+−–-]*$/;
export const has_only_numbers = (text: string) => NUMBERS.test(text);

const set_digits = (text: string, digits: string) =>
  text.replace(/\d/g, (digit) => digits[Number(digit)] ?? digit).replace(/[-−–](?=[⁰¹²³⁴-⁹])/g, '⁻');

/** Raised type in plain text. As plain digits, a note call would change the number before it: "1 200¹ euros". */
export const raised_text = (text: string) => (has_only_numbers(text) ? set_digits(text, RAISED) : text);

export const lowered_text = (text: string) => (has_only_numbers(text) ? set_digits(text, LOWERED) : text);

/** Cents and fractions are set in raised type too: "12,⁵⁰ €", "³/4". They are part of a figure, and found by their plain digits. */
const PART_OF_FIGURE = /(?<=\d,)[⁰¹²³⁴-⁹]{2}(?=\s?(?:€|euros?\b|EUR\b|\||$))|(?<![^\s(])[⁰¹²³⁴-⁹]{1,2}(?=[/⁄]\d)/gm;
export const with_plain_figures = (text: string) =>
  // Few texts have any, and to look behind each letter takes time.
  /[⁰¹²³⁴-⁹]/.test(text)
    ? text.replace(PART_OF_FIGURE, (digits) => Array.from(digits, (digit) => RAISED.indexOf(digit)).join(''))
    : text;
