/*
 * Checks how a lazy component recovers from a module that fails to load, either by the reload
 * button or by a new mount. Both tests use `flaky_module`, whose loader fails on its first call
 * and succeeds afterwards.
 */
import { StrictMode, Suspense } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ScopedErrorBoundary } from './error-boundary.tsx';
import { LazyBoundary } from './lazy-boundary.tsx';
import { lazy_component } from './lazy-component.tsx';

const reload = () => page.getByRole('button', { name: "Recharger l'application" });

/** A lazy component whose module fails to load the first time. */
function flaky_module() {
  // The failure is expected and gets logged, so the log is muted.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const load = vi.fn(async () => {
    // The mock records a call before running it, so the length is already 1 during the first call.
    if (load.mock.calls.length === 1) throw new TypeError('Failed to fetch dynamically imported module');
    return ({ name }: { name: string }) => <p>Bonjour {name}</p>;
  });
  return { load, Greeting: lazy_component(load) };
}

test('what was typed beside a component that cannot be loaded stays, also once it loads after an outage', async () => {
  const { load, Greeting } = flaky_module();
  await render(
    <StrictMode>
      <ScopedErrorBoundary>
        <input aria-label="Note" />
        <Suspense>
          <Greeting name="Anne" />
        </Suspense>
      </ScopedErrorBoundary>
    </StrictMode>,
  );
  await page.getByLabelText('Note').fill('à garder');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Impossible de charger ce panneau.');
  // One call despite StrictMode's repeated renders: a failed fetch must not start a loop.
  expect(load).toHaveBeenCalledTimes(1);
  await reload().click();
  await expect.element(page.getByText('Bonjour Anne')).toBeVisible();
  await expect.element(page.getByLabelText('Note')).toHaveValue('à garder');
  // The button fetched exactly once more, and the input was never unmounted, so its text is still
  // there.
  expect(load).toHaveBeenCalledTimes(2);
});

test('a lazy boundary gives its own message, and a component that failed loads again when it is mounted anew', async () => {
  const { Greeting } = flaky_module();
  const panel = (key: string) => (
    <LazyBoundary key={key} fallback={null} errorMessage="Carte indisponible.">
      <Greeting name="Marc" />
    </LazyBoundary>
  );
  const screen = await render(panel('first'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Carte indisponible.');
  await expect.element(reload()).toBeVisible();
  // A new key unmounts the failed boundary and mounts another. No press of the button is needed,
  // because the failed component has already prepared a fresh attempt for the next mount.
  await screen.rerender(panel('second'));
  await expect.element(page.getByText('Bonjour Marc')).toBeVisible();
});
