import { StrictMode, Suspense } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ScopedErrorBoundary } from './error-boundary.tsx';
import { LazyBoundary } from './lazy-boundary.tsx';
import { lazy_component } from './lazy-component.tsx';

/** A lazy component whose module fails to load the first `failures` times. */
function flaky_module(failures: number) {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const load = vi.fn(async () => {
    if (load.mock.calls.length <= failures) throw new TypeError('Failed to fetch dynamically imported module');
    return ({ name }: { name: string }) => <p>Bonjour {name}</p>;
  });
  return { load, Greeting: lazy_component(load) };
}

test('"Réessayer" fetches a failed module again, once for each press', async () => {
  const { load, Greeting } = flaky_module(2);
  await render(
    <StrictMode>
      <ScopedErrorBoundary>
        <Suspense>
          <Greeting name="Anne" />
        </Suspense>
      </ScopedErrorBoundary>
    </StrictMode>,
  );
  const retry = page.getByRole('button', { name: 'Réessayer' });
  await expect.element(retry).toBeVisible();
  expect(load).toHaveBeenCalledTimes(1);
  await retry.click();
  await retry.click();
  await expect.element(page.getByText('Bonjour Anne')).toBeVisible();
  expect(load).toHaveBeenCalledTimes(3);
});

test('a lazy boundary offers a reload, and loads again when it is mounted anew', async () => {
  const { Greeting } = flaky_module(1);
  const panel = (key: string) => (
    <LazyBoundary key={key} fallback={null}>
      <Greeting name="Marc" />
    </LazyBoundary>
  );
  const screen = await render(panel('first'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Impossible de charger ce panneau.');
  await expect.element(page.getByRole('button', { name: "Recharger l'application" })).toBeVisible();
  await screen.rerender(panel('second'));
  await expect.element(page.getByText('Bonjour Marc')).toBeVisible();
});
