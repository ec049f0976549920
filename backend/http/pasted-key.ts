import { refuse } from './refusals.ts';

/** A stored key is sent to the address that it was given for, and to no other: a changed one asks for the key again. */
export function same_address(one: string, other: string): boolean {
  const written = (address: string) =>
    URL.canParse(address) ? new URL(address).href.replace(/(?<!\/)\/+$/, '') : address;
  return written(one) === written(other);
}

/**
 * Returns a key for another service without the white space that pasting leaves around it; null if none was given.
 * Refuses one that can't travel in an HTTP header. `name` begins the sentence: "La clé".
 */
export function pasted_key(given: string | null | undefined, name: string): string | null {
  if (!given) return null;
  const key = given.trim();
  if (/^[\x20-\x7e]+$/.test(key)) return key;
  const sentence = `${name} contient un saut de ligne, un caractère invisible ou un accent : copiez-la de nouveau.`;
  throw refuse('refus_metier', sentence);
}
