const LARGEST = 0x7fffffff;
const BASE = 36;
/** Upper-case letters follow a full set of digits, so that modulo 36 they equal their lower-case letters. */
const DIGITS = 'abcdefghijklmnopqrstuvwxyz0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ';
/** Lower code points are ASCII or control characters, which are never encoded. */
const LOWEST_CODE_POINT = 0xa0;

/** Whether the part of a host label after "xn--" decodes to at least one character (RFC 3492). */
export function is_valid_punycode_label(encoded: string): boolean {
  const delimiter = encoded.lastIndexOf('-');
  let length = Math.max(delimiter, 0);
  let position = delimiter > 0 ? delimiter + 1 : 0;
  if (position === encoded.length) return false;

  let code_point = 128;
  let index = 0;
  let bias = 72;
  while (position < encoded.length) {
    const before = index;
    let weight = 1;
    for (let k = BASE; ; k += BASE) {
      const digit = digit_value(encoded[position]);
      position += 1;
      index += digit * weight;
      if (digit === -1 || index > LARGEST) return false;

      const threshold = Math.min(Math.max(k - bias, 1), 26);
      if (digit < threshold) break;
      weight *= BASE - threshold;
      if (weight > LARGEST) return false;
    }
    length += 1;
    bias = adapted_bias(index - before, length, before === 0);
    code_point += Math.floor(index / length);
    if (!is_encodable(code_point)) return false;
    index = (index % length) + 1;
  }
  return true;
}

export function has_invalid_punycode_label(host: string): boolean {
  return host
    .toLowerCase()
    .split('.')
    .some((label) => label.startsWith('xn--') && !is_valid_punycode_label(label.slice(4)));
}

/** Returns -1 for a non-digit or the end of the text. */
function digit_value(character: string | undefined): number {
  return character === undefined ? -1 : DIGITS.indexOf(character) % BASE;
}

function is_encodable(code_point: number): boolean {
  const is_surrogate = code_point >= 0xd800 && code_point <= 0xdfff;
  return code_point >= LOWEST_CODE_POINT && code_point <= 0x10ffff && !is_surrogate;
}

function adapted_bias(distance: number, length: number, is_first: boolean): number {
  let delta = Math.floor(distance / (is_first ? 700 : 2));
  delta += Math.floor(delta / length);
  let k = 0;
  while (delta > 455) {
    delta = Math.floor(delta / 35);
    k += BASE;
  }
  return k + Math.floor((BASE * delta) / (delta + 38));
}
