/*
 * Checks that a column switched on for the whole firm appears in its table and leaves the other
 * columns alone. The tables come from the application's own manifest, so a new one is covered
 * without a change here. Their columns are read first, then one hidden column per table is
 * switched on in the settings, and a newly signed-in page must show the old list plus that name.
 * The two cases share a firm but work on different modules.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import { open_browser } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  await open_firm(backend, 'Cabinet Keller', USER.email);
});

async function open_page(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  // Wide enough for every column: those out of sight aren't drawn.
  await page.setViewportSize({ width: 6000, height: 900 });
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  return page;
}

/** The columns of a table once it shows all of `expected`. */
async function shown_columns(page: Page, module: string, table: string, expected: string[]): Promise<string[]> {
  await page.getByRole('link', { name: module, exact: true }).click();
  await page.getByRole('treeitem', { name: table, exact: true }).click();
  await see(page.getByRole('tab', { name: table, exact: true, selected: true })).toBeVisible();
  // The pattern skips hidden panels, whose headers would otherwise be counted with those of the
  // chosen table.
  const headers = page.locator('[role="tabpanel"]:not([hidden]) [role="columnheader"]');
  await see(headers.first()).toBeVisible();
  // The texts below are read at once, with no retry, so columns that come late must be awaited by
  // name first.
  for (const name of expected) await see(headers.filter({ hasText: name }).first()).toBeVisible();
  return (await headers.allTextContents()).sort();
}

test.each([
  ['documentation', 'Documentation'],
  ['annuaire', 'Annuaire'],
])('in %s, a column that is added for the whole firm changes no other', async (module_id, module) => {
  // An unknown module gives an empty list here, and the check that something was added then fails.
  const tables = (MODULE_MANIFEST.find(({ id }) => id === module_id)?.tables ?? []).flatMap((table) =>
    table.colonnes === 'sql' || table.colonnes === 'attributs'
      ? [{ id: table.id, label: localized(table.labels) }]
      : [],
  );
  // Relations are read after the other columns; matters have none.
  const late = (id: string) => (id === 'dossiers' ? [] : ['Relations']);
  const before = new Map<string, string[]>();
  let page = await open_page();
  for (const { id, label } of tables) before.set(id, await shown_columns(page, module, label, late(id)));

  await page.goto(`${backend.origin}/app/#/parametres`);
  await page.getByRole('dialog').getByRole('button', { name: module, exact: true }).click();
  const added = new Map<string, string>();
  for (const { id } of tables) {
    const panel = page.locator(`[data-slot="module-columns-table"][data-table="${id}"]`);
    // By key: the sections above are still being filled, and would move what is pressed away from a click.
    await panel.getByRole('button', { name: 'Personnaliser' }).press('Enter');
    const hidden = panel.getByRole('switch', { checked: false });
    await see(panel.getByRole('switch').first()).toBeVisible();
    // A table with nothing hidden is saved as it is and gets no entry, so its columns must come
    // back unchanged.
    if ((await hidden.count()) > 0) {
      // The name is read before the key press: the locator is resolved afresh each time, and
      // afterwards the first unchecked switch would be another one.
      added.set(id, (await hidden.first().getAttribute('aria-label')) ?? '');
      await hidden.first().press('Space');
    }
    await panel.getByRole('button', { name: 'Enregistrer' }).press('Enter');
    // The reset button becomes usable once there is a saved choice to undo, which makes it the
    // sign to go on.
    await see(panel.getByRole('button', { name: 'Rétablir' })).toBeEnabled();
  }
  expect(added.size).toBeGreaterThan(0);

  page = await open_page();
  for (const { id, label } of tables) {
    const name = added.get(id);
    const after = await shown_columns(page, module, label, [...late(id), ...(name ? [name] : [])]);
    // With A and C before and B added, the result must be A, B, C. Both sides are sorted, so the
    // position of the new column isn't checked.
    expect(after, label).toEqual([...(before.get(id) ?? []), ...(name ? [name] : [])].sort());
  }
});
