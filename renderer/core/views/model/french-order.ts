/**
 * French order: case and accents are ignored, and digits compare as numbers.
 *
 * The platform's collator defines the order, but is too slow to call a million times for one long list. So each text
 * gets a key whose bytes compare exactly as the collator would compare the text. The collator itself ranks the
 * characters; a text with a character that has no known rank gets no key and is left to the collator.
 */

/** Characters that count as one letter or sign each. The digit stands for every number. */
const ALPHABET = '\t\n\r !"#$%&\'()*+,-./:;<=>?@[\\]^_`{|}~‘’“”«»–—€°§0abcdefghijklmnopqrstuvwxyz';
const LIGATURES = new Map([
  ['œ', 'oe'],
  ['æ', 'ae'],
  ['ß', 'ss'],
]);

/** Also keeps a number below 254 digits, where the collator would split it. */
const MAX_KEYED_LENGTH = 250;
const END_OF_KEY = 0;
const ZERO = 48;
const NINE = 57;
const NOT_LOOKED_UP = 0;
const UNKNOWN = -1;

let collator: Intl.Collator | undefined;
let ranked_alphabet: string[] | undefined;

/** By character code: its weight in the low byte and, for a ligature, the second letter's in the next. */
const weights_by_code = new Int16Array(0x10000);

export function compare_french(a: string, b: string): number {
  collator ??= new Intl.Collator('fr', { sensitivity: 'base', numeric: true });
  return collator.compare(a, b);
}

/** For each text of the list, its position in French order. Texts that compare equal share one. */
export function french_ranks(texts: readonly string[]): Uint32Array {
  const compare = text_comparator(texts);
  const order = texts.map((_, index) => index).sort(compare);

  const ranks = new Uint32Array(texts.length);
  let rank = 0;
  let previous: number | undefined;
  for (const index of order) {
    if (previous !== undefined && compare(previous, index) !== 0) rank += 1;
    ranks[index] = rank;
    previous = index;
  }
  return ranks;
}

/** Compares two texts of the list by their indexes. All keys share one buffer, each ending with a zero weight. */
function text_comparator(texts: readonly string[]): (a: number, b: number) => number {
  const keys = new Uint8Array(texts.reduce((size, text) => size + key_capacity(text), 0));
  let end = 0;
  const starts = texts.map((text) => {
    const start = end;
    const next = write_key(text, keys, start);
    if (next === UNKNOWN) return UNKNOWN;
    end = next;
    return start;
  });

  return (a, b) => {
    let left = starts[a] ?? UNKNOWN;
    let right = starts[b] ?? UNKNOWN;
    if (left === UNKNOWN || right === UNKNOWN) return compare_french(texts[a] ?? '', texts[b] ?? '');
    while (keys[left] === keys[right] && keys[left] !== END_OF_KEY) {
      left += 1;
      right += 1;
    }
    return (keys[left] ?? 0) - (keys[right] ?? 0);
  };
}

/** A lone digit takes three bytes, more than any other character. */
function key_capacity(text: string): number {
  return text.length > MAX_KEYED_LENGTH ? 0 : 3 * text.length + 1;
}

/** Returns the position after the key, or UNKNOWN when the text gets none. */
function write_key(text: string, keys: Uint8Array, start: number): number {
  if (text.length > MAX_KEYED_LENGTH) return UNKNOWN;
  let end = start;
  for (let index = 0; index < text.length; ) {
    const code = text.charCodeAt(index);
    const weights = character_weights(code);
    if (weights === UNKNOWN) return UNKNOWN;
    keys[end++] = weights & 0xff;
    if (weights > 0xff) keys[end++] = weights >> 8;
    if (!is_digit(code)) {
      index += 1;
      continue;
    }
    // A number is written as its length (never 0, which ends a key), then its digits, so that 9 precedes 10.
    while (index < text.length && text.charCodeAt(index) === ZERO) index += 1;
    const length_at = end++;
    while (index < text.length && is_digit(text.charCodeAt(index))) keys[end++] = text.charCodeAt(index++);
    keys[length_at] = end - length_at;
  }
  keys[end] = END_OF_KEY;
  return end + 1;
}

function is_digit(code: number): boolean {
  return code >= ZERO && code <= NINE;
}

function character_weights(code: number): number {
  if (weights_by_code[code] === NOT_LOOKED_UP) {
    weights_by_code[code] = is_digit(code) ? alphabet_weight('0') : letter_weights(String.fromCharCode(code));
  }
  return weights_by_code[code] ?? UNKNOWN;
}

/** "É" weighs as "e" and "œ" as "oe", provided that the collator agrees. */
function letter_weights(character: string): number {
  const bare = character.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
  const letters = LIGATURES.get(bare) ?? bare;
  if (!/^\D{1,2}$/.test(letters) || compare_french(character, letters) !== 0) return UNKNOWN;
  const [first = UNKNOWN, second = 0] = [...letters].map(alphabet_weight);
  return first === UNKNOWN || second === UNKNOWN ? UNKNOWN : first | (second << 8);
}

/** From 1 upwards, in the collator's order. */
function alphabet_weight(character: string): number {
  ranked_alphabet ??= [...ALPHABET].sort(compare_french);
  if (!ALPHABET.includes(character)) return UNKNOWN;
  return 1 + ranked_alphabet.findIndex((candidate) => compare_french(candidate, character) === 0);
}
