/*
 * Drives the application's frame in a browser: keyboard use, the palette, tabs and panes, routes,
 * stored panel sizes, and what happens when requests fail. `prepare` opens one back end for all
 * the tests and seeds the firm that `USER` signs in to; each test then gets its page from
 * `sign_in_page` and signs in. What the user opens is recorded on the server, so the first test,
 * which expects no recent item, has to run before the others. The test that switches a module off
 * uses a second firm, which leaves the shared one as the other tests need it.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { add_document, add_run } from '../sample-library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };
/**
 * The call that tells which modules are on. The pattern names this one call, so signing in still
 * works while it is blocked.
 */
const MODULE_FLAGS = /\/rpc\/resolve_module_graph/;

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  const client = await open_firm(backend, 'Cabinet Keller', USER.email);
  // Done before the consultation below is recorded, so that the only entry in the history belongs
  // to a module that is off. The test on unknown paths relies on the same setting for `/seo`.
  await client.rpc('set_module_active', { p_module: 'seo', p_active: false });
  const opening = { action: 'consultation.ouverture', session_id: 'earlier', icone: null, automatique: false };
  const body = { ...opening, module: 'seo', cible: 'seo:tableau-de-bord', titre: 'Référencement' };
  // `invoke` reports a failure in `error` instead of throwing. Without this check a refused entry
  // would leave the history empty, and the first test would find no recent item for the wrong
  // reason.
  expect((await client.functions.invoke('shell-consultation', { body })).error).toBeNull();
  const { user } = (await client.auth.getUser()).data;
  await backend.database.as_system({ user_id: user?.id ?? '', company_id: user?.app_metadata.company_id }, async (tx) =>
    add_run(tx, await add_document(tx, { title: 'Bail Dupont' }), { status: 'failed' }),
  );
});

/**
 * Stops before signing in, so that a test can block requests on the page first and have the block
 * in place when the frame loads.
 */
async function sign_in_page(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  return page;
}

/**
 * Presses Tab until a matching element has the focus: no press if it has it already, 100 at the
 * most, and the last line fails the test if it was not reached. `:focus` is appended to the
 * selector, so in a list with commas it would apply to the last part only. The count is read at
 * once, without waiting: what is still loading must be awaited by the caller.
 */
async function tab_to(page: Page, selector: string): Promise<void> {
  const focused = page.locator(`${selector}:focus`);
  for (let step = 0; step < 100 && (await focused.count()) === 0; step += 1) await page.keyboard.press('Tab');
  await see(focused).toHaveCount(1);
}

/** Keys that come before the palette has the focus are lost. */
async function run_from_palette(page: Page, command: string): Promise<void> {
  await page.keyboard.press('Control+Shift+P');
  const palette = page.getByRole('dialog', { name: "Palette d'actions" });
  await see(palette.getByRole('combobox')).toBeFocused();
  // `command` is typed and then compared with the selected option, so callers pass the full label.
  // Enter waits for that match, or it could run whichever option was selected before the list
  // caught up.
  await page.keyboard.type(command);
  await see(palette.getByRole('option', { selected: true })).toHaveText(command);
  await page.keyboard.press('Enter');
}

