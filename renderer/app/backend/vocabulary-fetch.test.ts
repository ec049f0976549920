/*
 * Runs the translating fetch against a stubbed global `fetch` that sorts what it receives into
 * reads of the correspondences and the calls themselves. Each test sets how both are answered,
 * then compares the bodies sent and the number of reads. Together they cover translation in both
 * directions, reuse of the copy between calls and sessions, failed reads, callers that abort, and
 * the naming of surfaces from URLs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { VOCABULARY_RETRY_MS, VOCABULARY_REUSE_MS } from './correspondences.ts';
import { surface_of_url, vocabularyFetch } from './vocabulary-fetch.ts';

const API = 'https://api.test/base/';
const TABLE = `${API}rest/v1/noeuds`;
const ROWS = [{ espace: 'node_status', ancien: 'validee', nouveau: 'approuvee', story: '31-6' }];

type Sent = { url: string; init: RequestInit };
/** The requests received, and how to respond; by default the body is echoed. */
let reads: Sent[];
let calls: Sent[];
let answer_read: (init: RequestInit) => Promise<Response>;
let answer_call: (init: RequestInit) => Response;

const json = (value: unknown, headers = {}) =>
  new Response(JSON.stringify(value), { headers: { 'content-type': 'application/json; charset=utf-8', ...headers } });
/**
 * Stays pending until its signal aborts, then rejects with the signal's reason, as a real fetch
 * would.
 */
const hang = ({ signal }: RequestInit) =>
  new Promise<Response>((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));

beforeEach(() => {
  // Only the `performance` clock is faked: `advanceTimersByTime` ages the copy, while real timers
  // keep running for `expect.poll`.
  vi.useFakeTimers({ toFake: ['performance'] });
  reads = [];
  calls = [];
  answer_read = async () => json(ROWS);
  answer_call = ({ body }) => new Response(`${body}`, { headers: { 'content-type': 'application/json' } });
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const is_read = url.includes('correspondances_identifiants');
    (is_read ? reads : calls).push({ url, init });
    return is_read ? answer_read(init) : answer_call(init);
  });
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * With 'public' as the bearer, it equals the API key, which counts as not signed in.
 */
const signed_in = (bearer = 'a', init: RequestInit = {}): RequestInit => ({
  method: 'POST',
  headers: { apikey: 'public', Authorization: `Bearer ${bearer}` },
  body: '{"statut":"validee"}',
  ...init,
});
const sent_bodies = () => calls.map(({ init }) => init.body);
const OLD = '{"statut":"validee"}';
const NEW = '{"statut":"approuvee"}';

test('a signed-in call is translated both ways, others go out untouched', async () => {
  const send = vocabularyFetch({ base_url: API });
  // The first call has no session and the second names a surface without rules, so neither may
  // even cause a read of the correspondences.
  await send(TABLE, signed_in('public'));
  await send(`${API}rest/v1/companies`, signed_in());
  expect([sent_bodies(), reads]).toEqual([[OLD, OLD], []]);

  // 24 is the length of `[{"statut":"approuvee"}]`. The translated text has 22 characters, so this
  // header has to go while `content-range` stays.
  answer_call = () => json([{ statut: 'approuvee' }], { 'content-length': '24', 'content-range': '0-0/1' });
  const answer = await send(TABLE, signed_in());
  expect(sent_bodies()[2]).toBe(NEW);
  expect(reads).toMatchObject([{ init: { headers: { apikey: 'public', Authorization: 'Bearer a' } } }]);
  expect(Object.fromEntries(answer.headers)).toEqual({
    'content-type': 'application/json; charset=utf-8',
    'content-range': '0-0/1',
  });
  expect(await answer.json()).toEqual([{ statut: 'validee' }]);

  // A 204 must come through as it is, since a `Response` with that status cannot be built with a
  // body. The read count still at 1 shows that the copy was reused.
  answer_call = () => new Response(null, { status: 204 });
  expect((await send(TABLE, signed_in())).status).toBe(204);
  expect(reads).toHaveLength(1);
});

