import { readFile } from 'node:fs/promises';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { library_caller } from '../library-caller.ts';
import { escape_until, SOON } from '../screens/keyboard.ts';
import { LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const COLLEAGUE = 'h.morel@cabinet-keller.fr';
const FORMULA = '=1+1 cession';

// Neither the order of deposit nor one sort alone gives the order of the view.
const DOCUMENTS = [
  { title: 'Bail à Évry', date: '2026-03-10' },
  { title: FORMULA, date: '2026-03-10' },
  { title: 'Bail résilié', date: '2026-03-12' },
  { title: 'Procuration', date: '2026-03-15' },
  { title: 'Cession « Forêt » ; suite', date: '2026-03-20' },
  { title: 'Avenant au bail', date: '2026-01-05' },
  { title: 'Bail rural', date: '2026-03-10' },
];
const SHOWN = ['Cession « Forêt » ; suite', FORMULA, 'Bail à Évry', 'Bail rural', 'Avenant au bail'];

const button = (place: Page | Locator, name: string | RegExp) => place.getByRole('button', { name, exact: true });

async function choose(trigger: Locator, item: string | RegExp): Promise<void> {
  await trigger.click();
  await trigger.page().getByRole('menuitemradio', { name: item, exact: true }).click();
}

async function open_criteria(page: Page, kind: string): Promise<Locator> {
  await choose(button(page, 'Type de critère à ajouter'), kind);
  return page.getByRole('dialog', { name: `Critère : ${kind}` });
}

/** Every panel is checked for accessibility as the user leaves it. */
async function close(panel: Locator): Promise<void> {
  await see(panel.page().getByRole('menu')).toHaveCount(0);
  expect(await accessibility_faults(panel.page(), '[role="dialog"]')).toEqual([]);
  await escape_until(() => see(panel).toBeHidden(SOON), panel.page());
}

async function add_title_condition(group: Locator, operator: string, text: string): Promise<void> {
  await button(group, 'Ajouter un filtre').click();
  await choose(button(group, /^Opérateur/).last(), operator);
  await group.getByRole('textbox', { name: 'Valeur du filtre' }).last().fill(text);
}

async function build_view(page: Page): Promise<void> {
  const filters = await open_criteria(page, 'Filtrer');
  await add_title_condition(filters, 'ne contient pas', 'résilié');
  await button(filters, 'Ajouter un groupe de filtres').click();
  const nested = filters.locator('[data-slot="filter-group"][data-depth="1"]');
  await choose(button(nested, /^Combinaison/), /^Au moins/);
  for (const word of ['bail', 'cession']) await add_title_condition(nested, 'contient', word);
  await close(filters);

  const sorts = await open_criteria(page, 'Trier');
  await button(sorts, 'Ajouter un tri').click();
  await button(sorts, 'Ajouter un tri').click();
  await button(sorts, /^Réordonner le tri par Date du document/).press('ArrowUp');
  await close(sorts);

  const grouping = await open_criteria(page, 'Grouper');
  await button(grouping, 'Ajouter un groupement').click();
  await choose(button(grouping, /^Champ/), /^Date du document/);
  await choose(button(grouping, /^Grain de date/), 'Année');
  await close(grouping);

  const colors = await open_criteria(page, 'Colorer');
  await button(colors, 'Ajouter une règle').click();
  await colors.getByRole('textbox', { name: 'Valeur de la règle' }).fill('Bail rural');
  await choose(button(colors, /^Peinture/), 'La ligne entière');
  await button(colors, 'Ajouter une règle').click();
  await choose(button(colors, /^Champ/).last(), 'Statut');
  await close(colors);

  await button(page, 'Colonnes affichées').click();
  const columns = page.getByRole('dialog', { name: 'Colonnes affichées' });
  await button(columns, 'Tout masquer').click();
  for (const name of ['Date du document', /^Étiquettes/]) await columns.getByRole('switch', { name }).click();
  await columns.locator('[data-column-key="document_date"] [data-slot="column-grip"]').focus();
  for (const key of ['Space', 'ArrowDown', 'Space']) await page.keyboard.press(key);
  await close(columns);
}

async function see_view(page: Page): Promise<void> {
  await see(page.locator('[data-slot="view-criteria"] [data-opens-criteria]')).toContainText([
    'Filtre · 3',
    'Groupé : Date du document',
    'Trié : Date du document ↓ +1',
    'Couleurs · 2',
  ]);
  await see(page.locator(LIBRARY_ROW)).toHaveCount(SHOWN.length);
  await see(page.locator(LIBRARY_ROW)).toContainText(SHOWN);
  await see(page.locator('[data-slot="documents-table"] [data-slot="group-row"]')).toHaveText([/2026/]);
  await see(page.getByRole('columnheader')).toHaveText([
    /^Titre/,
    /^Classification|^Étiquettes/,
    /^Date du/,
    'Actions',
  ]);

  const fill = (title: string) => library_row(page, title).evaluate((row) => getComputedStyle(row).background);
  await page.mouse.move(0, 0);
  await expect.poll(async () => (await fill('Bail à Évry')) === (await fill('Avenant au bail'))).toBe(true);
  expect(await fill('Bail rural')).not.toBe(await fill('Bail à Évry'));
}

test('a view survives a reload, is saved for the firm, applied by a colleague and exported', async () => {
  const backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  await join_firm(backend, admin, COLLEAGUE);
  const library = await library_caller(backend, admin);
  for (const { title } of DOCUMENTS) await library.add_text({ title });
  await backend.worker.until_idle();
  for (const { title, date } of DOCUMENTS) {
    await library.sql(`update documents set document_date = $2 where title = $1`, title, date);
  }

  const errors: Error[] = [];
  async function open_documents(email: string): Promise<Page> {
    const page = await (await open_browser()).newPage();
    page.on('pageerror', (error) => errors.push(error));
    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email, password: PASSWORD });
    await open_library(page);
    await see(page.locator(LIBRARY_ROW)).toHaveCount(DOCUMENTS.length);
    return page;
  }
  const open_views = (page: Page) => button(page.getByRole('main'), 'Vues').click();

  const page = await open_documents(ADMIN);
  await build_view(page);
  await see_view(page);
  await page.reload();
  await open_library(page);
  await see_view(page);

  await open_views(page);
  await button(page, 'Enregistrer la vue actuelle…').click();
  await page.getByRole('textbox', { name: 'Nom de la vue' }).fill('Baux et cessions à suivre');
  await page.getByRole('radio', { name: 'Cabinet' }).click();
  await button(page, 'Enregistrer la vue actuelle').click();
  await see(page.getByRole('dialog', { name: 'Vues' })).toBeHidden();

  const colleague = await open_documents(COLLEAGUE);
  await open_views(colleague);
  await button(colleague, 'Baux et cessions à suivre Vue du cabinet').click();
  await see_view(colleague);

  await open_views(colleague);
  await see(button(colleague, 'Supprimer la vue')).toBeDisabled();
  await see(button(colleague, /^Rétablir/)).toHaveCount(0);
  await button(colleague, 'Exporter').click();
  const [file] = await Promise.all([
    colleague.waitForEvent('download'),
    colleague.getByRole('menuitem', { name: 'En CSV (tableur)' }).click(),
  ]);
  expect(file.suggestedFilename()).toMatch(/^baux-et-cessions-a-suivre-\d{8}\.csv$/);
  expect((await readFile(await file.path(), 'utf8')).split('\r\n')).toEqual([
    '\uFEFFTitre;Date du document;Étiquettes',
    '"Cession « Forêt » ; suite";2026-03-20;',
    `'${FORMULA};2026-03-10;`,
    'Bail à Évry;2026-03-10;',
    'Bail rural;2026-03-10;',
    'Avenant au bail;2026-01-05;',
    '',
  ]);

  // The explorer's entry leads back to all documents, and so does deleting the view.
  await open_library(colleague);
  await see(colleague.locator(LIBRARY_ROW)).toHaveCount(DOCUMENTS.length);
  await open_views(page);
  await button(page, 'Baux et cessions à suivre Vue du cabinet').click();
  await open_views(page);
  await button(page, 'Supprimer la vue').click();
  await button(page, /^Supprimer/)
    .last()
    .click();
  await see(page.locator(LIBRARY_ROW)).toHaveCount(DOCUMENTS.length);
  await see(page.getByRole('tab', { name: 'Documents' })).toBeVisible();
  expect(errors).toEqual([]);
});
