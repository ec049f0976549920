/*
 * Checks in a real browser how a failure is displayed, first through the error block alone, then
 * through a boundary around a component that throws. The second test moves one boundary through a
 * failure, a language change, a retry that fails and a retry that succeeds, so its steps depend on
 * their order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { ScopedErrorBoundary } from './error-boundary.tsx';
import { ErrorState } from './error-state.tsx';

afterEach(() => {
  // The boundary test ends in English, and the French texts expected here would not be found by a
  // test that ran after it.
  set_locale('fr');
  vi.restoreAllMocks();
});

test('only what is given is shown, and the technical detail opens on demand', async () => {
  const retry = vi.fn();
  const screen = await render(
    <>
      <ErrorState data-slot="bare" message="Échec" detail="" technicalDetail="" />
      <ErrorState
        message={describe_message('app.error_boundary.title')}
        detail="Le service n’a pas répondu."
        retry={retry}
        technicalDetail={'ligne 1\nligne 2'}
      />
    </>,
  );
  // Matches come in document order, so the block with empty strings is first. Its text must be
  // exactly the message: an empty detail leaves no paragraph, and no button adds a label.
  const [bare, full] = screen.getByRole('alert').all();
  expect(bare?.element().getAttribute('data-slot')).toBe('bare');
  expect(bare?.element().textContent).toBe('Échec');
  expect(full?.element().textContent).toContain("Une erreur inattendue s'est produite.");

  await screen.getByRole('button', { name: 'Réessayer' }).click();
  // Called with no arguments: the click event must not reach the callback.
  expect(retry).toHaveBeenCalledExactlyOnceWith();

  expect(full?.element().textContent).not.toContain('ligne 1');
  await screen.getByRole('button', { name: 'Détail technique' }).click();
  await expect.element(screen.getByText('ligne 1')).toBeVisible();
});

/**
 * Reads a mutable object at render time, so the test can end the fault without passing new props.
 */
function Fragile({ content }: { content: { fault: Error | null } }) {
  if (content.fault) throw content.fault;
  return <p>Contenu</p>;
}

test('a boundary shows a masked failure in place of its part, and tries again as often as asked', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const fault = new Error('GET https://files.example/a.pdf?signature=secret failed');
  const content: { fault: Error | null } = { fault };
  const screen = await render(
    <>
      <p>Voisin</p>
      <ScopedErrorBoundary portee="panel">
        <Fragile content={content} />
      </ScopedErrorBoundary>
    </>,
  );
  // React may log the caught error too, so only calls with the boundary's own prefix and this very
  // error object are counted.
  const logged = () => log.mock.calls.filter(([prefix, error]) => prefix === '[erreur de rendu]' && error === fault);
  const alert = screen.getByRole('alert');
  await expect.element(alert).toHaveTextContent("Le reste de l'application reste utilisable.");
  await expect.element(screen.getByText('Voisin')).toBeVisible();
  expect(logged()).toHaveLength(1);

  await screen.getByRole('button', { name: 'Détail technique' }).click();
  await expect.element(alert).toHaveTextContent('GET [masqué] failed');
  expect(alert.element().textContent).not.toContain('secret');

  // No retry happens here: the fallback already on screen has to change language by itself.
  set_locale('en');
  await expect.element(alert).toHaveTextContent('The rest of the application remains usable.');

  await screen.getByRole('button', { name: 'Try again' }).click();
  // The fault is still set, so the children throw again and the count goes from 1 to 2. It is
  // cleared only afterwards, for the last retry.
  await expect.poll(() => logged().length).toBe(2);
  content.fault = null;
  await screen.getByRole('button', { name: 'Try again' }).click();
  await expect.element(screen.getByText('Contenu')).toBeVisible();
});
