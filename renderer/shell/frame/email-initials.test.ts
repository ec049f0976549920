/*
 * Checks separated pieces, a single word, accents and repeated punctuation, and the question mark
 * for an empty or null address.
 */
import { expect, test } from 'vitest';
import { email_initials } from './email-initials.ts';

test.each([
  ['contact.cabinet@exemple.fr', 'CC'],
  ['secretariat@exemple.fr', 'SE'],
  ['é.bureau@exemple.fr', 'ÉB'],
  ['_accueil--juridique@exemple.fr', 'AJ'],
  ['@exemple.fr', '?'],
  [null, '?'],
])('%j is shown as %j', (email, initials) => expect(email_initials(email)).toBe(initials));
