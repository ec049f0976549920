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
