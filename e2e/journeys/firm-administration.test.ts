/*
 * Drives the settings of a firm as an administrator and as an ordinary member: invitations,
 * batches of imported documents, and the store that holds the originals. The tests share one
 * backend and one firm, prepared with both accounts, and each signs in on a page of its own. Small
 * helpers open a section, press a button in a table row and import files, waiting for the worker
 * before they return. The storage test needs an S3 server and is skipped where none can be
 * obtained.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { at_the_end } from '../at-the-end.ts';
import { open_browser, stored_in_page } from '../browser.ts';
import { obtain_peer } from '../peers/peer.ts';
import { open_s3_store, S3_SERVER } from '../peers/s3-store.ts';
import { prepare } from '../prepare.ts';
import { make_docx } from '../sample-files.ts';
import { escape_until, SOON } from '../screens/keyboard.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, last_email, open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';
const GUEST = 'j.roux@cabinet-keller.fr';

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
  await join_firm(backend, await open_firm(backend, 'Cabinet Keller', ADMIN), MEMBER);
});

async function open_page(email: string): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email, password: PASSWORD });
  return page;
}

/**
 * The exact option applies to plain strings only; a pattern decides for itself how much of the
 * name it covers.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const close_settings = (page: Page) => button(page, 'Fermer les paramètres').click();
/**
 * Limited to the dialog, because the library behind the settings has rows too.
 */
const row = (page: Page, text: string) => page.getByRole('dialog').getByRole('row').filter({ hasText: text });

async function open_settings(page: Page, section: string) {
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Paramètres' }).click();
  await page.locator(`[data-section="${section}"]`).click();
}

/**
 * Hovers first, so that a button shown only under the pointer can be pressed.
 */
async function press_in_row(page: Page, text: string, name: string | RegExp) {
  await row(page, text).hover();
  await row(page, text).getByRole('button', { name }).click();
}

/**
 * Takes file names with their contents, and returns once the rows are visible and the worker is
 * idle, so callers can rely on processed documents.
 */
async function import_files(page: Page, files: Record<string, string | Buffer>) {
  await open_library(page);
  await page.getByRole('button', { name: 'Ajouter des documents' }).first().click();
  // The type is left empty, so nothing but the name and the content tells what a file is.
  const given = Object.entries(files).map(([name, content]) => ({ name, mimeType: '', buffer: Buffer.from(content) }));
  await page.locator('#ingest-dialog-file').setInputFiles(given);
  // The wait starts together with the click; begun afterwards, it could miss the short-lived
  // message.
  await Promise.all([
    // It shows for a few seconds only, once the files are there and not just their rows.
    page
      .getByText(/^\d+ documents? ajoutés?$/)
      .first()
      .waitFor(),
    button(page, `Ajouter (${given.length})`).click(),
  ]);
  // The table now shows only the documents that are still being processed.
  await button(page, 'Retirer toutes les conditions').click();
  // Rows carry the name without its extension: bail.txt is looked for as bail.
  for (const { name } of given) await see(library_row(page, name.replace(/\.\w+$/, ''))).toBeVisible();
  await backend.worker.until_idle();
}

test('an administrator invites a colleague, sends the invitation again and revokes it', async () => {
  const page = await open_page(ADMIN);
  await open_settings(page, 'equipe');
  await button(page, 'Inviter un membre').click();
  await page.getByLabel('Email à inviter').fill('j.roux@cabinet');
  // The address has no dot after the @, so the button stays disabled until a full one is given.
  await see(button(page, 'Inviter')).toBeDisabled();
  await page.getByLabel('Email à inviter').fill(GUEST);
  await page.keyboard.press('Enter');
  await see(row(page, GUEST)).toContainText('En attente');
  // Kept for comparison: sending the invitation again has to produce a different email, not just a
  // message on screen.
  const first_email = last_email(backend, GUEST);
  expect(await accessibility_faults(page)).toEqual([]);

  await press_in_row(page, GUEST, /^Renvoyer/);
  await see(page.getByText('Invitation renvoyée', { exact: true })).toBeVisible();
  expect(last_email(backend, GUEST)).not.toEqual(first_email);
  await press_in_row(page, GUEST, /^Annuler l’invitation/);
  await see(page.getByRole('heading', { name: 'Invitations (0)' })).toBeVisible();
});

