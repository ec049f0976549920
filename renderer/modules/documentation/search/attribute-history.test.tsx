import { afterEach, expect, test, vi } from 'vitest';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { AttributeHistoryResults } from './attribute-history.tsx';

afterEach(() => vi.unstubAllGlobals());

const line = (values: object) => ({
  ...{ id: crypto.randomUUID(), noeud_id: crypto.randomUUID(), actor: null, origin: 'app' },
  ...{ created_at: '2026-03-05T10:00:00Z', valeur_apres: null },
  ...values,
});

test('former values are searched at each submission, and a masked one is never shown', async () => {
  const screen = await render_screen(<AttributeHistoryResults query=" du " submitId={1} />);
  await expect.element(screen.getByText(/Saisissez au moins 3 caractères/)).toBeVisible();
  await screen.rerender(<AttributeHistoryResults query="dupont" submitId={2} />);
  await expect.element(screen.getByText(/Aucune valeur ancienne/)).toBeVisible();
  await screen.rerender(<AttributeHistoryResults query={'clause '.repeat(50)} submitId={2} />);
  await expect
    .element(screen.getByRole('alert'))
    .toHaveTextContent(/^Les valeurs .* le texte dépasse 256 caractères\.$/);

  const lignes = [
    line({ attribut_code: 'nom', valeur_avant: 'Dupont' }),
    line({ attribut_code: 'iban', valeur_avant: 'FR76 0000', masque: true }),
  ];
  const answer = { mode: 'recherche', lignes, nb: 2, tronque: true, limite: 5, seuil: null };
  const real_fetch = fetch;
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) =>
    String(call[0]).includes('historique') ? Response.json(answer) : real_fetch(...call),
  );
  await screen.rerender(<AttributeHistoryResults query="dupont" submitId={3} />);
  await expect.element(screen.getByRole('listitem').first()).toHaveTextContent(/^Dupontnom.*\(supprimée\).*Système/);
  await expect.element(screen.getByRole('listitem').last()).toHaveTextContent(/^\(masquée\).*\(masquée\).*Sensible$/);
  await expect.element(screen.getByText(/Liste partielle/)).toBeVisible();
});
