/*
 * Merges one tag into another in the settings while a colleague goes on using the tag that is to
 * disappear. Documents are made in the database and tagged through the colleague's own calls, so
 * the page is not told about them by the test. The first merge follows an outdated preview and
 * must change nothing, the second follows the renewed one and goes through. Afterwards the old
 * word has to lead to the kept tag, and a member sees the result without the means to merge.
 */
import { expect, test } from 'vitest';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { add_document, identity_of } from '../sample-library.ts';
import { see } from '../screens/see.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_settings_menu, show_tags, tags_table } from '../screens/tags.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';

test('two tags are merged while a colleague uses one: only the preview that was read counts', async () => {
  const backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  const colleague = await library_caller(backend, await join_firm(backend, admin, MEMBER));
  const identity = await identity_of(admin);
  async function tag_new_document(title: string, etiquettes: string[]) {
    const document_id = await backend.database.as_system(identity, (tx) => add_document(tx, { title }));
    // A refusal comes back as an error property in the answer, so without this check a document
    // could stay untagged unnoticed.
    expect(await colleague.call('classement/remplacer', { document_id, etiquettes })).not.toHaveProperty('error');
  }
  // Gives one label for each assignment, sorted and with repeats, so that the list shows both
  // which tags are in use and how often.
  const assigned = async () =>
    (await colleague.sql('select libelle from classement_etiquettes order by 1')).map(({ libelle }) => libelle);
  async function open_tags(email: string) {
    const page = await (await open_browser()).newPage();
    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email, password: PASSWORD });
    await open_settings_menu(page);
    await show_tags(page);
    return page;
  }
  // This document carries both tags, so the merge has nothing to transfer for it and can just drop
  // one.
  await tag_new_document('Bail Dupont', ['bail', 'location']);
  await tag_new_document('Bail Martin', ['location']);

  const page = await open_tags(ADMIN);
  const panel = page.locator('[data-slot="tag-merge-panel"]');
  const confirmation = page.locator('[data-slot="destructive-confirm"]');
  await page.getByRole('button', { name: /^Aperçu de location/ }).press('Enter');
  await page.getByRole('button', { name: 'Fusionner cette Étiquette…' }).click();
  await see(page.getByRole('heading', { name: 'Fusionner des Étiquettes' })).toBeFocused();
  await see(panel.getByRole('button', { name: /^Étiquette à absorber/ })).toHaveText('location');
  await panel.getByRole('button', { name: /^Étiquette conservée/ }).click();
  await page.locator('input[aria-label*="Étiquette conservée"]').fill('bai');
  await page.getByRole('menuitemradio', { name: 'bail' }).click();
  await see(panel).toContainText('« location » (absorbée) : 2 usages');
  await panel.getByRole('textbox', { name: /^Motif/ }).fill('Même notion');
  expect(await accessibility_faults(page)).toEqual([]);

  // Leaves the outcome to its caller, because the confirmation closes both after a refused merge
  // and after one that is carried out.
  async function merge() {
    await panel.getByRole('button', { name: 'Fusionner…' }).click();
    await confirmation.getByRole('textbox').fill('FUSIONNER');
    await confirmation.getByRole('button', { name: 'Fusionner définitivement' }).click();
    await see(confirmation).toBeHidden();
  }
  // The preview on the screen still says 2 uses. This third one makes it outdated just before the
  // confirmation.
  await tag_new_document('Bail Leroy', ['location']);
  await merge();
  await see(panel).toContainText("L'aperçu n'est plus à jour");
  await see(panel).toContainText('« location » (absorbée) : 3 usages');
  // One 'bail' and three 'location' are what was there before, so the refused merge has moved
  // nothing, not even a part.
  expect(await assigned()).toEqual(['bail', 'location', 'location', 'location']);

  await merge();
  // Of the three uses of 'location', those of Martin and Leroy are transferred. Dupont already had
  // 'bail', so its use is absorbed: 2 + 1 = 3.
  await see(page.getByText('Fusion faite : 2 assignations transférées, 1 assignation absorbée.').first()).toBeVisible();
  // The list of one pattern also demands that a single row is left. Its first number has to be 3,
  // one use for each document.
  await see(tags_table(page).locator('[data-row-id]')).toHaveText([/^bail\D*3\D/]);
  await panel.locator('[data-slot="tag-merge-journal"]').scrollIntoViewIfNeeded();
  await see(panel).toContainText(/« location » → « bail » · \d{4}-\d\d-\d\d \d\d:\d\d · Même notion/);

  // The colleague still types the old word, which now leads to the kept tag.
  await tag_new_document('Bail Roux', ['location']);
  expect(await assigned()).toEqual(['bail', 'bail', 'bail', 'bail']);
  const member = await open_tags(MEMBER);
  await see(member.getByRole('heading', { name: 'Étiquettes (1)' })).toBeVisible();
  await see(member.getByRole('button', { name: /Fusionner|Purger|Inverser/ })).toHaveCount(0);
  expect(await accessibility_faults(member)).toEqual([]);
});
