/*
 * Tests sign-in, sign-out, address links and session storage against a fake fetch that replaces
 * the back end. A test fills answers with responses by path, loads fresh copies of the auth and
 * client modules, then checks results, auth events or the list of requests. Since the client is
 * built when its module loads, the module registry is reset before each test so that no session
 * leaks into the next. The last two tests need no back end and call their functions directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { read_address_arrival } from './address-arrival.ts';
import { make_safe_storage, SESSION_KEY, session_storage } from './session-storage.ts';

const USER = { id: 'anne', email: 'anne@cabinet.fr', app_metadata: { company_id: 'firm', role: 'admin' } };

/** The back end's responses by path; any other path fails as unreachable. */
let answers: Record<string, () => Response>;
let requests: string[];

const TOKENS = { access_token: 'a', refresh_token: 'b' };

/** The client is created when its module loads, from the page's state at that moment. */
async function load() {
  // Imported here rather than at the top, so that the client is created after beforeEach has
  // replaced fetch and reset the modules.
  const [auth, { backend_client }] = await Promise.all([import('./auth.ts'), import('./client.ts')]);
  return { ...auth, backend_client };
}

const json = (value: unknown, status = 200) => Response.json(value, { status });
/**
 * expires_at is in seconds, hence the division by 1000. A negative expires_in gives a session that
 * has already expired: −10 ended ten seconds ago.
 */
const session = (expires_in: number) => ({
  access_token: 'e30.e30.e30',
  refresh_token: 'refresh',
  token_type: 'bearer',
  expires_in,
  expires_at: Math.round(Date.now() / 1000) + expires_in,
  user: USER,
});

