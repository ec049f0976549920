import { afterAll } from 'vitest';

const endings: (() => unknown)[] = [];

// Registered at import time: a hook added from inside another hook is never called.
afterAll(async () => {
  for (const end of endings.reverse()) await end();
});

/** Registers a clean-up for the end of the test file. They run in reverse order. */
export function at_the_end(end: () => unknown): void {
  endings.push(end);
}