test('the frame is used by keyboard alone, and axe finds nothing serious in it', async () => {
  const page = await sign_in_page();
  const { keyboard } = page;
  await sign_in(page, USER);
  // The only consultation so far belongs to a module that is switched off.
  await see(page.getByText('Aucun récent réouvrable')).toBeVisible();
  await see(page.locator('[data-slot="workspace-tab"]')).toHaveText(['Nouvel onglet']);
  await tab_to(page, '[data-slot="skip-link"]');
  await keyboard.press('Enter');
  await see(page.getByRole('main')).toBeFocused();

  await keyboard.press('Control+Shift+P');
  await see(page.getByRole('dialog', { name: "Palette d'actions" })).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);
  await keyboard.type('annuaire');
  await keyboard.press('Enter');
  await see(page.getByRole('link', { name: 'Annuaire' })).toHaveAttribute('aria-current', 'page');
  await see(page.getByRole('dialog')).toBeHidden();

  await tab_to(page, '[data-slot="new-tab"]');
  await keyboard.press('Enter');
  await tab_to(page, '[data-slot="split-vertical"]');
  await keyboard.press('Enter');
  // `data-focused` has to follow the keyboard: it is on the main pane while one of its buttons has
  // the focus, and on the second pane once Tab has moved on to a tab there.
  await tab_to(page, '[data-slot="workspace-content"] button');
  await see(page.getByRole('main')).toHaveAttribute('data-focused');
  await tab_to(page, '[data-slot="workspace-pane"] [role="tab"]');
  await see(page.getByRole('region', { name: 'Volet secondaire' })).toHaveAttribute('data-focused');
  expect(await accessibility_faults(page)).toEqual([]);
  await keyboard.press('Tab');
  await keyboard.press('Enter');
  await see(page.getByRole('region', { name: 'Volet secondaire' })).toBeHidden();

  const active_tab = page.locator('[data-slot="workspace-tab"][data-selected="true"]');
  await tab_to(page, '[data-slot="notification-bell"]');
  await keyboard.press('Enter');
  // `tab_to` does not wait for the list behind the bell: without this line it could use up its 100
  // presses before the entry exists.
  await page.locator('[data-slot="open-operation"]').waitFor({ state: 'attached' });
  await tab_to(page, '[data-slot="open-operation"]');
  await keyboard.press('Enter');
  await see(active_tab).toHaveText('Bail Dupont');
  await keyboard.press('Alt+ArrowLeft');
  await see(active_tab).toHaveText('Nouvel onglet');
  await keyboard.press('Alt+ArrowRight');
  await see(active_tab).toHaveText('Bail Dupont');

  await tab_to(page, '[aria-label="Fermer Bail Dupont"]');
  await keyboard.press('Enter');
  // Closing a tab by keyboard must hand the focus to the tab that remains; the Enter that follows
  // depends on it.
  await see(page.getByRole('tab', { name: 'Nouvel onglet' })).toBeFocused();
  await keyboard.press('Enter');
  await see(page.getByRole('main').getByRole('button', { name: /^Bail Dupont/ })).toBeVisible();
  await tab_to(page, '[data-slot="nouvel-onglet-ligne"]:has-text("Bail Dupont")');
  await keyboard.press('Enter');
  await see(active_tab).toHaveText('Bail Dupont');

  await run_from_palette(page, 'Aller à Paramètres');
  await see(page.getByRole('radio', { name: 'Normal' })).toBeVisible();
  await tab_to(page, '[role="radio"][value="compact"]');
  // The arrow goes from the compact choice to the regular one. The key is released only once the
  // page shows the new density.
  await keyboard.down('ArrowRight');
  await see(page.locator('html')).toHaveAttribute('data-density', 'regular');
  await keyboard.up('ArrowRight');
  // A search from the settings must not leave its results behind them.
  await keyboard.press('Control+k');
  await see(page.getByRole('textbox', { name: 'Rechercher' })).toBeFocused();
  await keyboard.type('bail');
  await keyboard.press('Enter');
  await see(page.getByRole('dialog')).toHaveCount(0);
  await see(page.getByRole('tab', { name: 'Recherche' })).toBeFocused();

  await tab_to(page, '[data-slot="user-button"]');
  await keyboard.press('Enter');
  await see(page.locator('[data-slot="user-identity"]')).toHaveText(`AK${USER.email}Cabinet Keller`);
  await see(page.getByRole('menuitem', { name: 'Paramètres' })).toBeFocused();
  await keyboard.press('End');
  await see(page.getByRole('menuitem', { name: 'Se déconnecter' })).toBeFocused();
  await keyboard.press('Enter');
  await see(page.getByRole('button', { name: 'Se connecter' })).toBeVisible();
  await see(page.locator('html')).not.toHaveAttribute('data-density');
});

test('a table opened from the explorer is offered among the recent ones after a reload', async () => {
  const page = await sign_in_page();
  await sign_in(page, USER);
  await page.getByRole('link', { name: 'Annuaire' }).click();
  // Listens before the click, or the response could come first. The body must name this table, so
  // that the record of another opening is not taken for it; a request without a body gives null,
  // hence the fallback.
  const journaled = page.waitForResponse(
    (response) =>
      /legal_persons/.test(response.request().postData() ?? '') && response.url().includes('shell-consultation'),
  );
  await page.getByRole('treeitem', { name: 'Personnes morales', exact: true }).click();
  // The page is left only after the entry is recorded; otherwise the navigation could cut the
  // request short.
  await journaled;

  // Without a fragment this loads the application anew, unlike the `#/…` addresses used elsewhere,
  // which only change the route of the one that is running.
  await page.goto(`${backend.origin}/app/`);
  await page
    .getByRole('main')
    .getByRole('button', { name: /^Personnes morales/ })
    .click();
  await see(page.locator('[data-slot="workspace-tab"]')).toHaveText(['Personnes morales']);
  await see(page.getByRole('link', { name: 'Annuaire' })).toHaveAttribute('aria-current', 'page');
});

