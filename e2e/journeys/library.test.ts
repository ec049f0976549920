/*
 * Checks the library of documents in a browser against a test backend filled with three documents.
 * The prepare callback sets the shared backend, caller and lease id, which the tests and helpers
 * then read. A test usually opens a signed-in page, acts on a row or its sheet, and compares the
 * screen with what the backend holds. Calls made through the library caller while a page is open
 * stand for a colleague's changes, which the page has to respect.
 */
import { setTimeout } from 'node:timers/promises';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { type LibraryCaller, library_caller } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };

let backend: TestBackend;
let library: LibraryCaller;
/**
 * The lease is looked up by id in the backend because a test changes its title.
 */
let lease_id: string;
prepare(async () => {
  backend = await open_test_backend();
  library = await library_caller(backend, await open_firm(backend, 'Cabinet Keller', USER.email));
  lease_id = await library.add_text({ title: 'Bail Dupont' });
  await library.add_text({ title: 'Statuts Morvan' });
  await library.add_text({ title: 'Procuration' });
  // The worker has to be idle before a page opens, so that the tests do not start on documents
  // still being processed.
  await backend.worker.until_idle();
});

async function open_documents(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, USER);
  await open_library(page);
  // Returning only once this row is drawn means the list has been read. A test that renames
  // Procuration must therefore do so after this helper has returned.
  await see(library_row(page, 'Procuration')).toBeVisible();
  return page;
}

async function file_lease_in(...labels: string[]): Promise<void> {
  // The procedure takes ids, so the labels are resolved first. A label that matches no matter adds
  // no id and raises no error here, and two matters with the same label would both be passed.
  const matters = await library.sql('select id from dossiers where label = any ($1)', labels);
  const p_dossier_ids = matters.map(({ id }) => id);
  await library.procedure('set_document_dossiers', { p_document_id: lease_id, p_dossier_ids });
}

test('a document is renamed in its cell, then described and filed in a new matter from its sheet', async () => {
  const page = await open_documents();
  await library_row(page, 'Bail Dupont').getByText('Bail Dupont', { exact: true }).hover();
  await library_row(page, 'Bail Dupont').getByRole('button', { name: 'Modifier Titre' }).click();
  // The selector matches only a focused textarea, so filling it also proves that the editor took
  // the focus when it opened.
  await page.locator('textarea:focus').fill('Bail Tilleuls');
  await page.keyboard.press('Enter');
  // The write is asynchronous, so the backend is polled instead of being read once.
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
  // A write that fails, however late, keeps what was typed.
  const refuse_late = (route: Route) => setTimeout(300).then(() => route.abort());
  // The handler holds the request for 300 ms before aborting it, so the failure comes well after
  // the key press. It must be in place before Control+Enter and gone before the next attempt, or
  // that one would fail too.
  await page.route('**/update_document_taxonomy', refuse_late);
  await page.keyboard.press('Control+Enter');
  await see(sheet.getByRole('alert')).toContainText('a échoué');
  await page.unroute('**/update_document_taxonomy');
  // The alert has to carry the app's own wording, not the browser's message about a failed fetch.
  await see(sheet.getByRole('alert')).not.toContainText('fetch');
  await see(page.locator('textarea:focus')).toHaveValue('Neuf ans.');
  // Clicking elsewhere takes the focus from the textarea. That sends the kept text again, this
  // time without the aborting route, and the description reaches the backend.
  await sheet.getByText('Résumé (IA)').click();
  // This tag was written through the caller after the page had loaded. Losing it would mean that
  // the sheet wrote back its older values along with the description.
  await see(sheet.locator('[data-slot="meta-section-classification"]')).toContainText('loyer');
  await expect.poll(() => library.document(lease_id)).toMatchObject({ description: 'Neuf ans.' });

  await sheet
    .locator('[data-slot="meta-section-relations"]')
    .getByRole('button', { name: /^Ajouter/ })
    .click();
  await page.getByRole('option', { name: 'Dossiers', exact: true }).click();
  await page.locator('input:focus').fill('SCI Tilleuls');
  await page.getByRole('option', { name: /^Créer/ }).click();
  await see(sheet.locator('[data-slot="meta-section-relations"]')).toContainText('SCI Tilleuls');
  // The scan runs while the sheet is open and filled, so its tabs, sections and new relation are
  // covered too.
  expect(await accessibility_faults(page)).toEqual([]);

  const matter = page.getByRole('treeitem', { name: /^SCI Tilleuls/ });
  await see(matter.locator('[data-slot="explorer-item-count"]')).toHaveText('1');
  await matter.click();
  // An array of one pattern also fixes the number of rows: the new matter must list the lease and
  // nothing else.
  await see(page.locator(LIBRARY_ROW)).toHaveText([/Bail Tilleuls/]);
});

