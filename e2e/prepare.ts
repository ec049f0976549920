import { beforeAll, beforeEach } from 'vitest';

/**
 * Prepares what the tests of a file share, and prepares it anew for the second attempt of a test, which must not find
 * what the first one left.
 */
export function prepare(set_up: () => Promise<unknown>): void {
  beforeAll(async () => void (await set_up()));
  beforeEach(async ({ task }) => {
    if (task.result?.retryCount) await set_up();
  });
}
