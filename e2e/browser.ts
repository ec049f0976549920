import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { open_chromium_host } from '#main/host/chromium/host.ts';
import { initialiser_application } from '#main/start.ts';
import { find_chromium } from '../scripts/chromium.mjs';
import { at_the_end } from './at-the-end.ts';

/** For a click or a loading, while every journey runs at once on a slow machine. */
const ACTION_PATIENCE_MS = 60_000;

let browser: Promise<Browser> | undefined;

/** An isolated browser context, for one user. It is closed after the test, or its pages would slow down the next ones. */
export async function open_browser(): Promise<BrowserContext> {
  browser ??= launch();
  const context = await (await browser).newContext({ locale: 'fr-FR', viewport: { width: 1280, height: 800 } });
  onTestFinished(() => context.close());
  context.setDefaultTimeout(ACTION_PATIENCE_MS);
  return context;
}

function launch(): Promise<Browser> {
  const launched = chromium.launch({ executablePath: find_chromium() });
  at_the_end(async () => (await launched).close());
  return launched;
}

/** The application's own window, with the real main process behind it. */
export async function open_window(data_folder: string, page_url: string): Promise<BrowserContext> {
  const environment = { ZELU_DATA: data_folder, ZELU_PAGE_URL: page_url, ZELU_HEADLESS: '1' };
  const host = await open_chromium_host(environment, () => {});
  onTestFinished(() => host.browser_context.close());
  await initialiser_application(host);
  host.browser_context.setDefaultTimeout(ACTION_PATIENCE_MS);
  return host.browser_context;
}

/** Everything in the page's storage, as one string. */
export function stored_in_page(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const stored: unknown[] = [{ ...localStorage }, { ...sessionStorage }];
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        stored.push(await settled(database.transaction(store).objectStore(store).getAll()));
      }
      database.close();
    }
    return JSON.stringify(stored);

    function settled<T>(request: IDBRequest<T>): Promise<T> {
      return new Promise((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    }
  });
}
