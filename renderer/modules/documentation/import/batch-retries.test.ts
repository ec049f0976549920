/*
 * Pins down when a failed send is repeated, on a fake clock that starts at zero so that attempts
 * read as plain seconds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { send_with_extraction_retry } from './batch-retries.ts';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** Returns the seconds at which a send that always fails was attempted. */
async function attempts(code: string, details?: object, is_cancelled = () => false) {
  const seconds: number[] = [];
  async function attempt() {
    seconds.push(Date.now() / 1000);
    return { ok: false, error: { code, message: '', details } } as const;
  }
  // The timers must run alongside the send: awaited alone, it would wait forever on a clock that
  // nobody moves.
  const [result] = await Promise.all([
    send_with_extraction_retry(attempt, () => {}, is_cancelled),
    vi.runAllTimersAsync(),
  ]);
  return { seconds, result };
}

// A requested wait of 90 seconds is cut to 60.
test.each([
  ['network_error', undefined, [0, 2, 7]],
  ['service_busy', undefined, [0, 2, 7]],
  ['extraction_transient', { retry_after_ms: 90_000 }, [0, 60, 120]],
  ['invalid_input', undefined, [0]],
] as const)('what is answered %s is sent at the expected times', async (code, details, seconds) => {
  expect(await attempts(code, details)).toMatchObject({ seconds, result: { error: { code } } });
});

// The waits grow to 30 seconds; the last is cut to 23, from 577 to 600.
test('a busy extraction is tried for ten minutes', async () => {
  const { seconds } = await attempts('extraction_busy');
  expect([seconds.slice(0, 7), seconds.slice(-2)]).toEqual([
    [0, 2, 7, 17, 37, 67, 97],
    [577, 600],
  ]);
});

// The attempt at 37 would be followed by one at 67, but the wait ends at 41.
test('a cancellation ends a wait within a second', async () => {
  const { result } = await attempts('extraction_busy', undefined, () => Date.now() > 40_500);
  expect([result, Date.now()]).toEqual([undefined, 41_000]);
});
