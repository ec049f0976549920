/*
 * Exercises how `pasted_key` trims and refuses keys.
 */
import { expect, test } from 'vitest';
import { pasted_key } from './pasted-key.ts';

test('white space around a pasted key is dropped', () => expect(pasted_key(' sk-1\r\n', 'La clé')).toBe('sk-1'));

// The lone space is truthy, so it throws instead of giving null.
test.each(['sk\n1', 'sk-1\u200b', 'sk–1', ' '])('the key %j is refused', (key) => {
  expect(() => pasted_key(key, 'La clé')).toThrow('copiez-la de nouveau');
});
