/*
 * Adds three text documents through the library caller, lets the worker run until idle, then works
 * the library in a browser with key presses and checks where the focus lands. The nested helper
 * walks from the navigation link to the table and runs twice, before the opening and before the
 * deletion. The row order read from the table then decides which title is deleted, which row
 * should take the focus and which title is restored.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { open_browser } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { reach } from '../screens/keyboard.ts';
import { LIBRARY_ROW, library_row } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };
const TITLES = ['Bail', 'Cession', 'Statuts'];
/**
 * The indexes run from 0 to 99, so seeing "Article 99" proves that the last paragraph is there.
 * The length also matters: PageDown can only move scrollTop above 0 if the text overflows its
 * container.
 */
const LONG_TEXT = Array.from({ length: 100 }, (_, index) => `Article ${index}. Le fonds est cédé.`).join('\n\n');

/**
 * Gives an empty string while the focus is outside a row, so a poll can wait for a title to
 * appear.
 */
const focused_row = (page: Page) =>
  page.evaluate(() => document.activeElement?.closest('[data-slot="data-row"]')?.textContent ?? '');

test('by keyboard, the focus follows a document that is opened, deleted and restored', async () => {
  const backend = await open_test_backend();
  const library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', USER.email));
  for (const title of ['Bail', 'Statuts']) await library.add_text({ title });
  await library.add_text({ title: 'Cession', content_markdown: LONG_TEXT });
  await backend.worker.until_idle();

  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  const { keyboard } = page;
  async function open_documents() {
    await page.getByRole('link', { name: 'Documentation' }).press('Enter');
    await see(page.getByRole('tab', { selected: true, name: /^(Tableau de bord|Documents)$/ })).toBeFocused();
    await reach(page.getByRole('tree', { name: 'Navigation' }).locator('[tabindex="0"][role="treeitem"]'));
    // The item with tabindex 0 can be anywhere in the tree, notably on the second call. Home
    // returns to the top, from where ArrowDown can find Documents.
    await keyboard.press('Home');
    await reach(page.getByRole('treeitem', { name: /^Documents/ }), 'ArrowDown');
    await keyboard.press('Enter');
    await see(page.locator(LIBRARY_ROW)).toHaveCount(3);
  }

  await open_documents();
  await library_row(page, 'Cession').getByRole('button', { name: 'Ouvrir « Cession »', exact: true }).press('Enter');
  const text = page.locator('[data-slot="document-body"]:visible');
  await see(text).toContainText('Article 99');
  await see(text).toBeFocused();
  await keyboard.press('PageDown');
  await expect.poll(() => text.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);

  await open_documents();
  // The order is read, not assumed: rows showing Cession, Statuts, Bail give second = Statuts and
  // third = Bail. Deleting the middle row leaves one after it to receive the focus.
  const rows = await page.locator(LIBRARY_ROW).allTextContents();
  const [, second = '', third = ''] = rows.map((row) => TITLES.find((title) => row.startsWith(title)));
  const remove = page.getByRole('button', { name: `Supprimer « ${second} »` });
  await remove.press('Enter');
  await see(page.getByRole('dialog')).toBeVisible();
  await keyboard.press('Escape');
  // Escape must delete nothing and hand the focus back, because the next Enter is sent to whatever
  // has the focus.
  await see(remove).toBeFocused();
  await keyboard.press('Enter');
  await reach(page.getByRole('dialog').getByRole('button', { name: 'Supprimer' }));
  await keyboard.press('Enter');
  await see(page.locator(LIBRARY_ROW)).toHaveCount(2);
  await expect.poll(() => focused_row(page)).toContain(third);

  await page.getByRole('button', { name: 'Corbeille' }).press('Enter');
  await see(page.locator(LIBRARY_ROW)).toHaveCount(1);
  await page.getByRole('button', { name: `Restaurer « ${second} »` }).press('Enter');
  await see(page.locator(LIBRARY_ROW)).toHaveCount(0);
  // The trash has no row left to focus here, so the check is on the container of the table.
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('[data-slot="documents-table"]') !== null))
    .toBe(true);
});
