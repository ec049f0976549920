/*
 * Checks the names in French and English: the note on a deduced country, and the way back to the
 * French name, or the bare code, when the platform has no answer.
 */
import { expect, test } from 'vitest';
import { country_display_name } from './country-options.ts';

test.each([
  ['FR', false, 'fr', 'France'],
  ['FR', true, 'fr', 'France (déduit du siège du fournisseur)'],
  ['EU', false, 'fr-CA', 'Union européenne (pays non précisé)'],
  ['JP', false, 'fr', 'JP'],
  ['JP', false, 'en', 'Japan'],
  ['DE', true, 'en', 'Germany (deduced from the provider headquarters)'],
  ['not a code', false, 'en', 'not a code'],
  ['FR', false, 'no_such_language!', 'France'],
])('country %j, deduced %j, in %j is %j', (code, deduced, locale, name) =>
  expect(country_display_name(code, deduced, locale)).toBe(name),
);
