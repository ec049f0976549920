/*
 * Simulates a freeze by moving the clock ahead of the timers, and checks that the limit starts
 * over.
 */
import { expect, test, vi } from 'vitest';
import { limit_time } from './limit-time.ts';

test('time during which the process was frozen doesn’t count', async () => {
  vi.useFakeTimers();
  const passed = vi.fn();
  limit_time(60_000, passed);
  // 75 s exceeds the 60 s limit plus its 5 s margin, so the first timer only begins another.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 75_000);
  vi.advanceTimersByTime(60_000);
  expect(passed).not.toHaveBeenCalled();
  clock.mockRestore();
  vi.advanceTimersByTime(60_000);
  expect(passed).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
