/*
 * Drives the settings in a real browser, first as the administrator who changes them and then as a
 * member who reads the journal. The setup opens one firm, lets the member join it and writes runs
 * straight into the database, so that the journal test can name its rows and their count. Both
 * tests come in through open_settings, which signs in on a new page and leaves it with the
 * settings open. They share the back end, so what the first test changes is still in force when
 * the second one starts.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { add_document, add_run } from '../sample-library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  await join_firm(backend, admin, MEMBER);
  const { user } = (await admin.auth.getUser()).data;
  await backend.database.as_system(
    { user_id: user?.id ?? '', company_id: user?.app_metadata.company_id },
    async (tx) => {
      // The day goes behind a literal zero, so ended(5) gives 2026-03-05T10:00:00Z and a day above
      // 9 would give a malformed date.
      const ended = (day: number) => ({ finished_at: `2026-03-0${day}T10:00:00Z` });
      await add_run(tx, await add_document(tx, { title: 'Bail Dupont' }), ended(5));
      await add_run(tx, await add_document(tx, { title: 'Statuts' }), { status: 'running', finished_at: null });
      // The random id belongs to no document, which is how the journal gets its row 'Document
      // supprimé' without anything being deleted.
      await add_run(tx, crypto.randomUUID(), ended(4));
      const older = await add_document(tx, { title: 'Procuration' });
      // With the three runs above, 97 more make the 100 that the journal's heading has to show.
      // Changing this number, or adding a run elsewhere in the setup, breaks that count.
      for (let count = 0; count < 97; count += 1) await add_run(tx, older, ended(2));
      // Refused, and never run.
      await add_document(tx, { title: 'Relevé', status: 'failed' });
    },
  );
});

async function open_settings(email: string): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email, password: PASSWORD });
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  return page;
}

test('an administrator changes the appearance and switches a module off; both survive a reload', async () => {
  const page = await open_settings(ADMIN);
  await page.getByRole('radio', { name: 'Vert forêt' }).click();
  await page.getByRole('radio', { name: 'Normal' }).focus();
  // The key stays down during the check, so the choice has to move on the press itself and not on
  // the release.
  await page.keyboard.down('ArrowRight');
  await see(page.getByRole('radio', { name: 'Large' })).toBeChecked();
  await page.keyboard.up('ArrowRight');
  // Without exact, a name matches as a part of a longer one, and '26' could then hit more than one
  // radio button.
  for (const name of ['Jour / Mois / Année', '17.09', '26'])
    await page.getByRole('radio', { name, exact: true }).click();
  await page.getByRole('switch', { name: /Dates récentes/ }).click();
  // The three choices above have to work together here: day first, dots between, two digits for
  // the year, as in 17.09.26.
  await see(page.locator('[data-slot="date-format-preview"]')).toHaveText(/^\d\d\.\d\d\.\d\d$/);
  expect(await accessibility_faults(page)).toEqual([]);

  await page.locator('[data-section="modules"]').click();
  await page.getByRole('switch', { name: 'Module SEO' }).click();
  await see(page.locator('[data-section="module:seo"]')).toBeHidden();
  await page.getByRole('button', { name: 'Fermer les paramètres' }).click();
  await page.reload();
  // This link is awaited first, because a page that has not drawn its menu yet would also have no
  // link to SEO.
  await see(page.getByRole('link', { name: 'Annuaire' })).toBeAttached();
  await see(page.getByRole('link', { name: 'SEO' })).toHaveCount(0);
  await see(page.locator('html')).toHaveAttribute('data-accent', 'green');
  await see(page.locator('html')).toHaveAttribute('data-density', 'regular');
});

test('a member reads the journal of operations and opens a document from it', async () => {
  const page = await open_settings(MEMBER);
  await page.locator('[data-section="journal"]').click();
  await see(page.getByRole('heading', { name: 'Opérations (100)' })).toBeVisible();
  await see(page.locator('[data-slot="journal-sature"]')).toBeVisible();
  await see(page.locator('[data-section="equipe"]')).toBeHidden();
  expect(await accessibility_faults(page)).toEqual([]);

  const row = (text: string) => page.getByRole('row').filter({ hasText: text });
  await see(row('Document supprimé')).toContainText('Document indisponible');
  await see(row('Document supprimé').locator('[data-slot="open-operation"]')).toHaveCount(0);
  await see(row('Bail Dupont')).toContainText('2026-03-05');
  await see(row('Statuts')).toContainText('En cours');
  // This run has no finishing time, so its row must not show a date of the other runs or of
  // today's year by mistake.
  await see(row('Statuts')).not.toContainText('2026');
  await row('Bail Dupont').hover();
  await page.getByRole('button', { name: 'Ouvrir Bail Dupont' }).click();
  await see(page.getByRole('tab', { name: 'Bail Dupont' })).toBeVisible();
});
