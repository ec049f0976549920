/*
 * Follows documents from the import wizard through the worker to their final status, with
 * duplicates, broken files, outages and a reload on the way. `open_firm_with_lease` gives each
 * test a firm of its own on the shared back end, with a lease already processed for new files to
 * collide with, and returns a reader of the firm's documents. `open_wizard` hands files to the
 * page. Each test ends by comparing the reader's result with the exact set of documents expected,
 * so an extra document fails it as well as a missing one.
 */
import { randomUUID } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser, open_window } from '../browser.ts';
import { unique_pdf } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { identity_of } from '../sample-library.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

/**
 * 300 distinct words, from `clause0` to `clause299`. `NEAR_LEASE` adds a single one, so it is
 * nearly the same text without being identical.
 */
const LEASE = Array.from({ length: 300 }, (_, index) => `clause${index}`).join(' ');
const NEAR_LEASE = `${LEASE} Avenant.`;
/** Longer than a deposit or a new version may carry. */
const LONG_TAG = 'clause de non-concurrence et de non-sollicitation de clientèle';
const LETTER = 'Cher confrère, voici le congé.';
/** A file is read by a process of its own, and the worker takes the documents one after the other. */
const BATCH_END = { timeout: 120_000 };

let backend: TestBackend;
prepare(async () => {
  backend = await open_test_backend();
});

/** Signs `page` in to a new firm that has one lease, and opens its library. Returns a reader of the firm's documents. */
async function open_firm_with_lease(page: Page, ...others: { title: string; content_markdown: string }[]) {
  // A random address makes a new account each time, which keeps the documents of one test out of
  // the next, although the firm's name is the same.
  const email = `${randomUUID()}@cabinet-keller.fr`;
  const client = await open_firm(backend, 'Cabinet Keller', email);
  const firm = await identity_of(client);
  const lease = { title: 'Bail', content_markdown: LEASE };
  const { data } = await client.functions.invoke('ingest-document', { body: lease });
  // Tags are set by a call of their own after the deposit, because `LONG_TAG` would not fit in the
  // deposit itself.
  const body = { document_id: data.document_id, etiquettes: ['loyer', LONG_TAG] };
  expect(await client.functions.invoke('classement/remplacer', { body })).toMatchObject({ error: null });
  for (const other of others) await client.functions.invoke('ingest-document', { body: other });
  // The lease has to be processed before the page opens, so that the files of the test meet a
  // finished document.
  await backend.worker.until_idle();
  await sign_in(page, { email, password: PASSWORD });
  await open_library(page);
  return async () => {
    await backend.worker.until_idle();
    // Reads the database rather than the page, and only the rows of this firm, since the tests
    // share the back end.
    const rows = await backend.database.as_system(firm, (tx) =>
      tx.rows<{ title: string; status: string }>('select title, status from documents where company_id = $1', [
        firm.company_id,
      ]),
    );
    // A `degraded` document counts as processed here. Titles are the keys, so two documents of the
    // same title would show as one.
    return Object.fromEntries(rows.map(({ title, status }) => [title, status.replace('degraded', 'processed')]));
  };
}

async function new_page(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  return page;
}

async function open_wizard(page: Page, files: Record<string, string | Buffer> = {}) {
  await page.getByRole('button', { name: 'Ajouter des documents' }).first().click();
  const given = Object.entries(files).map(([name, content]) => ({ name, mimeType: '', buffer: Buffer.from(content) }));
  if (given.length > 0) await page.locator('#ingest-dialog-file').setInputFiles(given);
  return page.locator('[data-slot="ingest-dialog"]');
}

