/*
 * Pins down what `redact_error_text` masks, what it leaves readable, and that it shortens the text
 * last.
 */
import { expect, test } from 'vitest';
import { redact_error_text } from './redact-error-text.ts';

// An address is masked only if it has a query, and a token only with its second dot. The "eyJ"
// match is case-sensitive, unlike the one for "bearer".
test.each([
  ['GET https://files.example/a.pdf?signature=abc failed', 'GET [masqué] failed'],
  ['see "https://files.example/a.pdf?x=1" or <http://b?y>', 'see "[masqué]" or <[masqué]>'],
  ['GET https://files.example/a.pdf failed, why?', 'GET https://files.example/a.pdf failed, why?'],
  ['authorization: bearer  abc.DEF~1+/=- refused', 'authorization: Bearer [masqué] refused'],
  ['token eyJhbGciOi.eyJzdWIi.c2ln_-x expired', 'token [masqué] expired'],
  ['token eyJhbGciOi.eyJzdWIi. expired', 'token [masqué] expired'],
  ['Bearer eyJhbGciOi.eyJzdWIi.c2ln', 'Bearer [masqué]'],
  ['https://a.example/?t=eyJhbGciOi.eyJzdWIi.c2ln', '[masqué]'],
  ['EYJhbGciOi.eyJzdWIi', 'EYJhbGciOi.eyJzdWIi'],
])('%j is shown as %j', (text, shown) => expect(redact_error_text(text)).toBe(shown));

test('the cut at 300 units comes after the masking', () => {
  const address = `https://files.example/?signature=${'a'.repeat(200)}`;
  // 291 characters, a space and the 8 of the mask make exactly 300, so nothing is cut. One more
  // "x" makes 301, and the closing bracket gives way to the ellipsis.
  const fitting = 'x'.repeat(291);
  expect(redact_error_text(`${fitting} ${address}`)).toBe(`${fitting} [masqué]`);
  expect(redact_error_text(`x${fitting} ${address}`)).toBe(`x${fitting} [masqué…`);
});