test('a matter is linked from its column, and the library of views applies a view to the open table', async () => {
  await library.procedure('creer_dossier', { p_label: 'Atelier Morvan' });
  const page = await open_documents();
  const add = library_row(page, 'Statuts Morvan').getByRole('button', { name: 'Ajouter à Dossiers' });
  await add.press('Enter');
  await page.getByRole('option', { name: /Atelier Morvan/ }).click();
  // The count in the tree and the cell in the row are two displays of the same link, and both must
  // follow the write without a reload.
  await see(page.getByRole('treeitem', { name: /^Atelier Morvan/ })).toContainText('1');
  await see(library_row(page, 'Statuts Morvan')).toContainText('Atelier Morvan');

  await page.getByRole('main').getByRole('button', { name: /^Vues/ }).click();
  await page.getByText('Toutes les vues…').click();
  await page
    .getByRole('row', { name: /^Kanban par statut/ })
    .getByRole('button', { name: 'Appliquer' })
    .click();
  // The prefix match accepts whichever kanban slot comes first, but it must be inside the open
  // table, since the view is applied there and not in a new place.
  await see(page.locator('[data-slot="documents-table"] [data-slot^="kanban"]').first()).toBeVisible();
});

test('a date known to the month is written from the sheet', async () => {
  const page = await open_documents();
  await library_row(page, 'Bail')
    .getByRole('button', { name: /^Aperçu de/ })
    .press('Enter');
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  const sheet = page.locator('[data-slot="meta-ligne-generee"]');
  await sheet.getByRole('button', { name: 'Modifier Date du document' }).press('Enter');
  await sheet.getByRole('textbox', { name: 'Date de Date du document' }).fill('2024-07-19');
  // The full date 2024-07-19 stays in the field while the precision becomes the month. The row
  // then has to read "juillet 2024", without the 19, and the backend has to hold the precision
  // "mois".
  await sheet.getByRole('combobox', { name: /^Précision/ }).click();
  await page.getByRole('option', { name: 'Mois' }).click();
  await sheet.getByRole('button', { name: 'Valider' }).click();
  await see(library_row(page, 'Bail')).toContainText('juillet 2024');
  await expect.poll(() => library.document(lease_id)).toMatchObject({ document_date_precision: 'mois' });
});

test('a matter is removed in the sheet while another one, which a colleague has just created, stays', async () => {
  await library.procedure('creer_dossier', { p_label: 'Verdier' });
  const page = await open_documents();
  await see(page.getByRole('treeitem', { name: /^Verdier/ })).toBeVisible();
  // Created after the page has shown its tree, so the page may not know this matter. If removing
  // Verdier sent back only the matters known to the page, Roussel would be lost, which the last
  // assertion would catch.
  await library.procedure('creer_dossier', { p_label: 'Roussel' });
  await file_lease_in('Verdier', 'Roussel');

  await library_row(page, 'Bail')
    .getByRole('button', { name: /^Aperçu de/ })
    .press('Enter');
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  const relations = page.locator('[data-slot="meta-section-relations"]');
  await relations.getByRole('button', { name: 'Relations', exact: true }).click();
  await relations.getByRole('button', { name: 'Ajouter à Dossiers' }).press('Enter');
  await page.getByRole('button', { name: 'Retirer Verdier' }).click();
  // Tab leaves the field and so ends the edit before the relations are read.
  await page.getByRole('textbox', { name: /Dossiers$/ }).press('Tab');
  await see(relations).not.toContainText('Verdier');
  await see(relations).toContainText('Roussel');
});

test('a matter opens from its table with its own statistics, and takes in what is added there', async () => {
  await library.procedure('creer_dossier', { p_label: 'Étude Colin' });
  await file_lease_in('Étude Colin');
  const page = await open_documents();
  await page.getByRole('treeitem', { name: 'Dossiers', exact: true }).click();
  // Tables of other tabs can stay in the document while hidden, so only visible rows are
  // considered.
  const matter = page.locator('[data-slot="data-row"]:visible').filter({ hasText: 'Étude Colin' });
  await matter
    .getByRole('button', { name: /^Ouvrir/ })
    .first()
    .press('Enter');
  await see(page.locator(LIBRARY_ROW)).toHaveText([/Bail/]);
  // The figure must count the single document of this matter, not the whole library, which holds
  // at least three.
  await see(page.getByText('sur 1 document chargé').first()).toBeVisible();

  await page.getByRole('main').getByRole('button', { name: 'Ajouter des documents' }).click();
  const wizard = page.getByRole('dialog', { name: 'Ajouter des documents' });
  // The file is built in memory and given straight to the input, so nothing is read from disk and
  // no file chooser opens.
  const file = { name: 'congé.txt', mimeType: 'text/plain', buffer: Buffer.from('Congé donné au preneur.') };
  await wizard.locator('input[type="file"]').first().setInputFiles(file);
  await wizard.getByRole('button', { name: 'Ajouter (1)' }).click();
  // Two rows in this exact order: the added file first, then the lease. The file can only be
  // listed here if the upload also filed it in the matter.
  await see(page.locator(LIBRARY_ROW)).toHaveText([/congé/, /Bail/]);
  await see(page.getByRole('tab', { name: 'Étude Colin', selected: true })).toBeVisible();
});

