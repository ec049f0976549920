import type { BrowserContext, Page } from 'playwright-core';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { ADDRESS_STATES } from '#renderer/showcase/address-states.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser, stored_in_page } from '../browser.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
const PAGE_COUNT = 20;
const PATIENCE = { timeout: 300_000 };
const BACK_END_CALL = /\/(auth|rest|functions|storage)\/v1\//;
const APPLICATION_ROOT = /\/app-root-[^/]*\.js$/;
/** Every file of the gallery that draws something holds one of these. */
const GALLERY_CODE = /data-gallery-page|data-showcase|showcase-|-showcase|vitrine/i;

let backend: TestBackend;
beforeAll(async () => {
  backend = await open_test_backend();
});

/** Opens the gallery. `faults` collects console messages, errors, and any call to the back end. */
async function open_gallery(query = '', browser?: BrowserContext) {
  const page = await (browser ?? (await open_browser())).newPage();
  page.setDefaultTimeout(60_000);
  onTestFinished(() => page.close());
  const faults: string[] = [];
  const requested: string[] = [];
  page.on('console', (message) => faults.push(`console: ${message.text()}`));
  page.on('pageerror', (error) => faults.push(`error: ${error.message}`));
  page.on('request', (request) => {
    requested.push(request.url());
    if (BACK_END_CALL.test(request.url())) faults.push(`call: ${request.url()}`);
  });
  await page.goto(`${backend.origin}/app/?showcase=1${query}`);
  await page.locator('[data-gallery-page]').first().waitFor({ state: 'attached' });
  await page.waitForLoadState('networkidle');
  return { page, faults, requested };
}

/** Some pages start with a confirmation or a panel open. */
async function close_overlays(page: Page): Promise<void> {
  const modal = page.locator('[role="alertdialog"], [role="menu"], [role="dialog"]:not([data-side])');
  await see(async () => {
    await page.keyboard.press('Escape');
    await see(modal).toHaveCount(0, { timeout: 1000 });
  }).toPass();
}

test('every page opens without a call, a console message or a serious accessibility fault', PATIENCE, async () => {
  const { page, faults, requested } = await open_gallery('&seo_state=unknown');
  await see(page.locator('[data-gallery-page]')).toHaveCount(PAGE_COUNT);
  await close_overlays(page);
  // Widgets mount when they come into view.
  for (const widget of await page.locator('[data-slot="widget"]').all()) {
    await widget.evaluate((element) => {
      element.scrollIntoView();
      return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    });
  }
  faults.push(...(await accessibility_faults(page)));

  const states = await page.locator('[data-showcase-etat]').all();
  expect(states).not.toEqual([]);
  for (const button of states) {
    const state = await button.getAttribute('data-showcase-etat');
    await button.dispatchEvent('click');
    await see(page.locator(`[data-etat="${state}"]`)).toBeVisible();
    faults.push(...(await accessibility_faults(page, `[data-etat="${state}"]`)).map((fault) => `${state}: ${fault}`));
  }
  expect(faults).toEqual([]);
  expect(requested.filter((address) => APPLICATION_ROOT.test(address))).toEqual([]);
});

test.each(Object.entries(ADDRESS_STATES))('every value of %s opens its state', PATIENCE, async (parameter, states) => {
  const browser = await open_browser();
  const all_faults: string[] = [];
  for (const state of states) {
    const { page, faults } = await open_gallery(`&${parameter}=${state}`, browser);
    const is_alone = parameter === 'seo_state';
    await see(page.locator('[data-gallery-page]')).toHaveCount(is_alone ? 1 : PAGE_COUNT);
    const dialog = ':is([role="dialog"], [role="alertdialog"]):not([data-side])';
    if (!is_alone) await see(page.locator(dialog)).toBeVisible();
    faults.push(...(await accessibility_faults(page, is_alone ? undefined : dialog)));
    all_faults.push(...faults.map((fault) => `${state}: ${fault}`));
    await page.close();
  }
  expect(all_faults).toEqual([]);
});

test('the application loads nothing of the gallery, and finds its stored data as it left them', PATIENCE, async () => {
  await open_firm(backend, 'Cabinet Keller', EMAIL);
  const browser = await open_browser();
  const application = await browser.newPage();
  application.setDefaultTimeout(60_000);
  const scripts = new Map<string, Promise<string>>();
  application.on('response', (response) => {
    if (response.url().endsWith('.js'))
      scripts.set(
        response.url(),
        response.text().catch(() => ''),
      );
  });
  // Only the first value counts, and only "1".
  await application.goto(`${backend.origin}/app/?showcase=true&showcase=1&seo_state=cartes_vides`);
  await sign_in(application, { email: EMAIL, password: PASSWORD });
  await application.locator('[data-slot="user-button"]').click();
  await application.getByRole('menuitem', { name: 'Paramètres' }).click();
  await application.locator('[data-section="nouveautes"]').click();
  await see(application.locator('[data-slot="nouveautes-notes"]')).toHaveCount(3);

  expect([...scripts.keys()].some((address) => APPLICATION_ROOT.test(address))).toBe(true);
  for (const [address, text] of scripts) {
    expect(GALLERY_CODE.exec(await text)?.[0], address).toBeUndefined();
  }

  // A file of the same origin reads the storage without running the application.
  await application.goto(`${backend.origin}/app/icon.svg`);
  const stored = await stored_in_page(application);
  expect(stored).toContain(EMAIL);
  const { page, faults } = await open_gallery('', browser);
  await page.close({ runBeforeUnload: true });
  await expect.poll(() => stored_in_page(application)).toBe(stored);
  expect(faults).toEqual([]);
});
