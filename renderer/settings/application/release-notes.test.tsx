import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { NouveautesSettings } from './release-notes.tsx';

type UpdateBridge = NonNullable<typeof window.misesAJour>;

test('an announced update can be installed once at a time, even without a journal', async () => {
  const bridge = {
    surPrete: vi.fn<UpdateBridge['surPrete']>(() => () => {}),
    surEtat: vi.fn((_listener: (state: { etat: string }) => void) => () => {}),
    redemarrerEtInstaller: vi.fn(),
  };
  vi.stubGlobal('misesAJour', bridge);
  onTestFinished(() => void vi.unstubAllGlobals());
  await render(<NouveautesSettings journal={[]} />);
  await expect.element(page.getByText('Aucune nouveauté à afficher')).toBeVisible();
  const install = page.getByRole('button', { name: 'Installer la mise à jour' });
  await expect.element(install).not.toBeInTheDocument();

  bridge.surPrete.mock.lastCall?.[0](null, []);
  await expect.element(page.getByRole('button', { name: /Nouvelle version/ })).toBeVisible();
  await expect.element(page.getByText(/ne publie pas de notes/)).toBeVisible();
  await install.click();
  expect(bridge.redemarrerEtInstaller).toHaveBeenCalledOnce();

  bridge.surEtat.mock.lastCall?.[0]({ etat: 'installation' });
  await expect.element(page.getByRole('button', { name: 'Installation en cours…' })).toBeDisabled();
  bridge.surEtat.mock.lastCall?.[0]({ etat: 'echec' });
  await expect.element(install).toBeEnabled();
});
