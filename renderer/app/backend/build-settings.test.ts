/*
 * Checks which back-end address follows from a build setting and a page origin, and that the
 * client loads even without one.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['https://api.exemple.fr', 'zelu://app', 'https://api.exemple.fr'],
  ['', 'http://127.0.0.1:54321', 'http://127.0.0.1:54321'],
  ['', 'zelu://app', ''],
  ['', 'file://', ''],
])('built for %j and opened at %j, the page starts with the back end %j', async (built_for, origin, expected) => {
  // The address is computed on import, so a cached module would keep the previous row's.
  vi.resetModules();
  vi.stubGlobal('__API_ORIGIN__', built_for);
  vi.stubGlobal('location', { origin });
  await import('./client.ts');
  expect((await import('./build-settings.ts')).API_ORIGIN).toBe(expected);
});
