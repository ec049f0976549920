/*
 * Checks in a real browser that the documents page reaches its states while leaving the network
 * and the stored session identity alone. The first test exercises the fetch block by itself; the
 * second walks through the states as a user would and then inspects what was sent and stored. Both
 * spy on `window.fetch` before the block is installed, so that a call which got through would be
 * recorded.
 */
import { StrictMode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CACHE_IDENTITY_KEY } from '#renderer/app/backend/cache-identity.ts';
import { DOCUMENTS_HOTE_COMPANY_ID, RENAMED_MATTER_LABEL } from './documents-host-fixtures.ts';
import { DocumentsHoteShowcase } from './documents-host-page.tsx';
import { block_backend_fetch } from './network-isolation.ts';

const REAL_IDENTITY = JSON.stringify({ user_id: 'user', company_id: 'firm' });

const show_page = () => render(<DocumentsHoteShowcase />, { wrapper: StrictMode });
const show_state = (name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Polls until the number matches, because the page performs its gestures after rendering and an
 * immediate count could come too early.
 */
const count = (selector: string) => expect.poll(() => document.querySelectorAll(selector).length);

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.removeItem(CACHE_IDENTITY_KEY);
});

test('only requests to the back end are refused, however their address is given', async () => {
  const real_fetch = vi.spyOn(window, 'fetch').mockResolvedValue(new Response('passed'));
  const unblock = block_backend_fetch('https://api.invalid');
  const address = 'https://api.invalid/rest/v1/documents';
  // The three forms `fetch` accepts: a string, a `URL` and a `Request`.
  for (const input of [address, new URL(address), new Request(address)]) {
    await expect(fetch(input)).rejects.toThrow('aucune requête réseau');
  }
  expect(await (await fetch('https://files.invalid/a.pdf')).text()).toBe('passed');
  unblock();
  expect(window.fetch).toBe(real_fetch);
  // One call in total: the request to the other host went through, and the three refused ones
  // never reached the real function.
  expect(real_fetch).toHaveBeenCalledOnce();
});

test('each state performs its own actions, sends nothing and stores nothing', async () => {
  // A known identity is stored first, so that an overwrite by the page would show in the
  // comparison at the end.
  localStorage.setItem(CACHE_IDENTITY_KEY, REAL_IDENTITY);
  const real_fetch = vi.spyOn(window, 'fetch');
  const screen = await show_page();
  await show_state('corbeille');
  await expect.element(page.getByText('Projet de conclusions', { exact: true })).toBeVisible();
  await show_state('multiselection');
  await count('[data-slot="data-row"] [role="checkbox"][aria-checked="true"]').toBe(2);
  await show_state('selection');
  await page.getByRole('tab', { name: 'Métadonnées' }).click();
  await expect.element(page.getByText('Clause résolutoire', { exact: true })).toBeVisible();

  await show_state('dossier-renomme');
  await expect.element(page.getByRole('tab', { name: RENAMED_MATTER_LABEL })).toBeVisible();
  await count('[data-slot="header-sort-marker"]').toBe(1);
  // Two of the three seeded documents belong to the matter. The sort marker checked just before
  // shows that the sort outlived the rename.
  await count('[data-slot="data-row"]').toBe(2);

  expect(real_fetch).not.toHaveBeenCalled();
  expect(localStorage.getItem(CACHE_IDENTITY_KEY)).toBe(REAL_IDENTITY);
  expect(JSON.stringify({ ...localStorage })).not.toContain(DOCUMENTS_HOTE_COMPANY_ID);
  await screen.unmount();
  // Compared after unmounting, since the block is lifted by the cleanup of the page's effect.
  expect(window.fetch).toBe(real_fetch);
});
