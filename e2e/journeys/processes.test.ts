/*
 * Follows the runs of background processes through the interface, first as an administrator who
 * relaunches one, then as an ordinary member who may look but not configure. The setup creates a
 * firm with both users and two texts, lets the worker finish, then records 21 failed runs against
 * one of the texts. The tests rely on those numbers: the administrator looks at the text without
 * failures, the member at the process that has them.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { type LibraryCaller, library_caller } from '../library-caller.ts';
import { prepare } from '../prepare.ts';
import { add_run } from '../sample-library.ts';
import { library_row, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import { join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const ADMIN = 'a.keller@cabinet-keller.fr';
const MEMBER = 'm.petit@cabinet-keller.fr';
const QUOTA_TEXT = 'Plafond du compte du fournisseur atteint';

let backend: TestBackend;
let library: LibraryCaller;
prepare(async () => {
  backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', ADMIN);
  await join_firm(backend, admin, MEMBER);
  library = await library_caller(backend, admin);
  await library.add_text({ title: 'Bail Dupont' });
  const statutes_id = await library.add_text({ title: 'Statuts Morvan' });
  // The ordinary runs of both texts must be over before the tests count runs, and before the
  // failed ones are added.
  await backend.worker.until_idle();
  await backend.database.as_system({ company_id: library.company_id }, async (tx) => {
    const refused = { process_code: 'embeddings', status: 'failed', reason_code: 'PROVIDER_QUOTA_EXHAUSTED' };
    // With 20 rows to a page, 21 runs are the fewest that spill over: the second page starts at
    // "Lignes 21", and one page cannot hold them all.
    for (let count = 0; count < 21; count += 1) await add_run(tx, statutes_id, refused);
  });
});

async function open_page(email: string): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email, password: PASSWORD });
  // Waits until the signed-in interface is shown, since the member's test changes the address
  // straight afterwards.
  await page.locator('[data-slot="user-button"]').waitFor();
  return page;
}

const PREVIEW = { name: /^Aperçu de/ };

test('an administrator relaunches a process, finds its run in the history, and goes on to its page', async () => {
  const page = await open_page(ADMIN);
  await open_library(page);
  await library_row(page, 'Bail Dupont').hover();
  await library_row(page, 'Bail Dupont').getByRole('button', PREVIEW).click();
  await page.getByRole('tab', { name: 'Processus' }).click();
  await page.getByRole('checkbox', { name: 'Sélectionner Découpage' }).click();
  await page.getByRole('button', { name: 'Relancer (1)' }).click();
  await see(page.getByText('1 relancé · 0 refusé')).toBeVisible();
  // The relaunched run has to be finished before the history is opened and its rows are counted.
  await backend.worker.until_idle();
  expect(await accessibility_faults(page)).toEqual([]);

  await page.getByRole('button', { name: 'Historique des passages' }).click();
  const history = page.locator('[data-slot="process-runs-history"]');
  const chunking_runs = history.locator('[data-slot="data-row"]').filter({ hasText: 'Découpage' });
  // One run comes from adding the text during setup, the other from the relaunch above.
  await see(chunking_runs).toHaveCount(2);
  await see(history.getByRole('columnheader', { name: /Document/ })).toHaveCount(0);
  // The quota failures belong to "Statuts Morvan", so they must not leak into the history of "Bail
  // Dupont". The rows were awaited above, which keeps this absence from being checked on an empty
  // list.
  await see(history.getByText(QUOTA_TEXT)).toHaveCount(0);
  await history.getByRole('button', { name: 'Traces anciennes non reliées' }).click();
  await see(history.getByText('Aucun passage enregistré pour ce document')).toBeVisible();

  const outline_run = history.locator('[data-slot="data-row"]').filter({ hasText: 'Plan' }).first();
  await outline_run.hover();
  await outline_run.getByRole('button', PREVIEW).click();
  await history.getByRole('button', { name: 'Versions retenues' }).first().click();
  await see(history.getByText(/^Les valeurs anciennes restent enregistrées/)).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);

  // Following the link must close the history as well as open the page of the process in its own
  // tab.
  await history.getByRole('link', { name: 'Plan' }).click();
  await see(history).toBeHidden();
  await see(page.getByRole('heading', { level: 1, name: 'Extraction du plan' })).toBeVisible();
  await see(page.getByRole('tab', { name: /Extraction du plan/ })).toBeVisible();
});

test('a member pages through the runs of a process, without costs or settings', async () => {
  const page = await open_page(MEMBER);
  // %65 is the percent-encoded letter "e", so this address must lead to the same page as a plain
  // "embeddings".
  await page.goto(`${backend.origin}/app/#/processes/%65mbeddings`);
  await see(page.getByRole('button', { name: 'Réglage du modèle' })).toBeDisabled();
  const runs = page.getByRole('region', { name: 'Derniers passages du cabinet' }).first();
  await runs.scrollIntoViewIfNeeded();
  await runs.getByRole('button', { name: 'Page suivante' }).click();
  await see(runs).toContainText('Lignes 21');
  const refused_run = runs.locator('[data-slot="data-row"]').filter({ hasText: QUOTA_TEXT }).first();
  await refused_run.hover();
  await refused_run.getByRole('button', PREVIEW).click();
  await see(page.locator('[data-slot="process-run-quota"]')).toHaveText(QUOTA_TEXT);
  expect(await accessibility_faults(page)).toEqual([]);

  // The added "?x=1" makes the process name unknown, and the page must say so instead of showing
  // embeddings.
  await page.goto(`${backend.origin}/app/#/processes/embeddings?x=1`);
  await see(page.getByRole('heading', { name: 'Processus indisponible' })).toBeVisible();

  await page.goto(`${backend.origin}/app/#/parametres`);
  await page.locator('[data-section="process_runs"]').click();
  // This list spans documents, hence the column that the history of a single document leaves out.
  // Seeing it first also proves that the table is drawn before the cost column is declared absent.
  await see(page.getByRole('columnheader', { name: /Document/ })).toBeVisible();
  await see(page.getByRole('dialog').getByRole('columnheader', { name: /Coût/ })).toHaveCount(0);
  await page.locator('[data-section="processus"]').click();
  await see(page.getByRole('heading', { name: 'Processus (17)' })).toBeVisible();
});