test('the button of a cell under the row actions can be clicked; an edit without back end is undone in French', async () => {
  const page = await open_documents();
  const row = library_row(page, 'Procuration');
  const add_name = { name: 'Ajouter dans Relations' };
  const cell = row.getByRole('gridcell').filter({ has: page.getByRole('button', add_name) });
  // The cell ends 30 px before the right edge of the table, which is under the row's actions.
  await cell.evaluate((element) => {
    element.style.scrollMarginRight = '30px';
    element.scrollIntoView({ block: 'nearest', inline: 'end' });
  });
  // Checks the premise of the test. With a cell from x = 600, 200 px wide, and actions starting at
  // x = 740, the overlap is 800 - 740 = 60 px. Without an overlap, the check on the button would
  // prove nothing.
  const [box, actions] = [await cell.boundingBox(), await row.locator('[data-slot="row-actions"]').boundingBox()];
  // boundingBox gives null for an element that is not visible. The throw also narrows both types
  // for the arithmetic below.
  if (!box || !actions) throw new Error('The row is not drawn');
  expect(box.x + box.width - actions.x).toBeGreaterThan(30);
  // The pointer stops 40 px to the left of the actions, at mid-height of the cell, so the row is
  // hovered but the actions are not.
  await page.mouse.move(actions.x - 40, box.y + box.height / 2);
  const is_on_top = (button: Element) => {
    // Asks the browser which element is topmost at the centre of the button. An icon inside the
    // button counts as the button; a layer drawn over it gives false. The function runs in the
    // page, so it can use only its argument and the page's globals.
    const { x, y, width, height } = button.getBoundingClientRect();
    return button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
  };
  await see.poll(() => cell.getByRole('button', add_name).evaluate(is_on_top)).toBe(true);

  // Installed once the page has loaded, so the table is already drawn and it is the edit, with the
  // readings after it, that meets the failure.
  await page.route(/\/(functions|rest)\/v1\//, (route) => route.abort());
  await row.getByRole('button', { name: 'Modifier Titre' }).press('Enter');
  await page.locator('textarea:focus').fill('Mandat');
  await page.keyboard.press('Enter');
  await see(page.locator('[data-slot="edit-error"]')).toContainText('Elle a été annulée');
  await see(page.locator('[data-slot="table-read-error"]')).toBeVisible();
  await see(page.locator('[data-slot="classement-provenance-error"]')).toBeVisible();
  // None of the three messages may let the raw text of the browser or an error code through to the
  // reader.
  await see(page.locator('body')).not.toContainText(/Failed to|network_error/);
});

test('in a long library an edit reads its own row again, not the list', async () => {
  // One statement makes 1100 rows without going through the worker, which is why the status is
  // given as processed. The 2020 date places them behind the documents just added in a
  // newest-first order.
  await library.sql(
    `insert into documents (company_id, title, status, created_at)
     select auth.company(), 'Pièce ' || n, 'processed', '2020-01-01' from generate_series(1, 1100) as n`,
  );
  const page = await open_documents();
  // The total is 1100 plus the few other documents, such as 1 103. The optional space allows for
  // the French thousands separator, and the last digit is left open.
  await see(page.getByText(/sur 1\s?10\d$/)).toBeVisible();
  // The listener is attached after the first load, so the array holds only the limits of requests
  // made from the edit onwards.
  const limits: unknown[] = [];
  page.on(
    'request',
    (request) => request.url().endsWith('/documents-page') && limits.push(request.postDataJSON().limit),
  );

  await library_row(page, 'Procuration').getByRole('button', { name: 'Modifier Titre' }).press('Enter');
  await page.locator('textarea:focus').fill('Mandat');
  await page.keyboard.press('Enter');
  // One request with a limit of 20 is expected. A reading of the long list would add an entry or
  // show another limit.
  await expect.poll(() => limits).toEqual([20]);
  await see(library_row(page, 'Mandat')).toBeVisible();
});
