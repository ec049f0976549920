import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { see } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { DocumentActionsPanel } from './record-processes-panel.tsx';

test('a file that never arrived offers no relaunch: only a resend, when its failure allows one', async () => {
  const firm = await open_firm();
  const panel_of_upload = async (code: string) => {
    const metadata = { pipeline_interruption_code: code };
    const id = await firm.add_document({ title: code, status: 'failed', locator: `envoi://${code}`, metadata });
    return <DocumentActionsPanel documentId={id} host={{ edit_permission: { writable: true } }} />;
  };
  const screen = await render_screen(await panel_of_upload('ENVOI_RESEAU'), { firm });
  await expect.element(page.getByText(/Fichier jamais reçu/)).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Renvoyer le fichier' })).toBeDisabled();

  await screen.rerender(await panel_of_upload('ENVOI_REFUSE_TAILLE'));
  await expect.element(page.getByRole('alert')).toHaveTextContent(/volumineux/);
  expect(page.getByRole('button', { name: /Renvoyer|Relancer/ }).elements()).toEqual([]);

  await screen.rerender(await panel_of_upload('FICHIER_PROTEGE'));
  await expect.element(page.getByRole('alert')).toHaveTextContent(/mot de passe ; déposez-en une copie/);
  expect(page.getByText(/Renvoyer|jamais reçu/).elements()).toEqual([]);
});

test('a document that could not be read is not said to be beyond the user’s rights', async () => {
  const firm = await open_firm();
  const id = await firm.add_document();
  const network = fail_requests(/document-view/);
  const host = { edit_permission: { writable: false } };
  await render_screen(<DocumentActionsPanel documentId={id} host={host} />, { firm });
  await see('Tous les processus');
  await expect.poll(() => QUERY_CLIENT.isFetching()).toBe(0);
  const missing_right = page.getByText(/vos droits actuels/);
  await expect.element(missing_right).not.toBeInTheDocument();
  network.mockRestore();
  await QUERY_CLIENT.invalidateQueries();
  await expect.element(missing_right).toBeVisible();
});
