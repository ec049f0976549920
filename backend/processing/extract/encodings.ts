import { Unreadable } from './outcomes.ts';

const SAMPLE_LENGTH = 4096;
/** A text with a larger share of control characters is some other kind of file. */
const CONTROLS_MAX_SHARE = 0.03;
/** All but tab, line feed, form feed and carriage return. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
export const CONTROLS = /[\0-\x08\x0b\x0e-\x1f]/g;

/** Decodes a text file: by its byte order mark, else as UTF-8 if it is that, else as declared, else as Windows-1252. */
export function decode_text(bytes: Uint8Array, declared?: string): string {
  const wide = utf16_order(bytes);
  const text = wide ? decode(bytes, wide) : decode_narrow(bytes, declared);
  const sample = text.slice(0, SAMPLE_LENGTH);
  const controls = sample.match(CONTROLS)?.length ?? 0;
  if (controls > Math.max(2, CONTROLS_MAX_SHARE * sample.length)) throw new Unreadable('mislabelled');
  return text.replaceAll('\0', '');
}

/** Removes what the database cannot store or nobody can read: control characters and halves of surrogate pairs. */
export const storable = (text: string) => text.replace(CONTROLS, '').replace(/\p{Cs}/gu, '\ufffd');

function utf16_order(bytes: Uint8Array): string | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le';
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  // Without a mark, every other byte of a Latin text is zero.
  const sample = bytes.subarray(0, SAMPLE_LENGTH);
  const zeros = (parity: number) => sample.filter((byte, index) => byte === 0 && index % 2 === parity).length;
  if (zeros(1) > 0.4 * sample.length && zeros(0) < 0.05 * sample.length) return 'utf-16le';
  if (zeros(0) > 0.4 * sample.length && zeros(1) < 0.05 * sample.length) return 'utf-16be';
  return undefined;
}

function decode_narrow(bytes: Uint8Array, declared = ''): string {
  const text = decode(bytes, 'utf-8');
  if (!text.includes('\ufffd')) return text;
  // One damaged byte must not turn every accent of a UTF-8 text into two characters.
  const sample = text.slice(0, 64 * SAMPLE_LENGTH);
  const broken = sample.match(/\ufffd/g)?.length ?? 0;
  const sound = sample.match(/[\u0080-\ufffc]/g)?.length ?? 0;
  if (sound > broken) return text;
  return decode(bytes, is_single_byte_label(declared) ? declared : 'windows-1252');
}

function is_single_byte_label(label: string): boolean {
  try {
    return !new TextDecoder(label).encoding.startsWith('utf');
  } catch {
    return false;
  }
}

/** As a stream: otherwise some versions of Node read Windows-1252 as Latin-1, which loses €, œ and ’. */
function decode(bytes: Uint8Array, encoding: string): string {
  const decoder = new TextDecoder(encoding);
  return decoder.decode(bytes, { stream: encoding !== 'utf-8' }) + decoder.decode();
}