test('unknown paths and modules that are switched off lead home', async () => {
  const page = await sign_in_page();
  await sign_in(page, USER);
  // Waits for the modules to be drawn. The check for zero links below would also pass on a frame
  // that is still empty.
  await see(page.getByRole('link', { name: 'Annuaire' })).toBeVisible();
  await see(page.locator('[data-slot="activity-item"][href="#/seo"]')).toHaveCount(0);
  for (const path of ['/seo', '/nulle-part']) {
    await page.goto(`${backend.origin}/app/#${path}`);
    await see(page).toHaveURL(/#\/documentation$/);
  }
});

test('switching a module off closes its tabs in both panes, and no other', async () => {
  const admin = { email: 'b.morel@cabinet-morel.fr', password: PASSWORD };
  await open_firm(backend, 'Cabinet Morel', admin.email);
  const page = await sign_in_page();
  const tabs = page.locator('[data-slot="workspace-tab"]');
  await sign_in(page, admin);
  await page.getByRole('link', { name: 'Annuaire' }).click();
  await page.locator('[data-slot="new-tab"]').click();
  await page.getByRole('link', { name: 'Approbations' }).click();
  await page.locator('[data-slot="split-vertical"]').click();
  await see(tabs.filter({ hasText: 'Approbations' })).toHaveCount(2);
  // Read after both copies are there, the split having put the active tab in the second pane as
  // well. With 4 tabs open, for example, 2 must be left. With only 2 open, the test would say
  // nothing about other tabs, which the last line rules out.
  const opened = await tabs.count();

  await page.goto(`${backend.origin}/app/#/parametres`);
  await page.locator('[data-section="modules"]').click();
  await page.getByRole('switch', { name: 'Module Approbations' }).click();
  await see(tabs.filter({ hasText: 'Approbations' })).toHaveCount(0);
  await see(tabs).toHaveCount(opened - 2);
  expect(opened).toBeGreaterThan(2);
});

test('panel sizes survive a reload, and damaged preferences do not keep the frame from opening', async () => {
  const page = await sign_in_page();
  const explorer = page.locator('#explorer');
  const key = 'react-resizable-panels:zelu-shell-layout-h-ei';
  await sign_in(page, USER);
  await page.getByRole('separator', { name: 'Redimensionner les panneaux' }).first().press('ArrowRight');
  // One press takes the explorer from 20 to 30, the first number of the stored layout. The storage
  // is polled because the write may come a little after the key press.
  await expect.poll(() => page.evaluate((name) => localStorage.getItem(name), key)).toContain('[30,');
  await page.reload();
  await see(explorer).toHaveAttribute('data-panel-size', '30.0');

  // Runs before the page's own scripts at every later load, so the damaged values are there when
  // the application reads them: two sizes for three panels, a number as `ramp` and an unknown
  // density.
  await page.addInitScript((name) => {
    localStorage.setItem(name, '{"explorer,inspector,workspace-panel":{"layout":[50,50],"expandToSizes":{}}}');
    localStorage.setItem('zelu.appearance', '{"ramp":7,"density":"comfy"}');
  }, key);
  await page.reload();
  await see(explorer).toHaveAttribute('data-panel-size', '20.0');
  await see(page.locator('[data-slot="app-bar"]')).toHaveCSS('height', '52px');
});

test('a table that failed while the back end was away comes back by itself', async () => {
  const page = await sign_in_page();
  await sign_in(page, USER);
  await page.getByRole('link', { name: 'Annuaire' }).click();
  await page.route(/\/(rest|functions|auth)\/v1\//, (route) => route.abort());
  // Registered before the click that starts the failures. The requests stay blocked until a probe
  // has failed, so the application has noticed the outage before it ends.
  const probed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/health'));
  await page.getByRole('treeitem', { name: 'Lieux', exact: true }).click();
  await see(page.getByText('Impossible de charger les données.')).toBeVisible();
  await see(page.getByText('Failed to fetch')).toHaveCount(0);
  await probed;
  await page.unrouteAll();
  // Nothing is pressed: the table has to come back without the retry button.
  await see(page.getByRole('button', { name: 'Réessayer' })).toHaveCount(0);
  await see(page.getByText('Impossible de charger les données.')).toBeHidden();
});

test('a screen whose file is gone after an update comes with a reload', async () => {
  const page = await sign_in_page();
  // Blocked before signing in, so that the file cannot have been loaded yet. The 404 stays in
  // place after the reload, which is why the test ends on the page load and not on the screen
  // itself.
  await page.route(/\/app\/assets\/dashboards/, (route) => route.fulfill({ status: 404 }));
  await sign_in(page, USER);
  await page.getByRole('link', { name: 'Annuaire' }).click();
  await see(page.getByText('Impossible de charger ce panneau.')).toBeVisible();
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: "Recharger l'application" }).click();
  await reloaded;
});

test('the palette, used over the settings, closes them to show where it went', async () => {
  const page = await sign_in_page();
  await sign_in(page, USER);
  await page.getByRole('link', { name: 'Annuaire' }).waitFor();
  await page.goto(`${backend.origin}/app/#/parametres`);
  await page.getByRole('radio', { name: 'Normal' }).waitFor();
  await run_from_palette(page, 'Aller à Approbations');
  await see(page.getByRole('dialog')).toHaveCount(0);
  await see(page.getByRole('tab', { name: 'Approbations' })).toBeFocused();
});

test('while the modules cannot be read the user can still sign out, and the frame comes back by itself', async () => {
  const page = await sign_in_page();
  await page.route(MODULE_FLAGS, (route) => route.abort());
  // A laptop that loses its network still reaches the back end on the same machine.
  await page.getByRole('button', { name: 'Se connecter' }).waitFor();
  // Only the event is raised: the connection itself stays up, and signing in must go through all
  // the same.
  await page.evaluate("dispatchEvent(new Event('offline'))");
  await sign_in(page, USER);
  await see(page.getByRole('button', { name: 'Réessayer' })).toBeVisible();
  await see(page.getByRole('button', { name: 'Se déconnecter' })).toBeVisible();
  await page.unroute(MODULE_FLAGS);
  await see(page.getByRole('navigation', { name: 'Modules' })).toBeVisible();
});
