/*
 * Sends requests to the storage route for a ten-byte file that `beforeAll` stores once under
 * `KEY`. Addresses come from `sign`, which uses the same secrets as the route, so a 400 is due to
 * what a test changed: the address, the token or the clock. The requests only read the file, so
 * the tests don't depend on each other's order.
 */
import type { Hono } from 'hono';
import { beforeAll, expect, test, vi } from 'vitest';
import { open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { object_key, object_path, store_object } from './buckets.ts';
import { sign_address } from './signed-addresses.ts';
import { storage_route } from './storage-route.ts';

let backend: TestBackend;
let route: Hono;
const FIRM = '11111111-1111-1111-1111-111111111111';
const KEY = object_key(FIRM, 'bail', 'pdf');

const sign = (mime_type = 'application/pdf', options: { ttl_seconds?: number; download?: string } = {}) =>
  sign_address(backend.secrets, { object_key: KEY, mime_type, ttl_seconds: 60, ...options });

beforeAll(async () => {
  backend = await open_test_backend();
  route = storage_route(backend);
  await store_object(backend, KEY, Buffer.from('0123456789'));
});

// With ten bytes the last position is 9. `bytes=-3` asks for the last three, so it starts at 10 -
// 3 = 7; `bytes=8-99` is cut to end at 9; `bytes=10-` starts after the end, hence 416.
test.each([
  [undefined, 200, '0123456789', null],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=0-1,4-5', 200, '0123456789', null],
])('the range %s answers %i', async (range, status, text, content_range) => {
  const answer = await route.request(sign(), { headers: range ? { range } : {} });
  expect([answer.status, await answer.text(), answer.headers.get('content-range')]).toEqual([
    status,
    text,
    content_range,
  ]);
});

test('a signed address is valid only for its file and name, until it expires', async () => {
  const status = async (address: string) => (await route.request(address)).status;
  const named = sign(undefined, { download: 'Bail été.pdf' });
  const saved = await route.request(named);
  expect(saved.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''Bail%20%C3%A9t%C3%A9.pdf");
  expect(await status(named.replace(/&download=.*/, ''))).toBe(400);
  expect(await status(sign().replace('bail.pdf', 'autre.pdf'))).toBe(400);
  const [brief, long] = [sign(), sign(undefined, { ttl_seconds: 120 })];
  // 61 seconds later, the 60-second address has expired and the 120-second one hasn't. Only `Date`
  // is faked, so timers that a request may rely on keep running.
  vi.useFakeTimers({ now: Date.now() + 61_000, toFake: ['Date'] });
  expect([await status(brief), await status(long)]).toEqual([400, 200]);
  vi.useRealTimers();
  // The real clock is back, so this new address fails for its altered token and not for its age.
  expect(await status(sign().replace('token=', 'token=A'))).toBe(400);
});

test('a deposited page opens in a sandbox; a PDF keeps its viewer', async () => {
  const policy = async (mime_type: string) =>
    (await route.request(sign(mime_type))).headers.get('content-security-policy');
  expect(await policy('text/html')).toMatch(/^sandbox;/);
  expect(await policy('application/pdf')).toBeNull();
});

test.each([`${FIRM}/../../cle-maitresse`, '../cle-maitresse', `${FIRM}/a/b.pdf`, `${FIRM}/.pdf`])(
  'the key %s leads nowhere',
  (key) => expect(() => object_path(backend, key)).toThrow(),
);
