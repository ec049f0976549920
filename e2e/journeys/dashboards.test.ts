/*
 * Checks that a dashboard's arrangement belongs to one user and follows that user to another
 * browser. Order and sizes are compared together, as a list of strings such as
 * "documentation:failed_count 6×5". The administrator arranges the blocks by keyboard, a second
 * page must show the same, and a member must still get the default. A reset in the second page
 * then leaves the first with an outdated layout, which it must still be able to change and save.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { identity_of } from '../sample-library.ts';
import { block_figure, DASHBOARD_BLOCK } from '../screens/dashboard.ts';
import { press, reach } from '../screens/keyboard.ts';
import { see } from '../screens/see.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';

/**
 * Playwright applies exact to string names and ignores it for regular expressions, so a pattern
 * without ^ may match in the middle of a name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** The blocks in order, each as "id width×height". */
const arrangement = (page: Page) =>
  page
    .locator(DASHBOARD_BLOCK)
    .evaluateAll((blocks) => blocks.map(({ dataset }) => `${dataset.dashBlock} ${dataset.span}×${dataset.rows}`));

test('a dashboard arranged by keyboard is found again in another browser, by its owner alone', async () => {
  const backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  await join_firm(backend, admin, MEMBER);
  // Two processed documents and one failed give the figures 2 and 1 that are awaited below.
  await backend.database.as_system(await identity_of(admin), (tx) =>
    tx.run(
      `insert into documents (company_id, title, status)
       values (auth.company(), 'Bail', 'processed'), (auth.company(), 'Statuts', 'processed'),
         (auth.company(), 'Scan', 'failed')`,
    ),
  );
  async function open_dashboard(email: string): Promise<Page> {
    const page = await (await open_browser()).newPage();
    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email, password: PASSWORD });
    await page.getByRole('link', { name: 'Tableau de bord' }).press('Enter');
    await see(block_figure(page, 'documentation:failed_count')).toHaveText('1');
    // The blocks of a module appear once its code has come.
    await see(page.locator(DASHBOARD_BLOCK)).toHaveCount(6);
    return page;
  }

  const page = await open_dashboard(ADMIN);
  const by_default = await arrangement(page);
  await press(button(page, 'Modifier'));
  // Focus is checked after each change of mode, because a keyboard user would be lost if the
  // pressed button vanished and took the focus with it.
  await see(button(page, 'Terminé')).toBeFocused();
  await reach(button(page, /^Déplacer .+Documents en attente/));
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowDown');
  await press(button(page, /Documents en attente — largeur 1\/4/));
  await press(button(page, /Documents en attente — hauteur M/));
  await press(button(page, /^Retirer .+Derniers ajouts/));
  await press(button(page, 'Ajouter un widget'));
  await see(page.getByRole('menuitem', { name: 'Nombre — Documents traités' })).toBeFocused();
  await page.keyboard.press('Enter');
  await see(button(page, 'Ajouter un widget')).toBeFocused();
  expect(await accessibility_faults(page)).toEqual([]);
  await press(button(page, 'Terminé'), 'Shift+Tab');
  await see(button(page, 'Modifier')).toBeFocused();

  const elsewhere = await open_dashboard(ADMIN);
  // Width 1/4 comes back as a span of 3 and height M as 9 rows. One block was removed and one
  // added, so there are still six, with the new one last in its own size.
  expect(await arrangement(elsewhere)).toEqual([
    'documentation:failed_count 6×5',
    'annuaire:natural_person_count 6×5',
    'documentation:pending_count 3×9',
    'annuaire:legal_person_count 6×5',
    'annuaire:place_count 6×5',
    'documentation:processed_count 3×5',
  ]);
  await see(block_figure(elsewhere, 'documentation:processed_count')).toHaveText('2');
  expect(await arrangement(await open_dashboard(MEMBER))).toEqual(by_default);

  await button(elsewhere, 'Modifier').click();
  await button(elsewhere, 'Réinitialiser').click();
  await button(elsewhere, 'Supprimer ma disposition').click();
  await see(button(elsewhere, 'Modifier')).toBeEnabled();
  // The arrangement is read once without waiting, so it is polled until the default is back.
  await expect.poll(() => arrangement(elsewhere)).toEqual(by_default);

  // The first browser still holds the id of the layout that the reset has deleted.
  await button(page, 'Modifier').click();
  await button(page, /^Retirer .+Lieux/).click();
  await button(page, 'Terminé').click();
  await see(button(page, 'Modifier')).toBeEnabled();
  // Six blocks less Lieux. Saving has to work even though the layout it was loaded from is gone.
  await see(page.locator(DASHBOARD_BLOCK)).toHaveCount(5);
});
