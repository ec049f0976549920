import { expect, test } from 'vitest';
import { is_same_paper } from './same-paper.ts';

const RECEIPT = `Je soussigné, M. Vasseur, déclare avoir reçu de Mme Sophie Lacombe la somme de 845,00 euros, au titre du
  loyer et des charges pour la période du 1er au 31 mars 2025, et lui en donne quittance. Fait à Toulouse. Vasseur`;

test.each([
  [
    true,
    'slips and lost words',
    { 'M. Vasseur': 'M. Vasseun', '1er au': 'ler', 'du\n  loyer': 'duloyer', charges: '' },
  ],
  [true, 'another reading of the signature', { 'Toulouse. Vasseur': 'Toulouse. Uhssem 7' }],
  [false, 'another month', { '31 mars': '30 avril' }],
  [false, 'a month with a short name', { 'mars 2025': 'mai 2025' }],
  [false, 'the same month of the next year', { '2025': '2026' }],
  [false, 'the next year, in words read as one', { 'mars 2025': 'mars2026' }],
  [false, 'another name', { 'Sophie Lacombe': 'Karim Benhaddou' }],
  [false, 'another amount', { '845,00': '1 230,00' }],
])('the same paper: %s, for %s', (expected, _what, changes) => {
  const other = Object.entries(changes).reduce((text, [from, to]) => text.replace(from, to), RECEIPT);
  expect(other).not.toBe(RECEIPT);
  expect([is_same_paper(RECEIPT, other), is_same_paper(other, RECEIPT)]).toEqual([expected, expected]);
});
