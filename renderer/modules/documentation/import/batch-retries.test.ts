import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { send_with_extraction_retry } from './batch-retries.ts';
import type { ImportNature } from './file-checks.ts';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** Returns the seconds at which a send that always fails was attempted. */
async function attempts(nature: ImportNature, code: string, details?: object, is_cancelled = () => false) {
  const seconds: number[] = [];
  async function attempt() {
    seconds.push(Date.now() / 1000);
    return { ok: false, error: { code, message: '', details } } as const;
  }
  const [result] = await Promise.all([
    send_with_extraction_retry(nature, attempt, () => {}, is_cancelled),
    vi.runAllTimersAsync(),
  ]);
  return { seconds, result };
}

test.each([
  ['docx', 'network_error', undefined, [0, 2, 7]],
  ['pdf', 'extraction_transient', { retry_after_ms: 90_000 }, [0, 60, 120]],
  ['pdf', 'invalid_input', undefined, [0]],
  ['texte', 'extraction_busy', undefined, [0]],
] as const)('a %s answered %s is sent at the expected times', async (nature, code, details, seconds) => {
  expect(await attempts(nature, code, details)).toMatchObject({ seconds, result: { error: { code } } });
});

test('a busy extraction is tried for ten minutes', async () => {
  const { seconds } = await attempts('pdf', 'extraction_busy');
  expect([seconds.slice(0, 7), seconds.slice(-2)]).toEqual([
    [0, 2, 7, 17, 37, 67, 97],
    [577, 600],
  ]);
});

test('a cancellation ends a wait within a second', async () => {
  const { result } = await attempts('pdf', 'extraction_busy', undefined, () => Date.now() > 40_500);
  expect([result, Date.now()]).toEqual([undefined, 41_000]);
});
