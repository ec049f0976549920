import { use } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { DOCUMENT_DELETE_REQUEST_CONTEXT, DocumentDeleteScope } from './document-delete.tsx';

function Source({ id, title }: { id: string; title: string }) {
  const request_delete = use(DOCUMENT_DELETE_REQUEST_CONTEXT);
  return (
    <button type="button" onClick={() => request_delete?.({ id, title })}>
      {title}
    </button>
  );
}

test('a cited source is deleted under its current title, and a failed deletion is reported', async () => {
  const firm = await open_firm();
  const id = await firm.add_document({ title: 'Bail renommé' });
  await render_screen(
    <DocumentDeleteScope>
      <Source id={crypto.randomUUID()} title="Disparu" />
      <Source id={id} title="Bail cité" />
    </DocumentDeleteScope>,
    { firm },
  );
  const dialog = page.getByRole('dialog');
  await page.getByRole('button', { name: 'Disparu' }).click();
  await expect.element(dialog).toHaveTextContent('Disparu');
  await dialog.getByRole('button', { name: 'Supprimer' }).click();
  await expect.element(dialog.getByRole('alert')).toBeVisible();
  await dialog.getByRole('button', { name: 'Annuler' }).click();

  await page.getByRole('button', { name: 'Bail cité' }).click();
  await expect.element(dialog).toHaveTextContent('Bail renommé');
  expect(dialog.getByRole('alert').query()).toBeNull();
  await dialog.getByRole('button', { name: 'Supprimer' }).click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(await firm.sql('select title from documents where deleted_at is not null')).toEqual([
    { title: 'Bail renommé' },
  ]);
});

test('a title that comes late does not change which document the dialog asks about', async () => {
  const firm = await open_firm();
  const [slow, quick] = await Promise.all(['Bail', 'Statuts'].map((title) => firm.add_document({ title })));
  const { fetch } = window;
  const held = Promise.withResolvers<void>();
  const delivered = Promise.withResolvers<void>();
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (!String(request[1]?.body).includes(slow ?? '')) return fetch(...request);
    await held.promise;
    return fetch(...request).finally(() => setTimeout(delivered.resolve, 200));
  });
  await render_screen(
    <DocumentDeleteScope>
      <Source id={slow ?? ''} title="Bail" />
      <Source id={quick ?? ''} title="Statuts" />
    </DocumentDeleteScope>,
    { firm },
  );
  const slow_source = page.getByRole('button', { name: 'Bail' }).element();
  await userEvent.click(slow_source);
  await page.getByRole('button', { name: 'Statuts' }).click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog).toHaveTextContent('Statuts');
  // Its menu, too, may have been late.
  slow_source.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  held.resolve();
  await delivered.promise;
  await expect.element(dialog).toHaveTextContent('Statuts');
});
