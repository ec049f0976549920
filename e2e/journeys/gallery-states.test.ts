/*
 * Opens the gallery once for each state that its address can ask for, and checks that the state is
 * drawn and has no accessibility fault. `watched_window` gives a `faults` list along with the
 * page; the tests add to it under the state's name and compare it once at the end, so one run
 * reports them all.
 */
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { ADDRESS_STATES } from '#renderer/showcase/address-states.ts';
import { accessibility_faults } from '../accessibility.ts';
import { prepare } from '../prepare.ts';
import { DIALOG, open_gallery, PAGE_COUNT, show_only, watched_window } from '../screens/gallery.ts';
import { open_test_backend, type TestBackend } from '../test-backend.ts';

/**
 * The selector of something that shows the state is really drawn. The named states are sorted out
 * first; of the rest, a name with `erreur` in it expects the error message in the dialog, and any
 * other the form.
 */
function seo_sign(state: string): string {
  if (state === 'cartes_vides') return 'text=Aucun cluster';
  if (state === 'carte_clusters' || state === 'lien_indisponible') return '[data-slot="showcase-seo-cluster"] canvas';
  return state.includes('erreur') ? `${DIALOG} >> text=Requête invalide` : `${DIALOG} form`;
}

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
});

test('every SEO state opens alone', async () => {
  const { page, faults } = await watched_window();
  for (const state of ADDRESS_STATES.seo_state) {
    await open_gallery(page, backend.origin, `&seo_state=${state}`);
    await see(page.locator('[data-gallery-page]')).toHaveCount(1);
    await see(page.locator(`[data-slot="showcase-seo-${state}"]`)).toBeAttached();
    await see(page.locator(seo_sign(state)).first(), state).toBeVisible();
    faults.push(...(await accessibility_faults(page)).map((fault) => `${state}: ${fault}`));
  }
  expect(faults).toEqual([]);
});

test.each(['ingest_state', 'settings_dialog'] as const)('every %s opens its dialog', async (parameter) => {
  const { page, faults } = await watched_window();
  for (const state of ADDRESS_STATES[parameter]) {
    await page.goto(`${backend.origin}/app/?showcase=1&${parameter}=${state}`);
    await show_only(page, 'IngestShowcase');
    await page.locator(DIALOG).waitFor();
    // These parameters leave every page in the gallery, whereas a known `seo_state` leaves one.
    await see(page.locator('[data-gallery-page]')).toHaveCount(PAGE_COUNT);
    if (parameter === 'ingest_state') await see(page.locator(`[data-slot="showcase-ingest-${state}"]`)).toBeAttached();
    faults.push(...(await accessibility_faults(page, DIALOG)).map((fault) => `${state}: ${fault}`));
  }
  expect(faults).toEqual([]);
});
