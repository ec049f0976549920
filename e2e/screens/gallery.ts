import type { BrowserContext, Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { open_browser } from '../browser.ts';

export const PAGE_COUNT = 20;
const BACK_END_CALL = /\/(auth|rest|functions|storage)\/v1\//;
export const APPLICATION_ROOT = /\/app-root-[^/]*\.js$/;
export const DIALOG = ':is([role="dialog"], [role="alertdialog"]):not([data-side])';

/** A blank window. `faults` collects its console messages, its errors, and any call to the back end. */
export async function watched_window(browser?: BrowserContext) {
  const page = await (browser ?? (await open_browser())).newPage();
  page.setDefaultTimeout(60_000);
  onTestFinished(() => page.close());
  const faults: string[] = [];
  page.on('console', (message) => faults.push(`console: ${message.text()}`));
  page.on('pageerror', (error) => faults.push(`error: ${error.message}`));
  page.on('request', (request) => {
    const address = request.url();
    if (BACK_END_CALL.test(address) || APPLICATION_ROOT.test(address)) faults.push(`request: ${address}`);
  });
  return { page, faults };
}

export async function open_gallery(page: Page, origin: string, query = ''): Promise<void> {
  await page.goto(`${origin}/app/?showcase=1${query}`);
  await page.locator('[data-gallery-page]').first().waitFor({ state: 'attached' });
}

/** Hides the other pages, which the browser and axe would otherwise measure again for each state. */
export async function show_only(page: Page, name: string): Promise<void> {
  const others = `[data-gallery-page]:not([data-gallery-page="${name}"])`;
  // The picker of the chips page is always open, and would move over the dialog without its anchor.
  const picker = '[data-radix-popper-content-wrapper]:has([data-slot^="chip-picker"])';
  await page.addStyleTag({ content: `${others}, ${picker} { display: none }` });
}
