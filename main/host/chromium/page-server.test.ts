/*
 * Runs the real page server on a temporary folder and checks what it serves, what it refuses and
 * how it reports a taken port.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { serve_page } from './page-server.ts';

const folder = mkdtempSync(join(tmpdir(), 'zelu-page-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('the built page is served, what lies beside it is not, and a taken port is explained', async () => {
  const page = join(folder, 'page');
  mkdirSync(page);
  writeFileSync(join(page, 'index.html'), 'accueil');
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  // Port 0 lets the system pick a free one, so the test can't collide with a running application.
  const address = await serve_page(page, 0);

  const home = await fetch(`${address}?showcase=1`);
  expect([home.headers.get('content-type'), await home.text()]).toEqual(['text/html; charset=utf-8', 'accueil']);
  expect(home.headers.get('content-security-policy')).toBe("frame-ancestors 'none'");
  // An encoded slash, encoded dots, a missing file and a malformed escape.
  for (const path of ['..%2fsecret.txt', '%2e%2e/secret.txt', 'absent.js', '%zz']) {
    expect((await fetch(`${address}${path}`)).status).toBe(404);
  }
  // The first server still listens, so its port is certainly taken.
  await expect(serve_page(page, Number(new URL(address).port))).rejects.toThrow(/^zelu est déjà ouvert/);
});
