/*
 * Checks the gallery from two sides. It must open whole, and in each state of its documents page,
 * without a fault; and it must stay apart from the application, which loads none of its code and
 * finds its stored data unchanged. `watched_window` gives a page together with a `faults` list,
 * which has to be empty at the end; the first test also adds to it what the accessibility check
 * finds.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser, stored_in_page } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { APPLICATION_ROOT, DIALOG, open_gallery, PAGE_COUNT, show_only, watched_window } from '../screens/gallery.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
/** Every file of the gallery that draws something holds one of these. */
const GALLERY_CODE = /data-gallery-page|data-showcase|showcase-|-showcase|vitrine/i;

/** What shows once each state of the documents page is reached. */
const HOST_STATES = {
  actif: 'text=Bail commercial',
  corbeille: 'text=Projet de conclusions',
  vide: '[data-slot="empty-state"]',
  selection: '[role="tab"][aria-selected="true"]',
  multiselection: '[data-slot="data-row"] [role="checkbox"][aria-checked="true"] >> nth=1',
  relations: 'text=Bail commercial',
  'dossier-renomme': ':has([role="tab"]:has-text("— appel")) [data-slot="header-sort-marker"]',
  favoris: '[data-slot="explorer-item"]',
};

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
});

/** The gallery starts under the confirmation of a tag merge. */
async function close_confirmation(page: Page): Promise<void> {
  await page.locator(DIALOG).locator('button', { hasText: 'Annuler' }).click();
  await see(page.locator(DIALOG)).toHaveCount(0);
}

test('every page opens without a call, a console message or a serious accessibility fault', async () => {
  const { page, faults } = await watched_window();
  // A state that does not exist must not narrow the gallery: every page is expected, where a known
  // state leaves one.
  await open_gallery(page, backend.origin, '&seo_state=unknown');
  await see(page.locator('[data-gallery-page]')).toHaveCount(PAGE_COUNT);
  await close_confirmation(page);
  // Widgets mount when they come into view.
  await page.locator('[data-slot="widget"]').evaluateAll(async (widgets) => {
    // One widget at a time, with two animation frames for each, so that it has time to mount
    // before the next scroll can take it out of view.
    for (const widget of widgets) {
      widget.scrollIntoView();
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    }
  });
  await page.waitForLoadState('networkidle');
  faults.push(...(await accessibility_faults(page)));

  await show_only(page, 'DocumentsHoteShowcase');
  // The buttons are compared in order, so the keys of `HOST_STATES` have to follow the order on
  // the page.
  await see(page.locator('[data-showcase-etat]')).toHaveText(Object.keys(HOST_STATES));
  for (const [state, sign] of Object.entries(HOST_STATES)) {
    const box = `[data-etat="${state}"]`;
    await page.locator(`[data-showcase-etat="${state}"]`).click();
    // `first` is content with one match, but the sign for `multiselection` ends in `nth=1`:
    // counted from 0 that is the second ticked box, so two rows are needed.
    await see(page.locator(box).locator(sign).first(), state).toBeVisible();
    faults.push(...(await accessibility_faults(page, box)).map((fault) => `${state}: ${fault}`));
  }
  expect(faults).toEqual([]);
});

test('the application loads nothing of the gallery, and finds its stored data as it left them', async () => {
  await open_firm(backend, 'Cabinet Keller', EMAIL);
  const browser = await open_browser();
  const application = await browser.newPage();
  application.setDefaultTimeout(60_000);
  const scripts = new Map<string, Promise<string>>();
  application.on('response', (response) => {
    // The text is asked for as soon as the response comes, before a later navigation can discard
    // it. A body that cannot be read counts as empty instead of failing the run.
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

  // The loop below would pass on an empty map; this makes sure that a script of the application
  // was seen.
  expect([...scripts.keys()].some((address) => APPLICATION_ROOT.test(address))).toBe(true);
  for (const [address, text] of scripts) {
    expect(GALLERY_CODE.exec(await text)?.[0], address).toBeUndefined();
  }

  // A file of the same origin reads the storage without running the application.
  await application.goto(`${backend.origin}/app/icon.svg`);
  const stored = await stored_in_page(application);
  // Shows that the session is in the storage, so the comparisons below have something to compare.
  expect(stored).toContain(EMAIL);

  // The same browser, so that the gallery opens over the session stored above.
  const { page, faults } = await watched_window(browser);
  await open_gallery(page, backend.origin);
  await close_confirmation(page);
  // This button is not stubbed, and the stored session is an administrator's: the firm's columns must stay as they are.
  const columns = page.locator('[data-slot="module-columns-empty"]');
  await columns.locator('button', { hasText: 'Personnaliser' }).click();
  await columns.locator('button', { hasText: 'Enregistrer' }).click();
  await see(columns.locator('[role="alert"]')).toBeVisible();
  await page.locator('[data-showcase-etat="dossier-renomme"]').click();
  await see(page.locator('[data-etat]').locator(HOST_STATES['dossier-renomme']).first()).toBeVisible();
  // While the gallery is open too: a process that is killed puts nothing back.
  expect(await stored_in_page(application)).toBe(stored);

  await page.close();
  expect(await stored_in_page(application)).toBe(stored);
  expect(faults).toEqual([]);
});
