import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { reset_price_list, usePricingGridStatus } from './model-prices.ts';

test('screens that show costs ask for the prices once, and only while they need them', async () => {
  const price = { provider: 'a', model: 'one', prompt_per_1m: 2, completion_per_1m: 4 };
  const calls = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json([price]));
  const idle = await renderHook(() => usePricingGridStatus(false));
  const screens = [await renderHook(() => usePricingGridStatus()), await renderHook(() => usePricingGridStatus())];
  await expect.poll(() => screens.map(({ result }) => result.current)).toEqual(['ready', 'ready']);
  expect([calls.mock.calls.length, idle.result.current]).toEqual([1, 'pending']);

  reset_price_list();
  calls.mockRejectedValue(new TypeError('Failed to fetch'));
  const { result } = await renderHook(() => usePricingGridStatus());
  await expect.poll(() => result.current).toBe('unavailable');
});
