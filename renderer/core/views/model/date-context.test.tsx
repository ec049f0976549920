import { afterEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useDateContext } from './date-context.ts';

afterEach(() => vi.useRealTimers());

test('today moves at midnight and when the window regains focus, and is the same object in between', async () => {
  vi.useFakeTimers({ now: new Date(2024, 2, 5, 23, 59), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const { result, act, unmount } = await renderHook(useDateContext);
  const focus = () => act(() => void window.dispatchEvent(new Event('focus')));
  const first = result.current;
  await focus();
  expect(result.current).toBe(first);

  await act(() => void vi.advanceTimersByTime(60_000));
  expect(result.current.today.day).toBe(6);

  vi.setSystemTime(new Date(2024, 2, 9, 8));
  await focus();
  expect(result.current.today.day).toBe(9);

  await unmount();
  expect(vi.getTimerCount()).toBe(0);
});
