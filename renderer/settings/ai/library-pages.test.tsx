import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { button, see } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { RagSettings } from './library-page.tsx';
import { RagBaseSettings } from './passages-page.tsx';

const status = () => expect.poll(() => [...document.querySelectorAll('dd')].map((value) => value.textContent));

async function firm_with_passages(count: number) {
  const firm = await open_firm();
  const dated = { document_date: '2026-03-01', document_date_precision: 'mois' };
  const id = await firm.add_document({ title: 'Bail', ...dated });
  await firm.sql(
    `insert into documents_chunks (company_id, document_id, index_chunk, content, tokens, page, validity_date, embedding_version)
     select auth.company(), $1, n, 'Clause ' || lpad(n::text, 3, '0'), 3, 2, '2026-03-01', 'embed-v1024'
     from generate_series(0, $2 - 1) as n`,
    [id, count],
  );
  return firm;
}

test('the library is counted without the trash, and a document shows its first passages or why it has none', async () => {
  const firm = await firm_with_passages(40);
  await firm.add_document({ title: 'Statuts', status: 'pending' });
  await firm.add_document({ title: 'Brouillon', passages: ['À jeter'], deleted_at: '2026-03-01T10:00:00Z' });
  await render_screen(<RagSettings />, { firm, as: 'membre' });
  await status().toEqual(['2', '1', '1', '40', '400', 'embed-v1024 — 40 passages']);

  await page.getByRole('grid').getByText('Bail').click();
  await page.getByRole('tab', { name: 'Passages' }).click();
  await see('Aperçu des 25 premiers passages (sur 40).');
  await see(/^Rang 0 · 10 caractères · page 2 · embed-v1024 · [-\d]+,? \d\d:\d\d · date du document 2026-03$/);
  await page.getByRole('grid').getByText('Statuts').click();
  await page.getByRole('tab', { name: 'Passages' }).click();
  await see(/pas encore vectorisé/);
});

test('a failed read is not shown as an empty library', async () => {
  const firm = await firm_with_passages(1);
  const network = fail_requests(/rag-collection-read/);
  await render_screen(<RagSettings />, { firm });
  await see('Impossible de lire l’état du fonds vectorisé.');
  expect(document.body.textContent).not.toMatch(/Aucun document|\(0\)/);
  network.mockRestore();
  await button('Réessayer').first().click();
  await see('Documents du fonds (1)');
});

test('passages are walked page by page, and a failed page offers the way back to the first', async () => {
  await render_screen(<RagBaseSettings />, { firm: await firm_with_passages(250) });
  await see('Clause 000');
  await expect.element(button('Page précédente')).toBeDisabled();
  await button('Page suivante').click();
  await page.getByText('Clause 100').click();
  await expect.element(page.getByRole('definition').filter({ hasText: 'Clause 100' })).toBeVisible();

  const network = fail_requests(/rag-collection-read/);
  await button('Page précédente').click();
  await see('Clause 000');
  await expect.element(page.getByRole('definition')).not.toBeInTheDocument();
  await button('Page suivante').click();
  await see('Clause 100');
  expect(network.mock.calls.filter(([url]) => String(url).includes('rag-collection'))).toEqual([]);

  await button('Page suivante').click();
  await expect.element(button('Revenir à la première page')).toBeInTheDocument();
  network.mockRestore();
  await button('Réessayer').click();
  await see('Clause 200');
  await expect.element(button('Page suivante')).toBeDisabled();
});
