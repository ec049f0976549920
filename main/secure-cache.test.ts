/*
 * Tests encryption and decryption with an in-memory storage that flips the lowest bit of each
 * byte, so a second pass restores the text. The broken storage rejects its availability check,
 * which also shows the order of the checks: bad input must be reported before the storage is
 * asked.
 */
import { expect, test } from 'vitest';
import type { HostSecrets } from './host/types.ts';
import { decrypt, encrypt, MAX_CIPHER_CHARS, MAX_PLAINTEXT_BYTES } from './secure-cache.ts';

/** A fake secure storage with a trivial cipher. */
const STORAGE: HostSecrets = {
  is_available: async () => true,
  encrypt: async (text) => Buffer.from(Buffer.from(text).map((byte) => byte ^ 1)),
  decrypt: async (bytes) => Buffer.from(bytes.map((byte) => byte ^ 1)).toString(),
};
const BROKEN: HostSecrets = { ...STORAGE, is_available: () => Promise.reject(new Error('trousseau fermé')) };

test('a text of the largest size comes back unchanged', async () => {
  // "é" takes two bytes in UTF-8, so half as many characters fill the limit exactly.
  const text = 'é'.repeat(MAX_PLAINTEXT_BYTES / 2);
  const cipher = await encrypt(STORAGE, text);
  expect((await decrypt(STORAGE, cipher)) === text).toBe(true);
  expect(await decrypt(STORAGE, '')).toBe('');
});

test.each([
  [null, 'secure-cache: entrée encrypt invalide (string attendue)'],
  [`${'é'.repeat(MAX_PLAINTEXT_BYTES / 2)}a`, 'secure-cache: payload encrypt hors borne'],
  ['a', 'secure-cache: chiffrement indisponible'],
])('encryption refuses with its reason (%#)', async (text, message) => {
  await expect(encrypt(BROKEN, text)).rejects.toThrow(message);
});

/**
 * "AAA" fails on its length; the six texts after it have a valid length but fail the pattern. Only
 * "AA==" passes the input checks and gets as far as the storage.
 */
const REFUSED_CIPHERS: [unknown, string][] = [
  [7, 'secure-cache: entrée decrypt invalide (string attendue)'],
  ['A'.repeat(MAX_CIPHER_CHARS + 1), 'secure-cache: payload decrypt hors borne'],
  ...['AAA', 'AA=A', 'A===', 'AAAA====', 'AA-_', 'AAA ', 'AAA\n'].map((text): [unknown, string] => [
    text,
    'secure-cache: payload decrypt non base64 (rejeté)',
  ]),
  ['AA==', 'secure-cache: chiffrement indisponible'],
];
test.each(REFUSED_CIPHERS)('decryption refuses with its reason (%#)', async (text, message) => {
  await expect(decrypt(BROKEN, text)).rejects.toThrow(message);
});
