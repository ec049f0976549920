/*
 * Runs the sign-in against its real loopback server, with `fetch` in the role of the browser, and
 * tests the redirect classifier and the address builder on their own. `start_flow` captures the
 * address that would be opened and takes the redirect URL and the state from it, so that a test
 * can answer as the sign-in server would.
 */
import { connect } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import type { GscAuthorizeResult } from '#bridge/protocol/payloads.ts';
import { authorize_gsc, TIMEOUT_MS } from './authorize.ts';
import { build_auth_url, classify_redirect } from './loopback.ts';

const REQUEST = { client_id: 'client', scope: 'lire écrire', auth_endpoint: 'https://accounts.google.com/auth?hl=fr' };

// Runs even after a failed test, so faked timers can't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
});

/** Starts a sign-in and returns the URL opened in the browser. */
async function start_flow() {
  // The pending sign-in travels inside an object: resolving with the promise itself would wait for
  // the sign-in to end.
  const { result, address } = await new Promise<{ result: Promise<GscAuthorizeResult>; address: URL }>((resolve) => {
    const result = authorize_gsc(REQUEST, async (address) => resolve({ result, address: new URL(address) }));
    // The sign-in may reject before the test awaits it. This handler prevents an unhandled
    // rejection, and `result` still rejects for the test.
    result.catch(() => {});
  });
  const redirect = new URL(address.searchParams.get('redirect_uri') ?? '');
  const answer = (query: Record<string, string>) => fetch(`${redirect}?${new URLSearchParams(query)}`);
  return { result, redirect, answer, state: address.searchParams.get('state') ?? '' };
}

test('the sign-in waits for the redirect that carries its state', async () => {
  const { result, redirect, answer, state } = await start_flow();
  // Three requests that must leave the sign-in pending: a wrong path, a wrong state, and the
  // target `//`, which can't be parsed as a URL.
  expect((await fetch(new URL('/favicon.ico', redirect))).status).toBe(404);
  expect((await answer({ state: 'autre', code: 'volé' })).status).toBe(400);
  await send_raw(redirect, 'GET // HTTP/1.1\r\nHost: x\r\n\r\n');

  const page = await answer({ state, code: 'abc' });
  expect(page.headers.get('content-type')).toBe('text/html; charset=utf-8');
  expect(await page.text()).toContain('<h1>Search Console connecté ✓</h1>');
  expect(await result).toEqual({ code: 'abc', code_verifier: expect.any(String), redirect_uri: redirect.href });
  // The first valid redirect closed the server, so a repeated one can't connect.
  await expect(answer({ state, code: 'abc' })).rejects.toThrow();
});

test('a refused sign-in fails with the reason after its page was shown', async () => {
  const { result, answer, state } = await start_flow();
  // The error takes precedence, although a code is present too.
  const page = await answer({ state, error: 'access_denied', code: 'abc' });
  expect(page.status).toBe(400);
  expect(await page.text()).toContain('Connexion non aboutie');
  await expect(result).rejects.toThrow(/^oauth_denied: access_denied$/);
});

test('nobody signs in: the flow ends after five minutes and frees its port', async () => {
  // Must precede `start_flow`, which sets the timer that is advanced below. Only these two
  // functions are faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { result, redirect } = await start_flow();
  vi.advanceTimersByTime(TIMEOUT_MS);
  await expect(result).rejects.toThrow('oauth_timeout');
  await expect(fetch(redirect)).rejects.toThrow();
});

test('a browser that can’t be opened ends the sign-in', async () => {
  const flow = authorize_gsc(REQUEST, () => Promise.reject(new Error('pas de navigateur')));
  await expect(flow).rejects.toThrow('pas de navigateur');
});

// An empty `code` counts as missing and an empty `error` as no error. Without the right state,
// nothing else is looked at.
test.each([
  ['', { kind: 'ignore', reason: 'state_absent_or_mismatch' }],
  ['state=s', { kind: 'error', reason: 'oauth_no_code' }],
  ['state=s&code=', { kind: 'error', reason: 'oauth_no_code' }],
  ['state=s&code=c&error=e', { kind: 'error', reason: 'oauth_denied: e' }],
  ['state=s&code=c&error=', { kind: 'success', code: 'c' }],
])('the redirect %j means %o', (query, verdict) => {
  expect(classify_redirect(new URLSearchParams(query), 's')).toEqual(verdict);
});

test('the address keeps the endpoint’s own parameters and trusts one host only', () => {
  const build = (auth_endpoint: string) =>
    build_auth_url({
      ...REQUEST,
      auth_endpoint,
      redirect_uri: 'http://127.0.0.1:1/x',
      state: 's',
      code_challenge: 'd',
    });
  // `client_id=vieux` is replaced where it stands instead of being repeated, `hl=fr` stays, and
  // the other parameters follow.
  expect(build('https://accounts.google.com/auth?client_id=vieux&hl=fr')).toBe(
    'https://accounts.google.com/auth?client_id=client&hl=fr&redirect_uri=http%3A%2F%2F127.0.0.1%3A1%2Fx&response_type=code&scope=lire+%C3%A9crire&state=s&code_challenge=d&code_challenge_method=S256&access_type=offline&prompt=consent',
  );
  // The first has the wrong scheme; the second only begins with the allowed host name.
  for (const endpoint of ['http://accounts.google.com/auth', 'https://accounts.google.com.exemple.fr/auth']) {
    expect(() => build(endpoint)).toThrow('oauth_untrusted_auth_endpoint');
  }
});

/** Sends a malformed request. */
function send_raw({ hostname, port }: URL, text: string): Promise<void> {
  return new Promise((resolve) => {
    // `resume` discards the reply; with unread data the socket would not emit `close`, and the
    // promise would stay pending.
    const socket = connect(Number(port), hostname, () => socket.end(text));
    socket.on('close', () => resolve()).resume();
  });
}
