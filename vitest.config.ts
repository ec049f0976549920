import { readdirSync, readFileSync } from 'node:fs';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { find_chromium } from './scripts/chromium.mjs';

// A function, because each project empties the object that it is given.
const build_settings = () => ({
  __API_ORIGIN__: JSON.stringify(''),
  __PUBLIC_KEY__: JSON.stringify('zelu-local'),
  __MCP_ADDRESS__: JSON.stringify(''),
  __APP_VERSION__: JSON.stringify('0.1.0'),
});

/** Those that the page's sources import. */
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

export default defineConfig({
  test: {
    projects: [
      {
        define: build_settings(),
        test: {
          name: 'node',
          sequence: { groupOrder: 0 },
          include: ['**/*.test.ts'],
          exclude: ['**/node_modules/**', 'dist/**', 'e2e/journeys/**'],
          pool: 'threads',
          globalSetup: './e2e/database-template.ts',
        },
      },
      {
        plugins: [react(), tailwindcss()],
        define: build_settings(),
        // A library found late would make the browser load the page again in the middle of a test.
        optimizeDeps: { include: page_libraries() },
        test: {
          name: 'browser',
          // One project after the other: they would only take the processor from each other.
          sequence: { groupOrder: 1 },
          include: ['renderer/**/*.test.tsx'],
          setupFiles: ['./scripts/browser-test-setup.ts'],
          // A second is too short on a machine that runs everything at once.
          expect: { poll: { timeout: 5000 } },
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
          sequence: { groupOrder: 2 },
          include: ['e2e/journeys/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          globalSetup: './e2e/database-template.ts',
        },
      },
    ],
  },
});
