/*
 * Checks the size label across its units and for a negative size, turning the locale's special
 * spaces into plain ones before comparing.
 */
import { expect, test } from 'vitest';
import { file_size_label } from './metadata-record.ts';

test.each([
  [999, '999 o'],
  [1000, '1 ko'],
  [1_234_567, '1,2 Mo'],
  [2e12, '2 000 Go'],
  [-1, 'taille inconnue'],
])('%d bytes read %j', (bytes, label) => expect(file_size_label(bytes).replace(/\s/g, ' ')).toBe(label));