test('a duplicate is skipped, a near duplicate is added as decided, and a broken file is named with its reason', async () => {
  const page = await new_page();
  const documents = await open_firm_with_lease(page);
  const files = {
    'acte.pdf': unique_pdf(),
    'jumeau.txt': LEASE,
    'proche.txt': NEAR_LEASE,
    'abime.pdf': '%PDF-1.4 rien',
  };
  const wizard = await open_wizard(page, files);
  const submit = wizard.getByRole('button', { name: /^Ajouter \(/ });
  const file_row = (name: string) => wizard.locator('[data-slot="data-row"]').filter({ hasText: name });
  await see(file_row('jumeau.txt')).toContainText('Identique');
  // Nothing can be sent while a file still waits for a decision. The number in the label can
  // change with the decisions, so the pattern stops at the bracket.
  await see(submit).toBeDisabled();
  expect(await accessibility_faults(page)).toEqual([]);

  // The first file to decide about is shown. The keyboard keeps its place after a tag is typed for it.
  const add_tag = wizard.getByRole('button', { name: 'Ajouter à Étiquettes' });
  await add_tag.press('Enter');
  await page.getByRole('dialog', { name: 'Modifier Étiquettes' }).getByRole('textbox').fill('avenant');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await see(add_tag).toBeFocused();
  await see(wizard).toContainText('ne s’applique pas au document existant');

  // One file is left out and one is kept, so with `acte.pdf` 2 are added. `abime.pdf` is sent too
  // and fails, which makes the 1 failure of the end notice.
  for (const [name, choice] of [
    ['jumeau.txt', 'Écarter le fichier'],
    ['proche.txt', 'Ajouter comme document distinct'],
  ] as const) {
    await file_row(name).getByText('À trancher').click();
    await page.getByRole('option', { name: choice }).click();
  }

  // A half-typed date has no value yet: it is finished before another file takes its place.
  await file_row('proche.txt').getByText('proche.txt').click();
  const date = wizard.locator('input[type="date"]');
  await date.press('1');
  await file_row('jumeau.txt').getByText('jumeau.txt').click();
  await see(date).toBeFocused();
  await date.fill('2026-03-15');

  // The existing document opens beside the import, which comes back with its tab.
  await file_row('jumeau.txt').getByText('jumeau.txt').click();
  await wizard.getByRole('button', { name: "Ouvrir l'existant" }).click();
  await see(page.getByRole('tab', { name: 'Bail', selected: true })).toBeVisible();
  await see(wizard).toHaveCount(0);
  await page.getByRole('tab', { name: 'Documents' }).click();
  // Cancelling asks first; going on must keep the files and the decisions made above.
  await wizard.getByRole('button', { name: 'Annuler' }).click();
  await page.getByRole('button', { name: 'Continuer l’ajout' }).click();
  await submit.click();
  await see(wizard).toHaveCount(0);

  const notice = page.locator('[data-slot="lot-fin-de-file"]');
  await see(notice).toContainText(/2 documents ajoutés.*1 fichier en échec.*abime\.pdf.+endommagé/, BATCH_END);
  // `jumeau` must be missing from this list: a skipped file leaves no document, while a broken one
  // leaves a failed one.
  await expect
    .poll(documents, BATCH_END)
    .toEqual({ Bail: 'processed', acte: 'processed', proche: 'processed', abime: 'failed' });
});

test('in the desktop window, a near duplicate found in a folder while it is sent can still be added', async () => {
  const [folder, programs] = [join(backend.data_folder, 'pieces'), join(backend.data_folder, 'programs')];
  for (const path of [folder, programs]) mkdirSync(path);
  const files = { 'acte.pdf': unique_pdf(), 'jumeau.txt': LEASE, 'proche.txt': NEAR_LEASE, 'vide.txt': '' };
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  // Two small scripts answer in place of the folder choosers of Linux and macOS: each prints the
  // path of the folder, as if the user had picked it.
  for (const chooser of ['zenity', 'osascript']) {
    writeFileSync(join(programs, chooser), `#!/bin/sh\necho '${folder}'\n`, { mode: 0o755 });
  }
  // First in the path, so that the scripts are found before the installed programs, and set before
  // the window opens.
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`);
  // Runs whether the test passes or fails, so the changed path does not reach the next test.
  onTestFinished(() => void vi.unstubAllEnvs());

  const [page] = (await open_window(backend.data_folder, `${backend.origin}/app/`)).pages();
  if (!page) throw new Error('no window');
  await page.setViewportSize({ width: 1280, height: 800 });
  const documents = await open_firm_with_lease(page);
  const wizard = await open_wizard(page);
  await wizard.getByRole('button', { name: 'Choisir un dossier…' }).click();
  // All 4 files are counted: the duplicates of this folder come to light only during the sending.
  await wizard.getByRole('button', { name: 'Ajouter (4)' }).click();

  const notice = page.locator('[data-slot="lot-fin-de-file"]');
  await see(notice).toContainText(
    /1 document ajouté.*aucun texte.*1 déjà présent.*jumeau\.txt : déjà dans le fonds, sous le titre « Bail »/,
    BATCH_END,
  );
  // `proche.txt` is the one left to decide, and adding it takes the notice from 1 document to 2.
  // The empty file stays as a failed document.
  await page.locator('[data-slot="lot-doublon-a-valider"]').getByRole('button', { name: 'Ajouter quand même' }).click();
  await see(notice).toContainText('2 documents ajoutés', BATCH_END);
  await expect
    .poll(documents, BATCH_END)
    .toEqual({ Bail: 'processed', acte: 'processed', proche: 'processed', vide: 'failed' });
});

test('the wizard is retried after a failed reservation, adds nothing when it is left while it waits, and an outage is retried', async () => {
  const page = await new_page();
  const documents = await open_firm_with_lease(page);
  const held_send = new EventEmitter();
  await page.route('**/ingest-document', (route) => route.abort());
  // The button counts 1 of these 2 files: `plan.dwg` is left out of the number, but still ends up
  // as a failed document.
  const wizard = await open_wizard(page, { 'un.txt': 'Premier.', 'plan.dwg': 'x' });
  await wizard.getByRole('button', { name: 'Ajouter (1)' }).click();
  await see(page.locator('[data-slot="ingest-failures-toast"]')).toContainText('rien n’a été envoyé');

  await page.unrouteAll();
  // `once` has to be called before the event is emitted, as an emitter does not remember past
  // events. Until then the request that carries the text of `un.txt` stays pending, while the
  // others go through.
  const is_cut = once(held_send, 'cut');
  await page.route('**/ingest-document', (route) =>
    route.request().postData()?.includes('Premier.') ? is_cut.then(() => route.abort()) : route.continue(),
  );
  await wizard.getByRole('button', { name: 'Ajouter (1)' }).click();
  await see(wizard).toHaveCount(0);
  // The first batch is still held, so this one has to wait its turn and can be abandoned before it
  // starts.
  await open_wizard(page, { 'deux.txt': 'Second.' });
  await wizard.getByRole('button', { name: 'Ajouter (1)' }).click();
  await see(wizard.getByRole('button', { name: 'Ajout en cours…' })).toBeVisible();
  await wizard.getByRole('button', { name: 'Annuler' }).click();
  await page.getByRole('button', { name: 'Fermer et effacer' }).click();
  await see(wizard).toHaveCount(0);
  await see(page.locator('[data-slot="lot-refus-apres-fermeture"]')).toContainText('avant qu’il commence');

  // Fails the first send only now, after the second import has been given up.
  held_send.emit('cut');
  const notice = page.locator('[data-slot="lot-fin-de-file"]');
  await see(notice).toContainText(/un\.txt.+interrompu.*plan\.dwg/, BATCH_END);
  await page.unrouteAll();
  await notice.getByRole('button', { name: 'Réessayer' }).click();
  await see(notice).toContainText(/1 document ajouté.*1 fichier en échec/, BATCH_END);
  // `deux` is absent: the import that was left while it waited added nothing.
  await expect.poll(documents, BATCH_END).toEqual({ Bail: 'processed', un: 'processed', 'plan.dwg': 'failed' });
});

test('an import that meets an outage says so, and goes on by itself', async () => {
  const page = await new_page();
  const documents = await open_firm_with_lease(page);
  const wizard = await open_wizard(page, { 'un.txt': 'Premier.', 'acte.pdf': unique_pdf() });
  // Waiting for the enabled button makes the outage fall on the sending and not on the wizard's
  // preparation.
  await see(wizard.getByRole('button', { name: 'Ajouter (2)' })).toBeEnabled();
  await page.route(/\/(rest|functions|auth)\/v1\//, (route) => route.abort());
  await wizard.getByRole('button', { name: 'Ajouter (2)' }).click();
  const outage = page.locator('[data-slot="lot-serveur-absent"]');
  await see(outage).toContainText('zelu reprendra');
  // No button is pressed after the requests get through again: the import must resume alone.
  await page.unrouteAll();
  await see(page.locator('[data-slot="lot-fin-de-file"]')).toContainText('2 documents ajoutés', BATCH_END);
  await see(outage).toHaveCount(0);
  await expect.poll(documents, BATCH_END).toEqual({ Bail: 'processed', un: 'processed', acte: 'processed' });
});

test('a new version is typed, survives a refusal and a failed send, and a reload marks an unsent file as failed', async () => {
  const page = await new_page();
  const documents = await open_firm_with_lease(page, { title: 'lettre', content_markdown: LETTER });
  await library_row(page, 'Bail').getByText('Bail', { exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Publier une nouvelle version' }).click();
  const wizard = page.locator('[data-slot="ingest-dialog"]');
  await see(wizard.getByLabel('Texte du document')).toBeFocused();
  // The same text is already in the firm as `lettre`, which is why publishing it is refused.
  await wizard.getByLabel('Texte du document').fill(LETTER);
  await wizard.getByRole('button', { name: 'Publier la version' }).click();
  await see(wizard.getByRole('alert')).toContainText('contenu');
  await see(wizard.getByLabel('Texte du document')).toHaveValue(LETTER);
  await wizard.getByLabel('Texte du document').fill('Le loyer est révisé.');
  await see(wizard.getByText('loyer', { exact: true })).toBeVisible();
  await wizard.getByRole('button', { name: 'Ce qui va se passer' }).click();
  await see(page.locator('[data-slot="ingest-plan-cout-lot"]')).toContainText('Coût estimé du dépôt');
  await page.keyboard.press('Escape');

  await page.route('**/ingest-document', (route) => route.abort());
  await wizard.getByRole('button', { name: 'Publier la version' }).click();
  await see(wizard.getByRole('button', { name: 'Réessayer' })).toBeVisible();
  await page.unroute('**/ingest-document');
  await wizard.getByRole('button', { name: 'Réessayer' }).click();
  await see(wizard).toHaveCount(0);
  await see(page.locator('[data-slot="documents-suivi"]')).toHaveCount(0, BATCH_END);

  // Returning without a decision leaves the request pending. The file's text never arrives, but a
  // call without `content_markdown` goes through, so the file can still be announced.
  await page.route('**/ingest-document', (route) =>
    route.request().postData()?.includes('content_markdown') ? undefined : route.continue(),
  );
  await open_wizard(page, { 'perdu.txt': 'Jamais reçu.' });
  await wizard.getByRole('button', { name: 'Ajouter (1)' }).click();
  await see(wizard).toHaveCount(0);
  // Accepts the question that a page may ask before it is left. It has to be registered before the
  // reload.
  page.on('dialog', (question) => void question.accept());
  await page.reload();
  // The new version adds no other title, so `Bail` stays as it was. `perdu` was announced but its
  // text did not arrive, so it ends as failed.
  await expect.poll(documents, BATCH_END).toEqual({ Bail: 'processed', lettre: 'processed', perdu: 'failed' });
});