test('the copy is refreshed in the background, and read again for another session', async () => {
  const send = vocabularyFetch({ base_url: API });
  await send(TABLE, signed_in());
  vi.advanceTimersByTime(VOCABULARY_REUSE_MS + 1);
  // The refresh hangs, yet both calls go out translated with the old copy, and the second starts
  // no further read.
  answer_read = hang;
  await send(TABLE, signed_in());
  await send(TABLE, signed_in());
  expect([sent_bodies(), reads.length]).toEqual([[NEW, NEW, NEW], 2]);

  // Session b has no renamed identifiers, so its body stays as written, and the refresh still
  // pending for session a is aborted.
  answer_read = async () => json([]);
  await send(TABLE, signed_in('b'));
  expect([sent_bodies()[3], reads.length, reads[1]?.init.signal?.aborted]).toEqual([OLD, 3, true]);
});

test('an unreadable copy holds nobody back: a pause for this session, a new try at once for another', async () => {
  const send = vocabularyFetch({ base_url: API });
  answer_read = async () => new Response('', { status: 500 });
  await send(TABLE, signed_in());
  await send(TABLE, signed_in());
  expect([sent_bodies(), reads.length]).toEqual([[OLD, OLD], 1]);

  answer_read = async () => json(ROWS);
  await send(TABLE, signed_in('b'));
  expect([sent_bodies()[2], reads.length]).toEqual([NEW, 2]);

  // Coming back to session a takes a third read, which fails on its text. Only after the pause
  // does a fourth succeed, hence two warnings for two failed reads.
  answer_read = async () => new Response('no JSON');
  await send(TABLE, signed_in('a'));
  vi.advanceTimersByTime(VOCABULARY_RETRY_MS + 1);
  answer_read = async () => json(ROWS);
  await send(TABLE, signed_in('a'));
  expect([sent_bodies().slice(3), reads.length]).toEqual([[OLD, NEW], 4]);
  expect(console.warn).toHaveBeenCalledTimes(2);
});

test('calls that wait for one read can leave; the last one to leave ends it, and nothing of theirs is sent', async () => {
  const send = vocabularyFetch({ base_url: API });
  answer_read = hang;
  const callers = [new AbortController(), new AbortController(), new AbortController()];
  const waiting = callers.map(({ signal }) => send(TABLE, signed_in('a', { signal })).catch((error) => error.name));
  await expect.poll(() => reads).toHaveLength(1);

  // Two of three callers leave: they get their AbortError at once, but the shared read goes on for
  // the third.
  for (const caller of callers.slice(0, 2)) caller.abort();
  expect(await Promise.all(waiting.slice(0, 2))).toEqual(['AbortError', 'AbortError']);
  expect(reads[0]?.init.signal?.aborted).toBe(false);
  callers[2]?.abort();
  expect(await waiting[2]).toBe('AbortError');
  expect([reads[0]?.init.signal?.aborted, calls]).toEqual([true, []]);
});

test('a call that fails after it was sent is not sent again', async () => {
  const send = vocabularyFetch({ base_url: API });
  answer_call = () => {
    throw new TypeError('Failed to fetch');
  };
  // One call takes the translated route and the other the untouched one. Two recorded calls mean
  // one attempt for each.
  await expect(send(TABLE, signed_in())).rejects.toThrow('Failed to fetch');
  await expect(send(`${API}auth/v1/user`, signed_in())).rejects.toThrow('Failed to fetch');
  expect(calls).toHaveLength(2);
});

// The dotted paths would resolve to `rest/v1/noeuds` if only the parsed URL were looked at. The
// last three lack the base path, have another origin, or are not absolute.
test.each([
  [`${API}functions/v1/entites/creer`, 'fn:entites/creer'],
  [`${API}rest/v1/noeuds?select=*`, 'rest:noeuds'],
  [`${API}rest/v1/rpc/set_module_active`, 'rpc:set_module_active'],
  [`${API}rest/v1/rpc/`, undefined],
  [`${API}rest/v1/x/../noeuds`, undefined],
  [`${API}rest/v1/x/%2E%2e/noeuds`, undefined],
  [`${API}auth/v1/user`, undefined],
  ['https://api.test/rest/v1/noeuds', undefined],
  ['https://other.test/base/rest/v1/noeuds', undefined],
  ['/rest/v1/noeuds', undefined],
])('%s names %s', (url, surface) => expect(surface_of_url(url, API)).toBe(surface));
