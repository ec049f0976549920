/*
 * Drives a browser through creating a table that fails on its second column, then checks that the
 * user can finish it or get rid of it. Both tests sign in through open_notebook and call
 * fail_half_way, which leaves one column of two created and returns the assistant dialog still
 * open. The first test resumes that table after a reload and adds a row to it; the second discards
 * one such table and keeps another under a different name.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { prepare } from '../prepare.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  await open_firm(backend, 'Cabinet Keller', ADMIN);
});

async function open_notebook(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: ADMIN, password: PASSWORD });
  await page.getByRole('link', { name: 'Bloc-notes' }).click();
  return page;
}

/** Describes a table of two columns in the assistant, and has its creation fail after the first one. */
async function fail_half_way(page: Page, name: string) {
  await page.getByRole('main').getByRole('button', { name: 'Nouvelle table' }).click();
  const assistant = page.getByRole('dialog', { name: 'Nouvelle table' });
  await assistant.getByRole('radio', { name: 'Table simple' }).click();
  // Submitting before anything is filled in must raise the alert; its disappearance is checked
  // once the columns are complete.
  await assistant.getByRole('button', { name: 'Créer la table' }).click();
  await see(assistant.getByRole('alert')).toContainText('choisissez un type');

  // The lookahead keeps "Nom de la colonne" from matching, which would make the locator ambiguous.
  await assistant.getByRole('textbox', { name: /^Nom(?! de)/ }).fill(name);
  await assistant.getByRole('textbox', { name: /^Description/ }).fill('Pour tous les dossiers');
  await assistant.getByRole('button', { name: 'Ajouter une colonne' }).click();
  await see(assistant.getByLabel('Nom de la colonne').nth(1)).toBeFocused();
  for (const [index, [label, type]] of (
    [
      ['Objet', 'Texte'],
      ['État', 'Sélecteur'],
    ] as const
  ).entries()) {
    await assistant.getByLabel('Nom de la colonne').nth(index).fill(label);
    await assistant.getByLabel('Type de colonne').nth(index).click();
    await page.getByRole('option', { name: type, exact: true }).click();
  }
  // Left without nth because one value field exists at this point; Enter then adds the second,
  // which takes the focus.
  const values = assistant.getByLabel('Valeur', { exact: true });
  await values.fill('À plaider');
  await values.press('Enter');
  await see(values.nth(1)).toBeFocused();
  await see(assistant.getByRole('alert')).toHaveCount(0);

  // Aborts a single request, the one adding the value of the second column. "Objet" is created by
  // then, hence "1 colonnes sur 2", and a later attempt gets through because the route is used up.
  await page.route('**/add-list-value', (route) => route.abort(), { times: 1 });
  await assistant.getByRole('button', { name: 'Créer la table' }).click();
  await see(assistant.getByRole('alert')).toContainText('La création n’a pas abouti');
  await see(assistant).toContainText('1 colonnes sur 2');
  await see(assistant.getByLabel('Nom de la colonne').first()).toBeDisabled();
  return assistant;
}

test('a table whose creation failed half-way is resumed after a reload, opened and filled', async () => {
  const page = await open_notebook();
  const assistant = await fail_half_way(page, 'Plaidoiries');
  expect(await accessibility_faults(page)).toEqual([]);
  // Both listeners must be in place before the reload, which stays blocked until the dialog is
  // answered. The promise captures the dialog for the check on its type, while the handler accepts
  // it.
  const question = page.waitForEvent('dialog');
  page.once('dialog', (asked) => void asked.accept());
  await page.reload();
  expect((await question).type()).toBe('beforeunload');
  await page.getByRole('main').getByRole('button', { name: 'Nouvelle table' }).click();
  // A locator is resolved again at each use, so the one obtained before the reload finds the newly
  // opened dialog.
  await see(assistant).toContainText('1 colonnes sur 2');
  await assistant.getByRole('button', { name: 'Reprendre la création des colonnes' }).click();

  const table = page.locator('[data-slot="firm-table-view"]');
  await see(table).toContainText('Aucune ligne');
  await table.getByRole('button', { name: 'Créer', exact: true }).click();
  const form = page.getByRole('dialog', { name: 'Ajouter à Plaidoiries' });
  await form.getByLabel(/^Objet/).fill('Référé expertise');
  await form.getByLabel(/^État/).click();
  await page.getByRole('option', { name: 'À plaider' }).click();
  await form.getByRole('button', { name: 'Créer' }).click();
  // "À plaider" is the value whose first request was aborted, so its presence here shows that
  // resuming added it.
  await see(table.getByRole('row').filter({ hasText: 'Référé expertise' })).toContainText('À plaider');
  expect(await accessibility_faults(page)).toEqual([]);
});

test('an incomplete table goes to the trash or stays, as the user decides', async () => {
  const page = await open_notebook();
  const list = page.locator('[data-slot="empty-module-page"]');
  const abandoned = await fail_half_way(page, 'Formations');
  await abandoned.getByRole('button', { name: 'Annuler' }).click();
  // The first attempt to trash the table fails and must leave the assistant open with an alert;
  // the second one reaches the backend.
  await page.route('**/trash-table', (route) => route.abort(), { times: 1 });
  await page.getByRole('button', { name: 'Mettre à la corbeille' }).click();
  await see(abandoned.getByRole('alert')).toContainText('La mise à la corbeille a été refusée');
  await abandoned.getByRole('button', { name: 'Mettre la table à la corbeille' }).click();
  await page.getByRole('button', { name: 'Mettre à la corbeille' }).click();
  await see(page.getByRole('dialog')).toHaveCount(0);

  const kept = await fail_half_way(page, 'Véhicules');
  await kept.getByRole('button', { name: 'Fermer sans terminer' }).click();
  await page.getByRole('button', { name: 'Fermer en laissant la table' }).click();
  // Waiting for the kept table first matters: the negative check below would pass at once on a
  // list that has not loaded yet.
  await see(list).toContainText('Véhicules');
  await see(list).not.toContainText('Formations');
});
