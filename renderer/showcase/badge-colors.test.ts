import { expect, test } from 'vitest';
import { derive_badge_colors } from './badge-colors.ts';

test.each([
  ['oklch(0.962 0.002 96.0)', { fond: '#f3f2f1', bordure: '#d2d2ce', texte: '#63615a' }, 5.54],
  ['oklch(0.600 0.003 96.0)', { texte: '#000000' }, 5.32],
  ['oklch(0.550 0.170 262.0)', { texte: '#ffffff' }, 5],
  ['oklch(0.950 0.190 105.0)', { fond: '#fff464', texte: '#686200' }, 5.51],
  ['oklch(0.280 0.040 145.0)', { bordure: '#17501d', texte: '#5eb262' }, 5.51],
])('the colours of a badge on %s', (background, colors, contrast) => {
  expect(derive_badge_colors(background)).toMatchObject({ ...colors, contraste: expect.closeTo(contrast, 2) });
});

test.each([
  [' #ABC ', '#aabbcc'],
  ['rgba(170, 187, 204, 0.5)', '#aabbcc'],
  ['OKLCH(95% 0.19 105deg / 50%)', '#fff464'],
  ['red', undefined],
  ['#abcd', undefined],
  ['oklch(0.1.2 0 0)', undefined],
  ['', undefined],
])('%j is read as %s', (text, fond) => expect(derive_badge_colors(text)?.fond).toBe(fond));
