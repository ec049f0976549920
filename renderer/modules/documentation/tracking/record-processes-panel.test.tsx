import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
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
