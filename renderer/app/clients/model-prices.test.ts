import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { format_eur, format_unit_price, round_eur } from './euro-amounts.ts';
import type { ModelPrice } from './model-prices.ts';
import * as prices from './model-prices.ts';

beforeEach(() => prices.reset_price_list());
afterEach(() => set_locale('fr'));

const GRID: ModelPrice[] = [
  { provider: 'a', model: 'one', prompt_per_1m: 2, completion_per_1m: 4 },
  { provider: 'a', model: 'both', prompt_per_1m: 1, completion_per_1m: 1 },
  { provider: 'b', model: 'both', prompt_per_1m: 3, completion_per_1m: 3 },
];

test('the list is loaded once for everybody, again after a failure, and not at all once it was reset', async () => {
  const loader = vi.fn(async () => GRID).mockRejectedValueOnce(new Error('away'));
  await expect(prices.load_price_list(loader)).rejects.toThrow('away');
  await Promise.all([prices.load_price_list(loader), prices.load_price_list(loader)]);
  await prices.load_price_list(loader);
  expect([loader.mock.calls.length, prices.price_list_loaded()]).toEqual([2, true]);

  prices.reset_price_list();
  const late = prices.load_price_list(loader);
  prices.reset_price_list();
  await late;
  expect(prices.current_price_list()).toEqual([]);
  await prices.load_price_list(async () => []);
  expect(prices.price_list_loaded()).toBe(false);
});

test('a call costs what its provider asks; a model that two of them sell has no price by itself', async () => {
  expect(prices.call_cost('one', 1, 1)).toBeNull();
  await prices.load_price_list(async () => GRID);
  expect(prices.call_cost('one', 500_000, 250_000)).toEqual({ input_eur: 1, output_eur: 1, total_eur: 2 });
  expect(prices.call_cost('one', 0, 0, 'a')).toMatchObject({ total_eur: 0 });
  expect([prices.is_model_priced('both'), prices.is_model_priced('both', 'b')]).toEqual([false, true]);
  expect(prices.model_price('b', 'one')).toBeNull();
});

/** Spaces in amounts are of several kinds. */
const plain = (text: string) => text.replace(/\s/g, ' ');

test.each([
  [0.004, '< 0,01 €', '0,004 €'],
  [0.00004, '< 0,01 €', '< 0,0001 €'],
  [0, '0,00 €', '0,00 €'],
  [-0.001, '-0,00 €', '-0,001 €'],
  [1234.5678, '1 234,57 €', '1 234,5678 €'],
])('%d euros read %j in a summary and %j in a table', (amount, summary, cell) => {
  expect([plain(format_eur(amount)), plain(format_eur(amount, 'tableau'))]).toEqual([summary, cell]);
});

test('prices show the decimals that they need, and nothing is rounded away', () => {
  expect([0.001, 1.5, 0, 0.00001].map((price) => plain(format_unit_price(price)))).toEqual([
    '0,001 €',
    '1,50 €',
    '0,00 €',
    '0,0000 €',
  ]);
  expect([0.0000004, 1.2345674, null].map(round_eur)).toEqual([0.0000004, 1.234567, null]);
  set_locale('en');
  expect(format_eur(1.5)).toBe('€1.50');
});
