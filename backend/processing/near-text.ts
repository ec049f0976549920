import { createHash } from 'node:crypto';

/** Only the beginning of a text is compared, without case, accents and spacing. */
const COMPARED_LENGTH = 4000;
/** A shorter text says too little to be told from others. */
const LENGTH_MIN = 500;
const PIECE_LENGTH = 8;

const BANDS = 21;
const HASHES_IN_BAND = 3;

/** What is kept of a text, to find those that are nearly the same. */
export type TextFingerprint = { prefixe: string; bandes: number[] };

/** Nothing when the text is too short. */
export function text_fingerprint(text: string): TextFingerprint | undefined {
  const prefixe = comparable(text);
  return prefixe.length < LENGTH_MIN ? undefined : { prefixe, bandes: bands_of(prefixe) };
}

/** From 0 to 1: how many of the pieces of both beginnings stand in each of them. */
export function make_likeness(prefixe: string): (other: string) => number {
  const pieces = pieces_of(prefixe);
  return (other) => {
    const others = pieces_of(other);
    let common = 0;
    for (const piece of others) if (pieces.has(piece)) common += 1;
    return common / (pieces.size + others.size - common);
  };
}

/** Twice the length is enough to begin with: spaces and accents are never half of a text. */
function comparable(text: string): string {
  const beginning = text.slice(0, 2 * COMPARED_LENGTH).normalize('NFKD');
  return beginning
    .replace(/[\p{M}\s]+/gu, '')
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

/** Odd numbers, each of which orders the pieces differently. Fixed for good: stored fingerprints are compared. */
const MULTIPLIERS = Array.from(
  { length: BANDS * HASHES_IN_BAND },
  (_, index) => createHash('sha256').update(`${index}`).digest().readUInt32LE() | 1,
);

/**
 * Two texts have the same smallest piece in an order with the probability of their likeness. Three orders make a band:
 * likely texts share at least one of the 21, others hardly ever.
 */
function bands_of(prefixe: string): number[] {
  const smallest = new Uint32Array(MULTIPLIERS.length).fill(0xffffffff);
  for (const piece of pieces_of(prefixe)) {
    const hash = hash_of(piece);
    for (let index = 0; index < smallest.length; index += 1) {
      const place = scatter(Math.imul(hash, MULTIPLIERS[index] ?? 1));
      if (place < (smallest[index] ?? 0)) smallest[index] = place;
    }
  }
  return Array.from({ length: BANDS }, (_, band) => {
    const start = band * HASHES_IN_BAND;
    return hash_of(`${band}:${smallest.subarray(start, start + HASHES_IN_BAND).join()}`) | 0;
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
