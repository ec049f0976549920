/*
 * Serves a small page folder from the temporary directory through page_route and checks caching,
 * compression and refusal of paths outside the folder. The files are written while the module
 * loads, before the first request, and removed after the last test. Requests go straight to the
 * Hono apps, with no port opened. The last test builds its own app, because page_route has no part
 * in the host and origin rules.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';
import { Hono } from 'hono';
import { afterAll, expect, test } from 'vitest';
import { allow_desktop_page, only_for_hosts } from './http/cross-origin.ts';
import { page_route } from './page-route.ts';

const folder = mkdtempSync(join(tmpdir(), 'zelu-page-'));
mkdirSync(join(folder, 'page', 'assets'), { recursive: true });
// Sits one level above the served folder, so a path that climbed out would find a real file and
// answer 200 instead of 404.
writeFileSync(join(folder, 'secret.txt'), 'secret');
writeFileSync(join(folder, 'page', 'index.html'), '<!doctype html>');
writeFileSync(join(folder, 'page', 'assets', 'entry-a1b2c3.js'), 'start();');
afterAll(() => rmSync(folder, { recursive: true }));

const app = new Hono().route('/app', page_route(join(folder, 'page')));

test('the page is served with its content types, and files with a hashed name are cached indefinitely', async () => {
  const index = await app.request('/app/');
  expect([await index.text(), index.headers.get('cache-control')]).toEqual(['<!doctype html>', 'no-cache']);
  expect(index.headers.get('content-security-policy')).toBe("frame-ancestors 'none'");
  // The empty path and index.html name the same file, so the tag from the first answer must match
  // on the second address and give 304 without a body.
  const known = { 'if-none-match': index.headers.get('etag') ?? '' };
  expect((await app.request('/app/index.html', { headers: known })).status).toBe(304);

  const script = await app.request('/app/assets/entry-a1b2c3.js', { headers: { 'accept-encoding': 'gzip, br' } });
  expect(script.headers.get('content-type')).toMatch(/^text\/javascript/);
  expect(script.headers.get('cache-control')).toContain('immutable');
  // Nothing between the app and the test decodes the body, so these are the raw Brotli bytes.
  expect(brotliDecompressSync(Buffer.from(await script.arrayBuffer())).toString()).toBe('start();');
});

// An encoded separator fails whether or not it was decoded first, since PLAIN_NAME accepts no
// percent sign, no backslash and no leading dot. "absent.js" passes that pattern but isn't on
// disk, and "assets" exists but is a folder.
test.each([
  'x%5c..%5c..%5csecret.txt',
  '..%5csecret.txt',
  '..%2fsecret.txt',
  '%2e%2e/secret.txt',
  'assets/..%2f..%2fsecret.txt',
  '%zz',
  'absent.js',
  'assets',
])('/app/%s is no file of the page', async (path) => expect((await app.request(`/app/${path}`)).status).toBe(404));

test('only this machine’s own names are answered, and only the desktop’s pages read the answer', async () => {
  const guarded = new Hono().use(only_for_hosts(['127.0.0.1:54321', 'localhost:54321'])).use(allow_desktop_page);
  guarded.get('/', (context) => context.text('ici'));
  const status = async (host: string) => (await guarded.request('/', { headers: { host } })).status;
  expect(await Promise.all(['127.0.0.1:54321', 'localhost:54321'].map(status))).toEqual([200, 200]);
  // The port counts as part of the name: "localhost:1" is refused although "localhost:54321" is
  // accepted. An empty host is refused too.
  expect(await Promise.all(['localhost:1', 'piege.fr:54321', ''].map(status))).toEqual([421, 421, 421]);

  const asked = { host: 'localhost:54321', 'access-control-request-headers': 'authorization,x-client-info' };
  const permission = await guarded.request('/', { method: 'OPTIONS', headers: asked });
  expect(permission.headers.get('access-control-allow-headers')).toBe('authorization,x-client-info');

  // True only when the answer names this exact origin. It is checked on both the preflight and the
  // request itself, because a browser needs the permission on each.
  const may_read = async (origin: string) => {
    const answers = ['GET', 'OPTIONS'].map((method) => guarded.request('/', { method, headers: { ...asked, origin } }));
    return (await Promise.all(answers)).map(({ headers }) => headers.get('access-control-allow-origin') === origin);
  };
  for (const page of ['zelu://page', 'http://127.0.0.1:5173']) expect(await may_read(page)).toEqual([true, true]);
  // The second site merely begins like a local name. Browsers send "null" for pages without an
  // origin of their own, such as sandboxed frames.
  for (const site of ['https://piege.fr', 'http://localhost.piege.fr', 'null']) {
    expect(await may_read(site)).toEqual([false, false]);
  }
});
