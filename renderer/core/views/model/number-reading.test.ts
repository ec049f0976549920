import { expect, test } from 'vitest';
import { page_sources } from '../../../../scripts/class-names.ts';
import { field_unit, read_number, without_unit, write_number } from './number-reading.ts';

test.each<[number, string[]]>([
  [
    3000,
    [
      '3000',
      '3.000',
      '3 000',
      '3\u00A0000 €',
      "3'000",
      '3.000,00 euros',
      '3000,',
      'EUR 3000',
      '3 000 € HT',
      '3000€TTC.',
    ],
  ],
  [1218.75, ['1 218,75 €.', '1\u202F218,75', '1\u2009218.75', '1.218,75 € H.T.', '1218,750']],
  [5_000_000, ['5 000 000', '5.000.000,00 €', '5\u202F0000\u202F00']],
  [12.5, ['12,5', '12.5', '12.50', '12,50 eur']],
  [0.125, ['0.125', '0,125', ',125']],
  [-350, ['-350', '− 350,00 €', '– 350', '\u2011350', '(350,00)', '(350,00 €)', '(350) €']],
  [1.333, ['1,333']],
  [8, ['08', '8,00']],
  [0, ['0', '−0', '-0,00']],
])('%d is written as %j', (number, texts) => {
  expect(texts.map(read_number)).toEqual(texts.map(() => number));
});

test.each([
  ['another value', ['12h30', '12 %', '1,5 k€', '12/05', '1e5', '½', '٣٠٠', '$ 30', '€', '-', '— 350', '--3']],
  ['several numbers', ['12 34', '120\t500', '(1) 350,00 €', '(12)34', '1 350 2']],
  ['a post code or telephone number', ['01000', '0612345678', '06 12 34 56 78', '+33']],
  ['thousands, as English writes them', ['3,000', '12,500', '12,345 €', 'EUR 12,345', '1,234.56', '1,234,567']],
  ['badly parted', ['1.234.50', "1 234'567", '1 00', '1..2', '1,2,3']],
  ['more figures than a number keeps', ['9007199254740993', '12345678901234567890', '0,1234567890123456789']],
])('what may be %s is no number', (_, texts) => {
  expect(texts.filter((text) => read_number(text) !== undefined)).toEqual([]);
});

test.each<[string, string, number | undefined]>([
  ['Taux (%)', '20 %', 20],
  ['% détenu', '3.125 %', 3.125],
  ['Taux (%)', '− 4,150', -4.15],
  ['Évolution (%)', '1.250,5 %', 1250.5],
  ['Durée (h)', '7,5\u202FH', 7.5],
  ['Contenance (m²)', '1.250 m2', 1250],
  ['Montant (€)', '350 €', 350],
  ['Montant (2)', '42', 42],
  ['TVA 20 %', '20 %', undefined],
  ['Durée (h)', '7 h 30', undefined],
  ['Durée (h)', '20 %', undefined],
  ['Durée (h)', '12,345 h', undefined],
  ['Longueur (m)', '3 km', undefined],
  ['Montant (2)', '12 2', undefined],
  ['Budget (k€)', '350 k€', 350],
  ['Budget en k€', '350 000 €', undefined],
  ['Capital (en milliers d’euros)', '350 000 euros', undefined],
  ['Taux (%)', '20 €', undefined],
  ['Remise (% ou €)', '20 €', 20],
  ['Remise (% ou €)', '20 %', 20],
  ['Loyer (mois)', '850 €', 850],
  ['Solde (−)', '350 −', undefined],
  ['Montant HT', '45 € TTC', undefined],
  ['Total TTC (€)', '1 250 H.T.', undefined],
  ['Total HT (hors débours)', '45 € TTC', undefined],
  ['Montant HT (€)', '45 € HT', 45],
  ['Montant HT ou TTC', '45 TTC', 45],
  ['Budget HT (k€)', '350 k€', 350],
])('in the column “%s”, “%s” is %d', (label, text, number) => {
  expect(read_number(without_unit(text, field_unit({ label })))).toBe(number);
});

test('what a field shows is read again as the same number', () => {
  const sizes = Array.from({ length: 40 }, (_, power) => 10 ** (power - 15));
  const numbers = sizes.flatMap((size) => [size, 1.25 * size, 1.234 * size, 0.1 * 3 * size, Math.PI * size, -size / 7]);
  const shown = (number: number) => [write_number(number), write_number(number).replaceAll('\u202F', ' ')];
  expect(numbers.filter((number) => shown(number).some((text) => read_number(text) !== number))).toEqual([]);
});

test('no field is left to the browser’s own reading of numbers', () => {
  const browser_field = /<(?!LiveInput\b)\w+\b[^<]*\stype=["'{\s]*number\b|input_?type\W+number\b/i;
  const fields = page_sources().filter(({ text }) => browser_field.test(text));
  expect(fields.map(({ path }) => path)).toEqual([]);
});