test('a member cancels a batch and restores it, and only reads the firm’s settings', async () => {
  const page = await open_page(MEMBER);
  // Two files in one import make one batch, which is the 2 expected in the question before it is
  // cancelled.
  await import_files(page, { 'bail.txt': 'Bail commercial de neuf ans.', 'statuts.txt': 'Statuts de la société.' });
  await open_settings(page, 'module:documentation');
  await see(page.getByText(/Seul un administrateur peut le modifier/).first()).toBeVisible();
  // Checked after the notice above is visible. On a section that had not loaded yet, a count of
  // zero would pass without proving anything.
  await see(button(page, /Personnaliser|Enregistrer/)).toHaveCount(0);
  await see(page.locator('[data-slot="duplicatas-settings"], [data-section="storage"]')).toHaveCount(0);
  await see(row(page, 'Vous')).toContainText('Actif');
  expect(await accessibility_faults(page)).toEqual([]);

  await press_in_row(page, 'Vous', /^Annuler le lot/);
  await see(page.getByText(/2 document\(s\) partent à la corbeille/)).toBeVisible();
  await button(page, 'Mettre le lot à la corbeille').click();
  await see(row(page, 'Vous')).toContainText('Annulé');
  // The library lies behind the open settings, so its rows are counted rather than expected to be
  // visible.
  await see(library_row(page, 'statuts')).toHaveCount(0);

  await press_in_row(page, 'Vous', /^Restaurer le lot/);
  await button(page, 'Restaurer le lot').click();
  await see(row(page, 'Vous')).toContainText('Actif');
  await see(library_row(page, 'statuts')).toHaveCount(1);

  await page.locator('[data-section="profil-cabinet"]').click();
  await see(page.getByLabel('Dénomination')).toBeDisabled();
  expect(await accessibility_faults(page)).toEqual([]);
});

// Decided when the tests are collected, before any backend is opened.
test.skipIf(!obtain_peer(S3_SERVER))(
  'an original goes to the firm’s S3 store, which then cannot be moved',
  async () => {
    const { store, close } = await open_s3_store();
    // Registered at once rather than called on the last line, which a failed expectation would
    // never reach.
    at_the_end(close);
    const page = await open_page(ADMIN);
    // Bodies are requested as the responses arrive and awaited together at the end, so the whole
    // visit to the settings is covered.
    const responses: Promise<string>[] = [];
    page.on('response', (response) => {
      if (/storage.backend|settings-read/.test(response.url())) responses.push(response.text());
    });
    await open_settings(page, 'storage');
    await button(page, 'Ajouter un backend S3').click();
    // The keys of the store double as the ends of the field ids: bucket fills
    // #storage-backend-bucket. A missing value is typed as empty text.
    for (const [key, value] of Object.entries(store)) await page.locator(`#storage-backend-${key}`).fill(value ?? '');
    await button(page, 'Ajouter').click();
    await press_in_row(page, store.bucket, /^Tester/);
    await see(page.locator('[data-slot="storage-backend-test-result"]')).toContainText('Connexion réussie');
    await press_in_row(page, store.bucket, /^Activer/);
    // Activating one store puts the other on standby, so the import below goes to the S3 store.
    await see(row(page, 'Stockage fourni par zelu')).toContainText('en veille');
    expect(await accessibility_faults(page)).toEqual([]);
    await close_settings(page);

    const deed = make_docx('<w:p><w:r><w:t>Cession du fonds de commerce.</w:t></w:r></w:p>');
    await import_files(page, { 'cession.docx': deed, 'note.txt': 'Note au dossier.' });

    await open_settings(page, 'storage');
    await press_in_row(page, store.bucket, /^Modifier le backend/);
    // The secret is not filled in again when the settings are edited.
    await see(page.locator('#storage-backend-secret_access_key')).toHaveValue('');
    // Originals now lie in the first bucket, so pointing the store at another must be refused.
    await page.locator('#storage-backend-bucket').fill('ailleurs');
    await button(page, 'Remplacer').click();
    await see(page.locator('[data-slot="storage-backend-error"]')).toContainText('ils deviendraient illisibles');
    await escape_until(() => see(button(page, 'Fermer et effacer')).toBeVisible(SOON), page);
    await button(page, 'Fermer et effacer').click();
    await close_settings(page);

    await library_row(page, 'cession').hover();
    await library_row(page, 'cession')
      .getByRole('button', { name: /nouvel onglet/ })
      .first()
      .click();
    await button(page, /Mode de visualisation/).click();
    await page.getByRole('menuitemradio', { name: /^Original/ }).click();
    // Listened for before the click, since the download may start at once.
    const started = page.waitForEvent('download');
    await page.getByRole('button', { name: /Télécharger le fichier/ }).click();
    // Compares the bytes with those given at import, so a converted copy would not pass.
    expect(await readFile(await (await started).path())).toEqual(deed);

    // With no response collected, the search for the keys below would pass on almost nothing.
    expect(responses.length).toBeGreaterThan(0);
    const received = [...(await Promise.all(responses)), await stored_in_page(page)].join();
    // Neither half of the key pair may come back, in a response or in what the page stores.
    for (const key of [store.access_key_id, store.secret_access_key]) expect(received).not.toContain(key);
  },
);
