import { expect as see } from '@playwright/test';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { type LibraryCaller, library_caller } from '../library-caller.ts';
import { LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };

let backend: TestBackend;
let library: LibraryCaller;
let lease_id: string;
beforeAll(async () => {
  backend = await open_test_backend();
  library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', USER.email));
  lease_id = await library.add_text({ title: 'Bail Dupont' });
  await library.add_text({ title: 'Statuts Morvan' });
  await library.add_text({ title: 'Procuration' });
  await backend.worker.until_idle();
});

async function open_documents(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  await open_library(page);
  await see(page.locator(LIBRARY_ROW)).toHaveCount(3);
  return page;
}

async function choose_in_row_menu(page: Page, title: string, action: string): Promise<void> {
  await library_row(page, title).getByText(title, { exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: action, exact: true }).click();
}

test('a document is renamed in its cell, then described and filed in a new matter from its sheet', async () => {
  const page = await open_documents();
  await library_row(page, 'Bail Dupont').getByText('Bail Dupont', { exact: true }).hover();
  await library_row(page, 'Bail Dupont').getByRole('button', { name: 'Modifier Titre' }).click();
  await page.locator('textarea:focus').fill('Bail Tilleuls');
  await page.keyboard.press('Enter');
  await expect.poll(() => library.document(lease_id)).toMatchObject({ title: 'Bail Tilleuls' });

  await library_row(page, 'Bail Tilleuls')
    .getByRole('button', { name: /^Aperçu de/ })
    .click();
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  const sheet = page.locator('[data-slot="meta-ligne-generee"]');
  await see(sheet).toContainText('Bail Tilleuls');

  // A tag that a colleague adds meanwhile survives the write of the description.
  await library.call('classement/remplacer', { document_id: lease_id, etiquettes: ['loyer'] });
  await sheet.locator('[data-slot="meta-sub-description"] [data-slot="field-cell"]').hover();
  await sheet.getByRole('button', { name: /Description/ }).click();
  await page.locator('textarea:focus').fill('Neuf ans.');
  await sheet.getByText('Résumé (IA)').click();
  await see(sheet.locator('[data-slot="meta-section-classification"]')).toContainText('loyer');
  expect(await library.document(lease_id)).toMatchObject({ description: 'Neuf ans.' });

  await sheet
    .locator('[data-slot="meta-section-relations"]')
    .getByRole('button', { name: /^Ajouter/ })
    .click();
  await page.getByText('Dossiers', { exact: true }).last().click();
  await page.locator('input:focus').fill('SCI Tilleuls');
  await page.getByRole('option', { name: /^Créer/ }).click();
  await see(sheet.locator('[data-slot="meta-section-relations"]')).toContainText('SCI Tilleuls');
  expect(await accessibility_faults(page)).toEqual([]);

  const matter = page.getByRole('treeitem', { name: /^SCI Tilleuls/ });
  await see(matter.locator('[data-slot="explorer-item-count"]')).toHaveText('1');
  await matter.click();
  await see(page.locator(LIBRARY_ROW)).toHaveText([/Bail Tilleuls/]);
});

test('a matter is linked from the relations cell, and the library of views applies a view to the open table', async () => {
  await library.procedure('creer_dossier', { p_label: 'Atelier Morvan' });
  const page = await open_documents();
  const add = library_row(page, 'Statuts Morvan').getByRole('button', { name: 'Ajouter dans Relations' });
  await add.press('Enter');
  await page.getByRole('menuitem', { name: 'Dossiers' }).click();
  await page.getByRole('option', { name: /Atelier Morvan/ }).click();
  await see(page.getByRole('treeitem', { name: /^Atelier Morvan/ })).toContainText('1');
  await see(library_row(page, 'Statuts Morvan')).toContainText('Atelier Morvan');

  await page.getByRole('main').getByRole('button', { name: /^Vues/ }).click();
  await page.getByText('Toutes les vues…').click();
  await page
    .getByRole('row', { name: /^Kanban par statut/ })
    .getByRole('button', { name: 'Appliquer' })
    .click();
  await see(page.locator('[data-slot="documents-table"] [data-slot^="kanban"]').first()).toBeVisible();
});

test('a document goes to the trash, comes back, and is purged once its title is typed', async () => {
  const page = await open_documents();
  const notice = page.locator('[data-slot="lifecycle-notice"]');
  const dialog = page.locator('[role="dialog"], [role="alertdialog"]');
  for (const title of ['Statuts Morvan', 'Procuration']) {
    await choose_in_row_menu(page, title, 'Supprimer');
    await dialog.getByRole('button', { name: 'Supprimer' }).click();
    await see(notice).toContainText(`« ${title} » déplacé dans la corbeille`);
    await see(library_row(page, title)).toHaveCount(0);
  }

  await page.locator('[data-slot="trash-toggle"]').click();
  await choose_in_row_menu(page, 'Statuts Morvan', 'Restaurer');
  await see(page.locator(LIBRARY_ROW)).toHaveText([/Procuration/]);

  await choose_in_row_menu(page, 'Procuration', 'Supprimer définitivement');
  const confirm = dialog.getByRole('button', { name: 'Supprimer définitivement' });
  await see(confirm).toBeDisabled();
  await dialog.getByRole('textbox').fill('Procuration');
  await confirm.click();
  await see(page.getByText('Corbeille vide')).toBeVisible();

  await page.locator('[data-slot="trash-toggle"]').click();
  await see(page.locator(LIBRARY_ROW)).toHaveCount(2);
  expect(await library.sql('select title from documents where deleted_at is not null')).toEqual([]);
});
