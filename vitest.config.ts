import { readdirSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { backend_for_components } from './e2e/component/backend-plugin.ts';
import metadata from './package.json' with { type: 'json' };
import { find_chromium } from './scripts/chromium.mjs';

/** Where the page's clients send their calls in Node; `act_as_page` leads them to a test's back end. */
const API_IN_NODE = 'https://api.test';

/**
 * Ends only what hangs, so no test has a limit of its own: the longest takes two minutes on two cores, and many times that
 * beside other work.
 */
const HANGING_MS = 900_000;
/** A test of a screen waits until its end for an element that is missing. One that is cut off may disturb its second attempt. */
const SCREEN_MS = 240_000;
const NODE_TIMEOUTS = { testTimeout: HANGING_MS, hookTimeout: HANGING_MS, expect: { poll: { timeout: 60_000 } } };

/**
 * Somebody waits for the tests that they named (`npm test -- <path>`) or watch: a screen's fault is then told within half
 * a minute. With all tests at once, the machine is too busy for such limits.
 */
const IS_AWAITED =
  !process.env.CI &&
  process.argv.slice(2).some((word, index, words) => !/^(?:-|run$)/.test(word) && words[index - 1] !== '--project');

// A function, because each project mutates the object that it is given.
const build_settings = (api_origin = '') => ({
  __API_ORIGIN__: JSON.stringify(api_origin),
  __PUBLIC_KEY__: JSON.stringify('zelu-local'),
  __MCP_ADDRESS__: JSON.stringify(''),
  __APP_VERSION__: JSON.stringify(metadata.version),
});

/** The libraries that the page's sources import. */
function page_libraries(): string[] {
  const names = readdirSync('renderer', { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name) && !name.endsWith('.test.ts'))
    .flatMap((name) => [
      ...readFileSync(`renderer/${name}`, 'utf8').matchAll(/^import (?!type).*?from '([^.#'][^']*)'/gms),
    ])
    .map(([, name = '']) => name)
    .filter((name) => !name.startsWith('vitest') && !name.startsWith('node:'));
  return [...new Set(names)].sort();
}

/**
 * The tests in Node that open a database: they import `e2e/test-data.ts`, directly or through other helpers of `e2e/`.
 * They run on both engines, so that no SQL newer than the server's creeps in.
 */
function database_tests(): string[] {
  const files_in = (folder: string) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => `${folder}/${name.replaceAll('\\', '/')}`);
  const imports = (path: string, helper: string) => readFileSync(path, 'utf8').includes(`/${basename(helper)}'`);

  const all_helpers = files_in('e2e').filter((path) => /(?<!\.test)\.ts$/.test(path));
  const helpers = new Set(['e2e/test-data.ts']);
  for (const helper of helpers) for (const path of all_helpers) if (imports(path, helper)) helpers.add(path);
  return ['backend', 'renderer']
    .flatMap(files_in)
    .filter((path) => path.endsWith('.test.ts') && [...helpers].some((helper) => imports(path, helper)));
}

// Tests in a browser get a second attempt: beside all the others, one can come across a delay that no person would. A
// fault fails both.
export default defineConfig({
  test: {
    // Read here for every project. The browser loads the whole runner before it answers, and a minute can be too short.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        define: build_settings(API_IN_NODE),
        test: {
          name: 'node',
          ...NODE_TIMEOUTS,
          setupFiles: ['./e2e/this-machine-only.mjs', './e2e/page-test-setup.ts'],
          sequence: { groupOrder: 0 },
          include: ['**/*.test.ts'],
          exclude: ['**/node_modules/**', 'dist/**', 'e2e/journeys/**', '**/*.postgres.test.ts'],
          pool: 'threads',
          globalSetup: './e2e/database-template.ts',
        },
      },
      {
        define: build_settings(API_IN_NODE),
        test: {
          name: 'postgres',
          ...NODE_TIMEOUTS,
          setupFiles: ['./e2e/this-machine-only.mjs', './e2e/page-test-setup.ts'],
          sequence: { groupOrder: 0 },
          include: [...database_tests(), 'backend/**/*.postgres.test.ts'],
          pool: 'threads',
          globalSetup: './e2e/postgres-setup.ts',
        },
      },
      {
        plugins: [react(), tailwindcss(), backend_for_components()],
        define: build_settings(),
        // A library found late would make the browser load the page again in the middle of a test.
        optimizeDeps: { include: page_libraries() },
        test: {
          name: 'browser',
          // Projects run one after the other, so that they don't compete for the processor.
          sequence: { groupOrder: 1 },
          include: ['renderer/**/*.test.tsx', 'e2e/component/*.test.tsx'],
          // The first test that needs the back end waits for it to start.
          testTimeout: IS_AWAITED ? 30_000 : SCREEN_MS,
          hookTimeout: SCREEN_MS,
          setupFiles: ['./scripts/browser-test-setup.ts', './e2e/second-attempts.ts'],
          retry: IS_AWAITED ? 0 : 1,
          // A second is too short on a machine that runs everything at once.
          expect: { poll: { timeout: IS_AWAITED ? 20_000 : 60_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: find_chromium() } }),
            instances: [{ browser: 'chromium' }],
            viewport: { width: 1280, height: 800 },
          },
        },
      },
      {
        define: build_settings(),
        test: {
          name: 'journeys',
          setupFiles: ['./e2e/this-machine-only.mjs', './e2e/second-attempts.ts'],
          retry: 1,
          sequence: { groupOrder: 2 },
          include: ['e2e/journeys/**/*.test.ts'],
          testTimeout: HANGING_MS,
          hookTimeout: HANGING_MS,
          expect: { poll: { timeout: 60_000 } },
          globalSetup: './e2e/database-template.ts',
        },
      },
    ],
  },
});
