import { afterAll } from 'vitest';

const endings: (() => unknown)[] = [];

// Registered while the test file is being read: a hook that is added from inside another hook is never called.
afterAll(async () => {
  for (const end of endings.reverse()) await end();
});

/** Work to do when the test file is done, the latest first. */
export function at_the_end(end: () => unknown): void {
  endings.push(end);
}
