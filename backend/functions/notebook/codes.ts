import { normalised_text } from '../../database/normalised-text.ts';

const LENGTH_MAX = 48;

/**
 * The code of a column, derived from its label and never changed. Letters and underscores only: list queries accept no
 * field code with a digit.
 */
export const field_code = (label: string, taken: readonly string[]) =>
  free_code(normalised_text(label).replace(/[^a-z]+/g, '_'), 'champ', [...taken, 'id', 'created_at', 'updated_at']);

/** The code of a list or of one of its values, which may hold digits. */
export const list_code = (label: string, taken: readonly string[]) =>
  free_code(normalised_text(label).replace(/[^a-z0-9]+/g, '_'), 'valeur', taken);

/** The prefix keeps the firm's tables apart from those that the modules declare. */
export const table_code = (label: string, taken: readonly string[]) =>
  `firm.${free_code(
    normalised_text(label).replace(/[^a-z]+/g, '_'),
    'table',
    taken.map((code) => code.replace('firm.', '')),
  )}`;

function free_code(text: string, unnamed: string, taken: readonly string[]): string {
  // bounded: LENGTH_MAX characters
  const wanted = text.slice(0, LENGTH_MAX).replace(/^_+|_+$/g, '') || unnamed;
  let code = wanted;
  for (let count = 1; taken.includes(code); count += 1) code = `${wanted}_${in_letters(count)}`;
  return code;
}

/** 1 → "b", 25 → "z", 26 → "ba". */
const in_letters = (count: number) =>
  [...count.toString(26)].map((digit) => String.fromCharCode(97 + Number.parseInt(digit, 26))).join('');
