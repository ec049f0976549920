/*
 * Takes a new firm from sign-up to a CSV export through the screens, with an administrator and an
 * invited member on separate pages. The steps depend on each other: the invitation gives the
 * member's address, the company must exist before the import so that its mention can be approved,
 * and the tag and matter set by the member are looked for in the export. Errors of both pages
 * gather in one array, which must be empty at the end.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { open_browser } from '../browser.ts';
import { make_docx } from '../sample-files.ts';
import { block_figure } from '../screens/dashboard.ts';
import { open_directory_table } from '../screens/directory.ts';
import { press, reach } from '../screens/keyboard.ts';
import { LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { search_for, visible_citation } from '../screens/search.ts';
import { see } from '../screens/see.ts';
import { sign_up } from '../screens/sign-in.ts';
import { open_settings_menu } from '../screens/tags.ts';
import { last_email, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';
const COMPANY = 'Transports Galvarin';
const CLAUSE = 'La résiliation exige un préavis de six mois.';
/**
 * The keys become the names of the imported files, and the lease text feeds later steps: the
 * company's name gives the mention to approve, and the clause is what the search and the answer
 * must show. Changing the text here affects all of those.
 */
const FILES = {
  'Bail.md': Buffer.from(`# Bail\n\nLes locaux sont loués à la société ${COMPANY}.\n\n## Congé\n\n${CLAUSE}`),
  'Cession.docx': make_docx('<w:p><w:r><w:t>Cession du fonds de commerce.</w:t></w:r></w:p>'),
};

/**
 * An exact string keeps "Inviter" from also matching "Inviter un membre". Playwright ignores the
 * exact option when the name is a regular expression.
 */
const button = (place: Page | Locator, name: string | RegExp) => place.getByRole('button', { name, exact: true });

test('a new firm goes from its sign-up to an export through the screens alone', async () => {
  const backend = await open_test_backend();
  const errors: string[] = [];
  async function open_page(address: string): Promise<Page> {
    const page = await (await open_browser()).newPage();
    // Both listeners are attached before the page is opened, so errors raised during loading are
    // recorded too. A single console error anywhere on the road fails the test.
    page.on('pageerror', ({ message }) => errors.push(message));
    page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
    await page.goto(address);
    return page;
  }

  const admin = await open_page(`${backend.origin}/app/`);
  await open_firm_and_invite(admin, backend);
  await add_company(admin);

  // The member's page starts from the link in the invitation, so the administrator must have sent
  // it by now.
  const member = await open_page(last_email(backend, MEMBER).link ?? '');
  await accept_invitation(member);
  await import_by_keyboard(member);
  // The import ends on screen before the processing does. Search, citation and mention all need
  // the processed text.
  await backend.worker.until_idle();
  await search_and_read(member);
  await classify_and_relate(member);

  await approve_mention(admin);
  await ask(admin);
  await arrange_dashboard(admin);
  // The first line holds the column headings and is dropped, which leaves one line for each
  // imported document.
  const [, ...rows] = await export_library(admin);
  expect(rows).toHaveLength(2);
  // The semicolons on both sides make these whole, neighbouring cells: the tag, then the matter,
  // both set by the member and exported by the administrator.
  expect(rows.find((row) => row.startsWith('Bail;'))).toContain(';loyer;Affaire Galvarin;');
  expect(errors).toEqual([]);
});

async function open_firm_and_invite(page: Page, backend: TestBackend): Promise<void> {
  await sign_up(page, 'Cabinet Keller', { email: ADMIN, password: PASSWORD });
  // The code field shows that the sign-up has been answered, so the e-mail is read only after it
  // appears.
  await see(page.getByLabel('Code reçu par e-mail')).toBeVisible();
  await page.getByLabel('Code reçu par e-mail').fill(last_email(backend, ADMIN).code ?? '');
  await button(page, 'Valider le code').click();

  await open_settings_menu(page);
  await page.locator('[data-section="equipe"]').click();
  await button(page, 'Inviter un membre').click();
  await page.getByLabel('Email à inviter').fill(MEMBER);
  await button(page, 'Inviter').click();
  // Waiting for the pending row ensures that the invitation has been recorded before the caller
  // looks for its e-mail.
  await see(page.getByRole('row').filter({ hasText: MEMBER })).toContainText('En attente');
  await button(page, 'Fermer les paramètres').click();
}

async function add_company(page: Page): Promise<void> {
  const table = await open_directory_table(page, 'Personnes morales');
  await table.locator('[data-slot="primary-action"]').click();
  const name = page.getByRole('textbox', { name: 'Dénomination' });
  await see(name).toBeFocused();
  await name.fill(COMPANY);
  await button(page, 'Créer').click();
  await see(table.getByText(COMPANY)).toBeVisible();
}

async function accept_invitation(page: Page): Promise<void> {
  await button(page, 'Continuer avec cette adresse').click();
  // A label is matched by substring without regard to case, so "Mot de passe" also finds
  // "Confirmer le mot de passe". The first match is the password itself.
  await page.getByLabel('Mot de passe').first().fill(PASSWORD);
  await page.getByLabel('Confirmer le mot de passe').fill(PASSWORD);
  await button(page, 'Définir le mot de passe et continuer').click();
  await see(page.getByRole('heading', { name: 'Rejoindre' })).toBeHidden();
}

