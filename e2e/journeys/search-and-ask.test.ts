/*
 * Checks that searching and asking questions both lead to the exact passage of a document, and
 * that originals and drafts survive the trip. The setup ingests three documents and waits for the
 * worker, so the tests start from a searchable library. Two of them mention "résiliation", and the
 * lease among these holds the quoted clause. Most checks end in cited, which polls the highlighted
 * text of the reader; the last test also configures a model provider whose replies it scripts.
 */
import { readFile } from 'node:fs/promises';
import type { SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { see } from '#e2e/screens/see.ts';
import { accessibility_faults } from '../accessibility.ts';
import { at_the_end } from '../at-the-end.ts';
import { open_browser } from '../browser.ts';
import { open_ai_provider } from '../peers/ai-provider.ts';
import { prepare } from '../prepare.ts';
import { DOCX_TYPE, make_docx } from '../sample-files.ts';
import { library_row, open_library } from '../screens/library.ts';
import { search_for, visible_citation } from '../screens/search.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
const CLAUSE = 'La résiliation exige un préavis de six mois.';
/**
 * Forty sections, "Article 1" about lot 0 up to "Article 40" about lot 39, keep the clause away
 * from the top of the lease, so opening it on the passage takes more than showing the beginning.
 */
const FILLER = Array.from({ length: 40 }, (_, at) => `## Article ${at + 1}\n\nLe lot ${at} est loué en l’état.\n\n`);
const DEED = make_docx('<w:p><w:r><w:t>Cession du fonds de commerce.</w:t></w:r></w:p>');
const DOCUMENTS = [
  {
    title: 'Bail Dupont',
    content_markdown: `# Bail\n\n${FILLER.join('')}## Congé\n\nLa **résiliation** exige un préavis de six mois.`,
    document_date: '2023-12-31',
    tags: ['immobilier'],
  },
  { title: 'Note sociale', content_markdown: 'La résiliation du contrat de travail est judiciaire.' },
  { title: 'Cession été', file_base64: DEED.toString('base64'), file_mime: DOCX_TYPE },
];

let backend: TestBackend;
let admin: SupabaseClient;
prepare(async () => {
  backend = await open_test_backend();
  admin = await open_firm(backend, 'Cabinet Keller', EMAIL);
  // invoke reports a failure in its result instead of throwing, so without this check a refused
  // document would go unnoticed until a search came up short.
  for (const body of DOCUMENTS) expect((await admin.functions.invoke('ingest-document', { body })).error).toBeNull();
  await backend.worker.until_idle();
});

async function open_page(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  return page;
}

async function open_document(page: Page, title: string): Promise<void> {
  await open_library(page);
  const row = library_row(page, title);
  await row.hover();
  await row.getByRole('button', { name: /nouvel onglet/ }).click();
}

/**
 * Returns a retrying assertion, to be completed with a matcher and awaited, because the passage is
 * highlighted some time after the click.
 */
const cited = (page: Page) => expect.poll(() => visible_citation(page));

test('a search without accents is narrowed, lands on the highlighted passage, and is found again as it was', async () => {
  const page = await open_page();
  await search_for(page, 'resiliation');
  const results = page.locator('[data-slot="search-result"]');
  await see(results).toHaveCount(2);

  // The start is one day after the end, which must be reported as an invalid period. Emptying the
  // start below leaves 2024-04-30 as the end.
  await page.getByLabel('Période — du').fill('2024-05-01');
  await page.getByLabel('au', { exact: true }).fill('2024-04-30');
  await see(page.getByText('Période invalide')).toBeVisible();
  await page.getByLabel('Période — du').fill('');
  await page.getByRole('button', { name: 'Filtres avancés' }).click();
  await page.getByRole('checkbox', { name: /immobilier/i }).click();
  await see(results).toHaveCount(1);
  // The lease is dated 2023-12-31, before the requested 2024-04-30: it stays in the results with a
  // warning.
  await see(results).toContainText('Antérieure à la date demandée');
  expect(await accessibility_faults(page)).toEqual([]);

  await results.getByRole('button', { name: 'Bail Dupont' }).click();
  // Dropping the last character leaves the clause without its full stop, so the check does not
  // depend on the highlight including it.
  await cited(page).toContain(CLAUSE.slice(0, -1));
  await page.getByRole('button', { name: 'Précédent' }).click();
  await see(page.getByRole('button', { name: 'Filtres avancés (1)' })).toBeVisible();
  await see(results).toHaveCount(1);

  // Two results again show that a new search is no longer narrowed by the tag ticked earlier.
  await search_for(page, 'résiliation');
  await see(results).toHaveCount(2);
  await see(results.first().getByRole('button').first()).toBeFocused();
});

test('an answer cites its source, which opens on the quoted sentence', async () => {
  const page = await open_page();
  await page.getByLabel('Votre question').fill('Quel est le préavis ?');
  await page.keyboard.press('Enter');
  await page.locator('[data-slot="conversation-source"]').getByRole('button', { name: /Congé/ }).click();
  await cited(page).toBe(CLAUSE);
  await see(page.locator('[data-slot="conversation-answer"]')).toBeVisible();
  expect(await accessibility_faults(page)).toEqual([]);
});

test('an original is downloaded as it was sent', async () => {
  const page = await open_page();
  await open_document(page, 'Cession été');
  await page.getByRole('button', { name: 'Mode de visualisation' }).click();
  await page.getByRole('menuitemradio', { name: 'Original (DOCX)' }).click();
  // The wait starts before the click, or a quick download could be missed.
  const started = page.waitForEvent('download');
  await page.getByRole('button', { name: /Télécharger le fichier/ }).click();
  const download = await started;
  // No file name was sent with the document, so the suggested one is its title plus the extension.
  // The buffers are compared by content.
  expect([download.suggestedFilename(), await readFile(await download.path())]).toEqual(['Cession été.docx', DEED]);
});

test('a model’s answer loads nothing, and its source opens beside a text that is being edited', async () => {
  const peer = await open_ai_provider();
  at_the_end(peer.close);
  const body = { provider: 'mistral', model: 'mistral-small-latest', api_key: 'cle' };
  expect((await admin.functions.invoke('configure-provider', { body })).error).toBeNull();
  const table = `${'| Résiliation '.repeat(6)}|\n${'| - '.repeat(6)}|`;
  // The image, the link and the raw tag must not become elements of the page, while "[1]" must
  // still lead to its source. The table adds six columns of header without any row.
  const content = `Six mois [1] ![plan](/piege) [ici](/piege) <img src="/piege">\n\n${table}`;
  // Replies are picked by a text found in the prompt and must be registered before the question is
  // asked.
  peer.mock.onMessage('Passage [1] :', { content: '{}' });
  peer.mock.onMessage('Question : Quel préavis', { content });

  const page = await open_page();
  await open_document(page, 'Note sociale');
  await page.getByRole('button', { name: 'Éditer le corps du document' }).click();
  await page.locator('.editor-text').fill('Brouillon');
  await page.getByRole('tab', { name: 'IA', exact: true }).click();
  await page.locator('[data-slot="conversation-new"]').click();
  await page.getByLabel('Votre question').fill('Quel préavis ?');
  await page.keyboard.press('Enter');
  // The usage line and the text are awaited first, as an answer still empty would also contain no
  // image or link.
  await see(page.locator('[data-slot="conversation-usage"]')).toBeVisible();
  const answer = page.locator('[data-slot="conversation-answer"]');
  await see(answer).toContainText('Six mois [1]');
  await see(answer.locator('img, a')).toHaveCount(0);

  await answer.getByRole('button', { name: /Congé/ }).click();
  await cited(page).toBe(CLAUSE);
  // The draft was never saved, so opening the source beside it must not have replaced or reloaded
  // the editor.
  await see(page.locator('.editor-text')).toHaveText('Brouillon');
  expect(await accessibility_faults(page)).toEqual([]);
});
