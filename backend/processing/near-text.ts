import { createHash } from 'node:crypto';
import { without_accents } from '#contract/kit/letter-forms.ts';

/** Only the beginning of a text is compared, without case, accents, spacing and Markdown's escapes. */
const COMPARED_LENGTH = 4000;
/** Shorter texts can't be compared reliably: only one that differs by its layout alone is found. */
const LENGTH_MIN = 500;
const PIECE_LENGTH = 8;

/** Enough for texts with a fifth of their words changed to share a band more than 99 times in 100. */
const BANDS = 96;
const HASHES_IN_BAND = 3;

/**
 * Maps the share of common pieces to the similarity shown to users. One changed word spoils a dozen pieces, so the
 * share falls much faster than the resemblance does. Measured on French legal prose.
 */
const SCALE = [
  { share: 0, likeness: 0 },
  { share: 0.08, likeness: 0.45 }, // Unrelated texts stay below.
  { share: 0.2, likeness: 0.8 },
  { share: 0.3, likeness: 0.87 },
  { share: 0.4, likeness: 0.91 }, // 20 % of the words changed
  { share: 0.64, likeness: 0.95 }, // 10 %
  { share: 1, likeness: 1 },
];

/** The stored signature of a text, used to find near-duplicates. */
export type TextFingerprint = { prefixe: string; bandes: number[] };

/** Whether a fingerprint holds only the beginning of its text. */
export const is_beginning = (prefixe: string) => prefixe.length >= COMPARED_LENGTH;

export const is_short = (text: string) => text.length < LENGTH_MIN;

/** Returns undefined when there is no text. */
export function text_fingerprint(text: string): TextFingerprint | undefined {
  const prefixe = comparable(text);
  if (prefixe === '') return undefined;
  return { prefixe, bandes: is_short(prefixe) ? [whole_band(prefixe)] : bands_of(prefixe) };
}

/** The only band of a short text. Never change it either. */
const whole_band = (prefixe: string) => createHash('md5').update(prefixe).digest().readInt32BE();

/** Returns a function that gives the likeness of another beginning to this one, from 0 to 1. */
export function make_likeness(prefixe: string): (other: string) => number {
  const pieces = pieces_of(prefixe);
  return (other) => {
    const others = pieces_of(other);
    let common = 0;
    for (const piece of others) if (pieces.has(piece)) common += 1;
    // The same pieces in another order are not the same text.
    const most = other === prefixe ? 1 : LIKENESS_OF_DIFFERENT_MAX;
    return Math.min(likeness_of(common / (pieces.size + others.size - common)), most);
  };
}

const LIKENESS_OF_DIFFERENT_MAX = 0.999;

function likeness_of(share: number): number {
  const index = SCALE.findIndex((point) => point.share > share);
  const [below, above] = [SCALE[index - 1], SCALE[index]];
  if (!below || !above) return 1;
  return below.likeness + ((share - below.share) / (above.share - below.share)) * (above.likeness - below.likeness);
}

/** Normalises only twice the compared length: spaces and accents are never half of a text. */
function comparable(text: string): string {
  return without_accents(text.slice(0, 2 * COMPARED_LENGTH), 'NFKD')
    .replace(/[\s\\]+/g, '')
    .toLowerCase()
    .slice(0, COMPARED_LENGTH);
}

function pieces_of(prefixe: string): Set<string> {
  const pieces = new Set<string>();
  for (let start = 0; start + PIECE_LENGTH <= prefixe.length; start += 1) {
    pieces.add(prefixe.slice(start, start + PIECE_LENGTH));
  }
  return pieces;
}

/** One odd multiplier per hash function. Never change them: stored fingerprints depend on them. */
const MULTIPLIERS = Array.from(
  { length: BANDS * HASHES_IN_BAND },
  (_, index) => createHash('sha256').update(`${index}`).digest().readUInt32LE() | 1,
);

/**
 * Two texts have the same smallest piece in an order with a probability equal to their share of common pieces. Three
 * orders make a band: near texts have at least one band in common, others hardly ever.
 */
function bands_of(prefixe: string): number[] {
  const hashes = Int32Array.from(pieces_of(prefixe), (piece) => scatter(hash_of(piece)));
  const smallest = MULTIPLIERS.map((multiplier) => {
    let least = 0x7fffffff;
    for (let index = 0; index < hashes.length; index += 1) {
      const place = Math.imul(hashes[index] ?? 0, multiplier);
      if (place < least) least = place;
    }
    return least;
  });
  return Array.from({ length: BANDS }, (_, band) => {
    const start = band * HASHES_IN_BAND;
    return hash_of(`${band}:${smallest.slice(start, start + HASHES_IN_BAND).join()}`) | 0;
  });
}

function hash_of(text: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  }
  return hash >>> 0;
}

function scatter(value: number): number {
  const mixed = Math.imul(value ^ (value >>> 15), 0x2c1b3c6d);
  return (mixed ^ (mixed >>> 13)) >>> 0;
}