async function import_by_keyboard(page: Page): Promise<void> {
  await press(page.getByRole('link', { name: 'Documentation' }));
  await reach(page.getByRole('tree', { name: 'Navigation' }).getByRole('treeitem').first());
  await press(page.getByRole('treeitem', { name: /^Documents/ }), 'ArrowDown');
  const add = button(page, 'Ajouter des documents').first();
  await press(add);

  const wizard = page.locator('[data-slot="ingest-dialog"]');
  // The wait is registered before the press. The other way round, the chooser could open before
  // anything listens for it.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(button(wizard, 'Parcourir…'))]);
  // With an empty MIME type, only the name and the content can tell the Markdown file from the
  // Word one.
  await chooser.setFiles(Object.entries(FILES).map(([name, buffer]) => ({ name, mimeType: '', buffer })));
  // The focus has to move into the footer by itself, since the next press goes on by keyboard from
  // there.
  await see(wizard.locator('[data-slot="dialog-footer"]')).toBeFocused();
  await press(button(wizard, 'Ajouter (2)'));
  await see(wizard).toHaveCount(0);
  // Closing the dialog must return the focus to the button that opened it, so a keyboard user
  // keeps their place.
  await see(add).toBeFocused();
  await see(page.locator('[data-slot="lot-fin-de-file"]')).toContainText('2 documents ajoutés');
}

async function search_and_read(page: Page): Promise<void> {
  // Typed without its accent, the word must still find "résiliation" in the clause.
  await search_for(page, 'resiliation');
  await button(page.locator('[data-slot="search-result"]'), 'Bail').click();
  await expect.poll(() => visible_citation(page)).toContain(CLAUSE);
}

/** In the sheet of the document that is being read. */
async function classify_and_relate(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  // Sections of another sheet may be present but hidden, so the locator keeps to the visible one.
  const classification = page.locator('[data-slot="meta-section-classification"]:visible');
  await button(classification, 'Ajouter à Étiquettes').press('Enter');
  await page.locator('input:focus').fill('loyer');
  await page.getByRole('option', { name: /^Créer/ }).click();
  await page.locator('input:focus').press('Tab');
  await see(classification).toContainText('loyer');

  const relations = page.locator('[data-slot="meta-section-relations"]:visible');
  await button(relations, 'Ajouter à Relations').click();
  await page.getByRole('option', { name: 'Dossiers', exact: true }).click();
  await page.locator('input:focus').fill('Affaire Galvarin');
  await page.getByRole('option', { name: /^Créer/ }).click();
  await see(relations).toContainText('Affaire Galvarin');
}

/** The processing has found the company's name in the lease. */
async function approve_mention(page: Page): Promise<void> {
  await page.getByRole('link', { name: /^Approbations/ }).click();
  const queue = page.locator('[data-slot="approvals-page"]');
  // A locator is evaluated again at each use. The same one opens the preview here and, at the end,
  // shows by a count of 0 that the mention has left the queue.
  const preview = button(queue, new RegExp(`^Aperçu de.*${COMPANY}`));
  await preview.press('Enter');
  await button(queue, 'Approuver').click();
  // The first button opens a confirmation dialog. This one, with the same name, is looked up
  // inside the dialog.
  await button(page.getByRole('dialog'), 'Approuver').click();
  await see(page.getByRole('dialog')).toHaveCount(0);
  await see(preview).toHaveCount(0);
}

async function ask(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'IA', exact: true }).click();
  // The question does not contain the six months, so the answer can only quote the clause from the
  // imported lease.
  await page.getByLabel('Votre question').fill('Quel est le préavis ?');
  await page.keyboard.press('Enter');
  await see(page.locator('[data-slot="conversation-answer"]')).toContainText(CLAUSE);
}

async function arrange_dashboard(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Tableau de bord' }).click();
  await button(page, 'Modifier').click();
  await button(page, 'Ajouter un widget').click();
  await page.getByRole('menuitem', { name: 'Nombre — Documents traités' }).click();
  await button(page, 'Terminé').click();
  await see(button(page, 'Modifier')).toBeEnabled();
  // After a reload the widget can only come from the stored arrangement, not from the state of the
  // page. Its figure of 2 stands for the two imported files.
  await page.reload();
  const figure = block_figure(page, 'documentation:processed_count');
  await page.locator('[data-dash-block="documentation:processed_count"]').scrollIntoViewIfNeeded();
  await see(figure).toHaveText('2');
}

/** Returns the lines of the CSV file. */
async function export_library(page: Page): Promise<string[]> {
  await open_library(page);
  await see(page.locator(LIBRARY_ROW)).toHaveCount(2);
  // The export starts once both rows and the member's tag are on screen, so it does not run
  // against a table that is still loading.
  await see(library_row(page, 'Bail')).toContainText('loyer');
  await button(page.getByRole('main'), 'Vues').click();
  await button(page, 'Exporter').click();
  const [file] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('menuitem', { name: 'En CSV (tableur)' }).click(),
  ]);
  // Trimming removes the final line break, which would otherwise add an empty line: "a\r\nb\r\n"
  // gives two entries instead of three.
  return (await readFile(await file.path(), 'utf8')).trim().split('\r\n');
}
