import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { see } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { DocumentsHome } from '../library/documents-home.tsx';

const rows = () => document.querySelectorAll('[data-slot="data-row"]').length;

test('ticked documents of the trash come back together; one that a colleague has restored is named and leaves', async () => {
  const firm = await open_firm();
  const bail = await firm.add_document({ title: 'Bail' });
  const others = [await firm.add_document({ title: 'Cession' }), await firm.add_document({ title: 'Statuts' })];
  const change = (action: string, document_id: string) => firm.call('document-lifecycle', { action, document_id });
  for (const id of [bail, ...others]) await change('delete', id);
  await page.viewport(1400, 900);
  await render_screen(<DocumentsHome />, { firm });
  await page.getByRole('button', { name: 'Corbeille' }).click();
  await expect.poll(rows).toBe(3);

  await page.getByRole('checkbox', { name: 'Tout sélectionner' }).click();
  await change('restore', bail);
  await page.getByRole('button', { name: 'Actions', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Restaurer' }).click();
  await expect.element(page.getByText(/^1 document n’a pas pu être restauré/)).toBeVisible();
  await expect.poll(rows).toBe(0);
});

test('the trash never leaves out what was deleted since it was last open', async () => {
  const firm = await open_firm();
  const by_colleague = await firm.add_document({ title: 'Bail' });
  await firm.add_document({ title: 'Cession' });
  await page.viewport(1400, 900);
  await render_screen(<DocumentsHome />, { firm });
  const trash = page.getByRole('button', { name: 'Corbeille' });
  await trash.click();
  await see('Corbeille vide');
  await trash.click();
  await expect.poll(rows).toBe(2);
  await firm.call('document-lifecycle', { action: 'delete', document_id: by_colleague });
  await QUERY_CLIENT.invalidateQueries();
  await expect.poll(rows).toBe(1);
  await open_unreadable_trash();
  await expect.poll(rows).toBe(1);

  await trash.click();
  await page.getByRole('button', { name: 'Supprimer « Cession »' }).click();
  await page.getByRole('button', { name: 'Supprimer', exact: true }).click();
  await see(/déplacé dans la corbeille/);
  await open_unreadable_trash();
  await expect.poll(rows).toBe(2);

  async function open_unreadable_trash() {
    const network = fail_requests(/documents-(page|changes)/);
    await trash.click();
    await see('Impossible de charger les données.');
    network.mockRestore();
    await page.getByRole('button', { name: 'Réessayer' }).click();
  }
});
