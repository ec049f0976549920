/*
 * Connects a site to Google Search Console from the desktop window and checks that the imported
 * figures reveal a conflict between two pages. A local peer plays Google, and a script placed in
 * the PATH catches the address meant for the system's browser. The test fetches the consent
 * address itself, then lets the worker import the data before reloading.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { accessibility_faults } from '../accessibility.ts';
import { at_the_end } from '../at-the-end.ts';
import { open_window } from '../browser.ts';
import { call_as } from '../call-as.ts';
import { open_google } from '../peers/google.ts';
import { see } from '../screens/see.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_firm, open_test_backend, PASSWORD } from '../test-backend.ts';

const USER = { email: 'a.keller@cabinet-keller.fr', password: PASSWORD };
const SITE = 'https://www.cabinet-keller.example';
const PROPERTY = 'sc-domain:cabinet-keller.example';

/** Replaces the system's browser by a script that notes the address it is asked to open. */
function watch_browser(folder: string): () => string {
  const opened = join(folder, 'opened');
  // Creating the file empty lets the returned reader be polled before any address has been noted.
  writeFileSync(opened, '');
  // Linux uses xdg-open and macOS uses open; the mode makes the scripts executable.
  for (const opener of ['xdg-open', 'open']) {
    writeFileSync(join(folder, opener), `#!/bin/sh\nprintf '%s\\n' "$1" > '${opened}'\n`, { mode: 0o755 });
  }
  // Putting the folder first makes the scripts win over the real commands. This has to precede
  // open_window, as a child process by default inherits the environment present when it starts.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  return () => readFileSync(opened, 'utf8');
}

test('from the desktop window an administrator connects Search Console, whose data then shows a conflict', async () => {
  const [backend, google] = await Promise.all([open_test_backend(), open_google()]);
  at_the_end(google.close);
  // Five days ago as a UTC date: on 10 March this gives 5 March.
  const date = new Date(Date.now() - 5 * 86_400_000).toISOString().slice(0, 10);
  const observed = { date, query: 'avocat bail commercial', clicks: 4, impressions: 300, position: 6.5 };
  // Two pages share the same query and figures, which is what the conflict row at the end is
  // about.
  google.properties.set(
    PROPERTY,
    ['bail', 'loyer'].map((slug) => ({ ...observed, page: `${SITE}/${slug}` })),
  );
  const client = await open_firm(backend, 'Cabinet Keller', USER.email);
  await call_as(client, 'seo-site-connect', { url: SITE, name: 'Vitrine' });
  const opened_address = watch_browser(backend.data_folder);

  const [page] = (await open_window(backend.data_folder, `${backend.origin}/app/`)).pages();
  if (!page) throw new Error('no window');
  await page.setViewportSize({ width: 1280, height: 800 });
  await sign_in(page, USER);
  const open_site = () =>
    page
      .getByRole('row', { name: /Vitrine/ })
      .getByRole('button', { name: /^Ouvrir/ })
      .first()
      .press('Enter');
  await page.getByRole('link', { name: 'SEO' }).click();
  await open_site();

  await page.getByRole('button', { name: 'Connecter Google Search Console' }).click();
  await see(page.getByRole('button', { name: 'Connexion…' })).toBeDisabled();
  // The script ends the address with a newline, so this waits for a complete line and rejects the
  // empty file.
  await expect.poll(opened_address).toMatch(/\n$/);
  await fetch(await google.consent(opened_address().trim()));
  await see(page.getByText('Statut : Search Console connecté ✓')).toBeVisible();
  await see(page.getByText(PROPERTY)).toBeVisible();

  await backend.worker.until_idle();
  await page.reload();
  await see(page.getByRole('region', { name: 'Performance Search Console' })).toContainText('Données à jour');
  expect(await accessibility_faults(page)).toEqual([]);
  await open_site();
  await see(page.getByRole('row', { name: /Faux négatif.*avocat bail commercial/ })).toBeAttached();
  expect(await accessibility_faults(page)).toEqual([]);
});