beforeEach(() => {
  answers = {};
  requests = [];
  vi.resetModules();
  // The client writes each failed request there.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.stubGlobal('fetch', async (input: string, init?: RequestInit) => {
    const { pathname, search } = new URL(input);
    requests.push(`${init?.method ?? 'GET'} ${pathname}${search}`);
    const answer = answers[pathname];
    // A TypeError is what the real fetch rejects with when no response arrives.
    if (!answer) throw new TypeError('Failed to fetch');
    return answer();
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('signing in gives the firm, the role and the user', async () => {
  answers = { '/auth/v1/token': () => json(session(3600)), '/auth/v1/user': () => json(USER) };
  const auth = await load();
  await auth.sign_in_with_password('anne@cabinet.fr', 'secret');
  const current = await auth.read_current_session();
  // The firm and the role match app_metadata in USER, and the last value is its id.
  expect([auth.session_company_id(current), await auth.get_role(), await auth.current_user_id()]).toEqual([
    'firm',
    'admin',
    'anne',
  ]);
  expect(auth.session_company_id(null)).toBeNull();
});

test('a failure keeps the text of the back end; without an answer it speaks of the network', async () => {
  const auth = await load();
  const sign_in = () => auth.sign_in_with_password('anne@cabinet.fr', 'secret');
  await expect(sign_in()).rejects.toThrow(/network/);
  // A gateway's HTML page carries no error text of the back end, so it is reported like a missing
  // answer. Only the JSON reply below has a message to keep.
  answers = { '/auth/v1/token': () => new Response('<h1>Bad Gateway</h1>', { status: 502 }) };
  await expect(sign_in()).rejects.toThrow(/network/);
  answers = {
    '/auth/v1/token': () =>
      json({ code: 400, error_code: 'invalid_credentials', msg: 'Invalid login credentials' }, 400),
  };
  await expect(sign_in()).rejects.toThrow('Invalid login credentials');
});

test.each([
  ['a good session', 3600],
  ['an expired session', -10],
])('%s ends at once when the back end is away', async (_name, expires_in) => {
  const auth = await load();
  const events: string[] = [];
  auth.backend_client.auth.onAuthStateChange((event) => void events.push(event));
  // Waits until the client has started without a session; the later events can then come only from
  // the sign-out.
  await expect.poll(() => events).toEqual(['INITIAL_SESSION']);

  // Written straight to storage, without a sign-in request. The module is imported again because
  // the session_storage from the top of the file belongs to a copy loaded before the reset.
  (await import('./session-storage.ts')).session_storage.setItem(SESSION_KEY, JSON.stringify(session(expires_in)));
  await expect(auth.auth_sign_out()).rejects.toThrow();
  // The sign-out rejects since the back end can't be reached, yet the local session must be gone.
  expect([events, await auth.read_current_session()]).toEqual([['INITIAL_SESSION', 'SIGNED_OUT'], null]);
  // A single request also shows that the expired session wasn't refreshed first, which would have
  // called /auth/v1/token.
  expect(requests).toEqual(['POST /auth/v1/logout?scope=local']);
});

test('a session that was ended from elsewhere is noticed at the next call', async () => {
  answers = { '/auth/v1/token': () => json(session(3600)), '/rest/v1/companies': () => json({}, 401) };
  const { sign_in_with_password, backend_client } = await load();
  await sign_in_with_password('anne@cabinet.fr', 'secret');
  const events: string[] = [];
  backend_client.auth.onAuthStateChange((event) => void events.push(event));
  // Added only after the sign-in: the read gets a 401, and the user endpoint then says that the
  // session no longer exists.
  answers['/auth/v1/user'] = () => json({ code: 403, error_code: 'session_not_found', msg: 'Not found' }, 403);
  await backend_client.from('companies').select('name');
  // Polled on the latest event, because a new listener is first told of the current session and
  // the sign-out may follow after the read has returned.
  await expect.poll(() => events.at(-1)).toBe('SIGNED_OUT');
});

test('a read is not retried when the back end is unreachable', async () => {
  const { backend_client } = await load();
  const { error } = await backend_client.from('companies').select('name');
  expect(error?.message).toContain('Serveur injoignable');
  // One entry means one attempt; a retry would have added the same line again.
  expect(requests).toEqual(['GET /rest/v1/companies?select=name']);
});

// An access token without its refresh token can't make a session and counts as a refused link. In
// '#/documentation?type=invite' the '#/' is removed and the rest parses as one parameter named
// 'documentation?type', so no known name is found and the result is null.
test.each([
  ['#type=invite&token_hash=a', { kind: 'code', token_hash: 'a' }],
  ['#access_token=a&refresh_token=b&type=invite', { kind: 'session', ...TOKENS, is_invitation: true }],
  ['#access_token=a&refresh_token=b&type=signup', { kind: 'session', ...TOKENS, is_invitation: false }],
  ['#access_token=a&type=invite', { kind: 'refused_link' }],
  ['#error=access_denied&error_code=otp_expired', { kind: 'refused_link' }],
  ['#/documentation?type=invite', null],
  ['', null],
])('the fragment %j means %j', (fragment, arrival) => expect(read_address_arrival(fragment)).toEqual(arrival));

test('a storage that is full or forbidden keeps the session for the page', () => {
  const texts = new Map([['key', 'old']]);
  let is_full = true;
  const storage = make_safe_storage(() => ({
    getItem: (key) => texts.get(key) ?? null,
    setItem(key, value) {
      // While is_full holds, the write fails and the map keeps 'old', but the storage must still
      // return 'new' to the page.
      if (is_full) throw new DOMException('full', 'QuotaExceededError');
      texts.set(key, value);
    },
    removeItem: (key) => void texts.delete(key),
  }));
  storage.setItem('key', 'new');
  expect([storage.getItem('key'), texts.get('key')]).toEqual(['new', 'old']);
  is_full = false;
  // Once writing works again, the new value reaches the map and replaces the one held for the
  // page.
  storage.setItem('key', 'newer');
  expect([storage.getItem('key'), texts.get('key')]).toEqual(['newer', 'newer']);
  storage.removeItem('key');
  // Null here means that removal clears the page's own copy too, not just the map.
  expect(storage.getItem('key')).toBeNull();
  expect(session_storage.getItem('absent')).toBeNull();
});
