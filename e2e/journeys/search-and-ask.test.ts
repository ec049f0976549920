import { expect as see } from '@playwright/test';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { accessibility_faults } from '../accessibility.ts';
import { open_browser } from '../browser.ts';
import { search_for, visible_citation } from '../screens/search.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD, type TestBackend } from '../test-backend.ts';

const EMAIL = 'a.keller@cabinet-keller.fr';
const CLAUSE = 'La résiliation exige un préavis de six mois.';
const FILLER = Array.from({ length: 40 }, (_, at) => `## Article ${at + 1}\n\nLe lot ${at} est loué en l’état.\n\n`);
const DOCUMENTS = [
  {
    title: 'Bail Dupont',
    content_markdown: `# Bail\n\n${FILLER.join('')}## Congé\n\nLa **résiliation** exige un préavis de six mois.`,
    document_date: '2023-12-31',
    tags: ['immobilier'],
  },
  { title: 'Note sociale', content_markdown: 'La résiliation du contrat de travail est judiciaire.' },
];

let backend: TestBackend;
beforeAll(async () => {
  backend = await open_test_backend();
  const admin = await open_firm(backend, 'Cabinet Keller', EMAIL);
  for (const body of DOCUMENTS) expect((await admin.functions.invoke('ingest-document', { body })).error).toBeNull();
  await backend.worker.until_idle();
});

async function open_page(): Promise<Page> {
  const page = await (await open_browser()).newPage();
  await page.goto(`${backend.origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  return page;
}

const cited = (page: Page) => expect.poll(() => visible_citation(page), { timeout: 15_000 });

test('a search without accents is narrowed, lands on the highlighted passage, and is found again as it was', async () => {
  const page = await open_page();
  await search_for(page, 'resiliation');
  const results = page.locator('[data-slot="search-result"]');
  await see(results).toHaveCount(2);

  await page.getByLabel('Période — du').fill('2024-05-01');
  await page.getByLabel('au', { exact: true }).fill('2024-04-30');
  await see(page.getByText('Période invalide')).toBeVisible();
  await page.getByLabel('Période — du').fill('');
  await page.getByRole('button', { name: 'Filtres avancés' }).click();
  await page.getByRole('checkbox', { name: /immobilier/i }).click();
  await see(results).toHaveCount(1);
  await see(results).toContainText('Antérieure à la date demandée');
  expect(await accessibility_faults(page)).toEqual([]);

  await results.getByRole('button', { name: 'Bail Dupont' }).click();
  await cited(page).toContain(CLAUSE.slice(0, -1));
  await page.getByRole('button', { name: 'Précédent' }).click();
  await see(page.getByRole('button', { name: 'Filtres avancés (1)' })).toBeVisible();
  await see(results).toHaveCount(1);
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
