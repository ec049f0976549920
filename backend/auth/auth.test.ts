/*
 * Exercises sign-up, sign-in, sessions, invitations and the mail box against a running test back
 * end, mostly through the Supabase client. Codes and links are taken from the e-mails that the
 * back end stored. One back end and one database serve the whole file, and Paul's account, opened
 * beforehand, must keep its password because several tests sign in with it. Time passes by moving
 * stored timestamps, often those of a whole table, so these tests can't run side by side.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Session, SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { issue_credential } from '#e2e/peers/assistant.ts';
import {
  follow_link,
  last_email,
  make_client,
  open_firm,
  open_test_backend,
  PASSWORD,
  type TestBackend,
} from '#e2e/test-backend.ts';
import { make_access_token } from '../http/request-identity.ts';
import { store_email } from './mailbox.ts';
import { count_try, remember_caller, TRIES_MAX } from './password-tries.ts';

let backend: TestBackend;
beforeAll(async () => {
  backend = await open_test_backend();
  await open_firm(backend, 'Cabinet Paul', 'paul@centre.fr');
});

/**
 * Leaves the address unconfirmed and the client without a session; the code that code_of finds is
 * still needed.
 */
const sign_up = (client: SupabaseClient, email: string, firm_name = 'Cabinet') =>
  client.auth.signUp({ email, password: PASSWORD, options: { data: { firm_name } } });
/**
 * An address that received nothing makes last_email throw, so a missing message isn't mistaken for
 * a wrong code.
 */
const code_of = (email: string) => last_email(backend, email).code ?? '';
/**
 * Differs from the real code even when that happens to be 000000, in which case 111111 is sent. A
 * try that is meant to fail can't succeed by chance.
 */
const wrong = (code: string) => (code === '000000' ? '111111' : '000000');
/**
 * Throws when nobody is signed in, so that a test stops here and doesn't go on with an undefined
 * token.
 */
const session_of = async (client: SupabaseClient): Promise<Session> => {
  const { data } = await client.auth.getSession();
  if (!data.session) throw new Error('nobody is signed in');
  return data.session;
};
/**
 * Uses a fresh client, so the session of the test's own client is neither used nor replaced. Null
 * means that the sign-in worked.
 */
const sign_in_error = async (email: string, password = PASSWORD) =>
  (await make_client(backend.origin).auth.signInWithPassword({ email, password })).error?.code ?? null;
/** What the page learns about a link before it asks whether to follow it. */
async function look_at_link(email: string, link = last_email(backend, email).link ?? '') {
  const body = JSON.stringify({ token_hash: new URL(link).searchParams.get('token') });
  // The status isn't checked: a refused link comes back as an error body, and tests look for its
  // error_code.
  return (await fetch(`${backend.origin}/auth/v1/link`, { method: 'POST', body })).json();
}
/**
 * The client reports a refusal as a status and doesn't throw: 200 while the session gives access,
 * 401 once it has ended.
 */
const firm_status = async (client: SupabaseClient) => (await client.from('companies').select('name')).status;
/** Simulates the passing of time for an e-mail address, by backdating its rows. */
const let_pass = (interval: string) =>
  backend.database.as_owner((tx) =>
    tx.run(`update auth.codes set created_at = created_at - $1::interval, expires_at = expires_at - $1::interval`, [
      interval,
    ]),
  );

test('from sign-up to sign-out', async () => {
  const client = make_client(backend.origin);
  const signed_up = await sign_up(client, ' Anne@Centre.fr', 'Cabinet du centre');
  // The space and the capitals are gone from the stored address. There is no session yet, because
  // the address has to be confirmed first.
  expect([signed_up.data.session, signed_up.data.user?.email]).toEqual([null, 'anne@centre.fr']);

  const early = await client.auth.signInWithPassword({ email: 'anne@centre.fr', password: PASSWORD });
  expect(early.error?.message).toMatch(/email not confirmed/i);

  const token = code_of('anne@centre.fr');
  const confirmed = await client.auth.verifyOtp({ email: 'anne@centre.fr', token, type: 'signup' });
  expect(confirmed.error).toBeNull();
  // The firm and the admin role arrive with the confirmation, already in the session that it
  // returns.
  const { app_metadata } = (await session_of(client)).user;
  expect(app_metadata).toMatchObject({ role: 'admin', company_id: expect.any(String) });
  expect((await client.from('companies').select('id, name')).data).toEqual([
    { id: app_metadata['company_id'], name: 'Cabinet du centre' },
  ]);
  // Counted directly in the database: the new firm has its categories as soon as the address is
  // confirmed, with no further step.
  const plan = await backend.database.as_owner((tx) =>
    tx.row(`select count(*) as categories from taxonomie_categories where company_id = $1 and source = 'cnb'`, [
      app_metadata['company_id'],
    ]),
  );
  expect(plan).toEqual({ categories: 28 });

  // Taken before the sign-out, after which the client no longer has it.
  const { access_token } = await session_of(client);
  expect((await client.auth.signOut({ scope: 'local' })).error).toBeNull();
  const after = await fetch(`${backend.origin}/rest/v1/companies`, {
    headers: { authorization: `Bearer ${access_token}` },
  });
  // The token hasn't reached its own expiry, so the refusal can only come from the end of its
  // session.
  expect(after.status).toBe(401);

  const back = await client.auth.signInWithPassword({ email: 'ANNE@centre.fr', password: PASSWORD });
  expect(back.data.user?.email).toBe('anne@centre.fr');
});

// A wrong password and an unknown address must give the same words, or the answer would tell who
// has an account. 'Court-1' mixes kinds of characters and fails on its length; 'SansAucunChiffre'
// has 16 letters and fails for want of other characters.
test.each([
  [
    'a wrong password',
    (client: SupabaseClient) => client.auth.signInWithPassword({ email: 'paul@centre.fr', password: 'x' }),
    /invalid login credentials/i,
  ],
  [
    'an unknown address',
    (client: SupabaseClient) => client.auth.signInWithPassword({ email: 'qui@centre.fr', password: PASSWORD }),
    /invalid login credentials/i,
  ],
  [
    'a short password',
    (client: SupabaseClient) =>
      client.auth.signUp({ email: 'n@centre.fr', password: 'Court-1', options: { data: { firm_name: 'N' } } }),
    /password.*at least/i,
  ],
  [
    'a password without digits',
    (client: SupabaseClient) =>
      client.auth.signUp({ email: 'n@centre.fr', password: 'SansAucunChiffre', options: { data: { firm_name: 'N' } } }),
    /one character of each/i,
  ],
])('%s is refused in the words that the screens look for', async (_name, attempt, words) => {
  expect((await attempt(make_client(backend.origin))).error?.message).toMatch(words);
});

describe('codes', () => {
  const confirm = (client: SupabaseClient, email: string, token: string) =>
    client.auth.verifyOtp({ email, token, type: 'signup' });

  test('the right code no longer helps after five wrong ones; a new one does, a minute later', async () => {
    const email = 'essais@centre.fr';
    const client = make_client(backend.origin);
    await sign_up(client, email);
    // Kept from the start, so that the sixth attempt below uses the very code that was valid
    // before the wrong ones.
    const code = code_of(email);
    for (let attempt = 0; attempt < 5; attempt += 1) {
      expect((await confirm(client, email, wrong(code))).error?.message).toMatch(/expired/i);
    }
    // The words are those for a wrong code, so someone who guesses doesn't learn that this one was
    // right.
    expect((await confirm(client, email, code)).error?.message).toMatch(/expired/i);
    expect((await client.auth.resend({ email, type: 'signup' })).error?.message).toMatch(/rate limit/i);
    // The old code is used up, so signing up again would need a new one and meets the same limit
    // as resending. While a code is still usable, signing up again succeeds, as the test about the
    // corrected name shows.
    expect((await sign_up(client, email)).error?.message).toMatch(/rate limit/i);

    // One second more than the minute that has to lie between two codes.
    await let_pass('61 seconds');
    expect((await client.auth.resend({ email, type: 'signup' })).error).toBeNull();
    expect((await confirm(client, email, code_of(email))).error).toBeNull();
    // The same code a second time: a successful confirmation uses it up.
    expect((await confirm(client, email, code_of(email))).error?.message).toMatch(/expired/i);
  });

  test('a code ends after 15 minutes', async () => {
    const email = 'tard@centre.fr';
    const client = make_client(backend.origin);
    await sign_up(client, email);
    // Moves the expiry to the present or just before it, depending on how long the sign-up took;
    // either way the code has ended.
    await let_pass('15 minutes');
    expect((await confirm(client, email, code_of(email))).error?.message).toMatch(/expired/i);
  });

  test('a clock that was put back doesn’t hold back the next code', async () => {
    const client = make_client(backend.origin);
    await sign_up(client, 'hier@centre.fr');
    // A negative interval puts the creation of the code into tomorrow. Its age is then minus one
    // day, which a plain check for less than a minute would take as too recent until tomorrow.
    await let_pass('-1 day');
    expect((await client.auth.resend({ email: 'hier@centre.fr', type: 'signup' })).error).toBeNull();
  });

  test('signing up again before confirming corrects the firm’s name and keeps the code', async () => {
    const email = 'correction@centre.fr';
    const client = make_client(backend.origin);
    await sign_up(client, email, 'Cabient Lenoir');
    const code = code_of(email);
    // No minute has passed, yet this isn't refused, because the first code stays valid and no
    // second one is needed. The next line confirms with that first code.
    expect((await sign_up(client, email, 'Cabinet Lenoir')).error).toBeNull();
    expect((await confirm(client, email, code)).error).toBeNull();
    expect((await client.from('companies').select('name')).data).toEqual([{ name: 'Cabinet Lenoir' }]);
  });
});

test('a session ends 30 days after its last use, and the link of an invitation after 7', async () => {
  const admin = await open_firm(backend, 'Cabinet Patient', 'patient@centre.fr');
  const email = 'attendu@centre.fr';
  await admin.functions.invoke('invite-user', { body: { email, role: 'membre' } });
  // The table's name is put into the statement because SQL takes no parameter in that place; pass
  // only fixed names. It shifts the rows of the whole table.
  const bring_forward = (table: string, interval: string) =>
    backend.database.as_owner((tx) => tx.run(`update ${table} set expires_at = expires_at - $1::interval`, [interval]));

  // Twice 29 days make 58, well beyond 30, so the second refresh succeeds only if the first one
  // started a new period.
  for (const days of [29, 29]) {
    await bring_forward('auth.sessions', `${days} days`);
    expect((await admin.auth.refreshSession()).error).toBeNull();
  }
  // Leaves a little under one hour of the seven days; the hour taken off further down uses it up.
  // Looking at the link in between must not extend it.
  await bring_forward('companies_invitations', '6 days 23 hours');
  expect(await look_at_link(email)).toMatchObject({ email });

  // The last refresh set the end 30 days ahead, so taking off exactly 30 brings it to the present
  // or earlier.
  await bring_forward('auth.sessions', '30 days');
  expect((await admin.auth.refreshSession()).error?.code).toBe('refresh_token_not_found');
  await bring_forward('companies_invitations', '1 hour');
  expect(await look_at_link(email)).toMatchObject({ error_code: 'otp_expired' });
});

test.each([2, -2])('a session lasts its hour on a workstation whose clock is %i hours wrong', async (hours) => {
  onTestFinished(() => void vi.restoreAllMocks());
  // The real functions are saved before the spies replace them; otherwise the replacements would
  // call themselves.
  const now = Date.now;
  const send = fetch;
  const be_wrong_by = (wrong_hours: number) =>
    vi.spyOn(Date, 'now').mockImplementation(() => now() + wrong_hours * 3_600_000);
  // The back end answers in this same process, by the right time.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    // Zero hours gives the right time for as long as the request runs. The finally sets the clock
    // wrong again even if the request fails.
    be_wrong_by(0);
    return send(...request).finally(() => be_wrong_by(hours));
  });
  const client = make_client(backend.origin);
  await client.auth.signInWithPassword({ email: 'paul@centre.fr', password: PASSWORD });
  const { expires_at = 0 } = await session_of(client);
  // Measured on the wrong clock, as the client does. With an expiry by the right time, a clock two
  // hours ahead would show -60 minutes and one two hours behind 180. The tolerance is half a
  // minute.
  expect((expires_at * 1000 - Date.now()) / 60_000).toBeCloseTo(60, 0);
});

test('two windows that refresh at once both go on; a later replay of the old token ends the session', async () => {
  const client = await open_firm(backend, 'Cabinet Double', 'double@centre.fr');
  const { refresh_token } = await session_of(client);
  // Each call makes a new client with the same old token, like two windows that share one stored
  // session.
  const refresh = () => make_client(backend.origin).auth.refreshSession({ refresh_token });
  const windows = await Promise.all([refresh(), refresh()]);
  expect(windows.map(({ error }) => error)).toEqual([null, null]);

  // Takes the replacement of the token out of the short span in which the old one is still
  // accepted.
  await backend.database.as_owner((tx) =>
    tx.run(`update auth.sessions set rotated_at = rotated_at - interval '11 seconds'`),
  );
  const owner = make_client(backend.origin);
  const next = windows[0].data.session?.refresh_token ?? '';
  // The new token works and is replaced in turn, so the old token is certainly stale when it comes
  // back on the next line.
  expect((await owner.auth.refreshSession({ refresh_token: next })).error).toBeNull();
  expect((await refresh()).error?.code).toBe('refresh_token_not_found');
  // The owner holds the newest token and still loses the session: after a replay, nobody can tell
  // which holder of the session is the right one.
  expect(await firm_status(owner)).toBe(401);
  expect((await owner.auth.refreshSession()).error?.code).toBe('refresh_token_not_found');
});

describe('somebody else signs up with the same address', () => {
  const INTRUDER = 'Intrus-de-2026';
  const intrude = (email: string) =>
    make_client(backend.origin).auth.signUp({ email, password: INTRUDER, options: { data: { firm_name: 'Intrus' } } });

  // In the first case the intruder's account exists before the owner signs up; in the second the
  // intruder's entries are the latest. The outcome has to be the same, so neither the first nor
  // the last sign-up may decide.
  test.each(['before', 'after'])('%s its owner, whose password and firm name count', async (when) => {
    const email = `${when}@centre.fr`;
    const owner = make_client(backend.origin);
    if (when === 'before') await intrude(email);
    await sign_up(owner, email);
    if (when === 'after') await intrude(email);
    // The client library sends these extra properties on in its request, and they reach the back
    // end beside the code.
    const typed = { password: PASSWORD, firm_name: 'Cabinet' };
    await owner.auth.verifyOtp({ email, token: code_of(email), type: 'signup', ...typed });
    expect((await owner.from('companies').select('name')).data).toEqual([{ name: 'Cabinet' }]);
    // The intruder's password is refused, and null shows that the owner's works.
    expect([await sign_in_error(email, INTRUDER), await sign_in_error(email)]).toEqual(['invalid_credentials', null]);
  });

  test('a code verified without a password does not confirm an intruder’s password', async () => {
    const email = 'sans@centre.fr';
    const owner = make_client(backend.origin);
    await sign_up(owner, email);
    // The intruder's password is now the last one typed for this address, and the code alone
    // doesn't say whose it is.
    await intrude(email);
    expect((await owner.auth.verifyOtp({ email, token: code_of(email), type: 'signup' })).error).toBeNull();
    expect(await sign_in_error(email, INTRUDER)).toBe('invalid_credentials');
  });
});

describe('wrong passwords', () => {
  test('are limited even when sent all at once, and forgotten after five minutes', async () => {
    const email = 'vise@centre.fr';
    await open_firm(backend, 'Cabinet Visé', email);
    // Sent together so that the tries overlap. If a try were counted only after its password was
    // checked, more than the limit would get through.
    const errors = await Promise.all(Array.from({ length: 25 }, () => sign_in_error(email, 'faux')));
    expect(errors.filter((code) => code === 'invalid_credentials')).toHaveLength(TRIES_MAX.pair);
    // Even the right password is refused now. Paul signs in from the same machine without trouble,
    // so the limit belongs to the pair of address and caller.
    expect([await sign_in_error(email), await sign_in_error('paul@centre.fr')]).toEqual([
      'over_request_rate_limit',
      null,
    ]);
    await backend.database.as_owner((tx) =>
      tx.run(`update auth.password_tries set tried_at = tried_at - interval '5 minutes'`),
    );
    expect(await sign_in_error(email)).toBeNull();
  });

  test('are limited by caller and by account, but strangers can’t lock the owner out', async () => {
    // Calls count_try directly, so that a test can invent callers; a throw from it becomes false.
    const may_try = (email: string, caller: string) =>
      backend.database
        .as_owner((tx) => count_try(tx, { email, caller }))
        .then(
          () => true,
          () => false,
        );
    // A different address each time keeps the counts per pair and per account at one, so only the
    // limit of the caller can be reached.
    for (let index = 0; index < TRIES_MAX.caller; index += 1) await may_try(`${index}@liste.fr`, 'sweeper');
    expect([await may_try('a@liste.fr', 'sweeper'), await may_try('a@liste.fr', 'other')]).toEqual([false, true]);

    const email = 'cible@liste.fr';
    // The office becomes a known caller of this account, which is what lets it in after strangers
    // have used up the account's tries.
    await backend.database.as_owner((tx) => remember_caller(tx, { email, caller: 'office' }));
    // Here the callers differ and the address stays, so only the limit of the account fills up.
    for (let index = 0; index < TRIES_MAX.account; index += 1) await may_try(email, `stranger ${index}`);
    expect([await may_try(email, 'stranger'), await may_try(email, 'office')]).toEqual([false, true]);
  });

  test('a web site that guesses codes is stopped, without using up the tries of this machine’s user', async () => {
    const guess = async (index: number) => {
      const body = JSON.stringify({ email: `${index}@devine.fr`, type: 'signup', token: '000000' });
      // Both the address and the origin change with each request. The limit holds only if requests
      // from foreign sites count as one caller, whatever name they give.
      const headers = { origin: `https://${index}.ailleurs.fr` };
      return (await fetch(`${backend.origin}/auth/v1/verify`, { method: 'POST', headers, body })).status;
    };
    const statuses = await Promise.all(Array.from({ length: TRIES_MAX.caller + 5 }, (_, index) => guess(index)));
    // Exactly the five beyond the limit are stopped, although they were sent at once.
    expect(statuses.filter((status) => status === 429)).toHaveLength(5);
    // Without a foreign origin, a sign-in from the same machine counts under another caller and
    // still works.
    expect(await sign_in_error('paul@centre.fr')).toBeNull();
  });
});

test('a damaged token is refused, and so is one that names another user’s session', async () => {
  const client = await open_firm(backend, 'Cabinet Jeton', 'jeton@centre.fr');
  const { access_token } = await session_of(client);
  const [header, , signature] = access_token.split('.');
  const payload = Buffer.from(JSON.stringify({ sub: 'autre', session_id: 'autre', aud: 'authenticated', exp: 4e9 }));
  const { session_id } = JSON.parse(Buffer.from(access_token.split('.')[1] ?? '', 'base64url').toString());
  const paul = await backend.database.as_owner((tx) =>
    tx.row<{ id: string }>(`select id from auth.users where email = 'paul@centre.fr'`),
  );
  // In turn: a properly signed token that joins Paul's id to another user's session, a changed
  // signature, a changed payload under the old signature, and a token that declares no signature
  // at all. The expiry of 4e9 seconds lies decades ahead, so none is refused for its age.
  const tokens = [
    await make_access_token(backend.secrets, { user_id: paul?.id ?? '', session_id, email: '', app_metadata: {} }, 4e9),
    `${access_token.slice(0, -4)}AAAA`,
    `${header}.${payload.toString('base64url')}.${signature}`,
    `${Buffer.from('{"alg":"none"}').toString('base64url')}.${payload.toString('base64url')}.`,
  ];
  for (const token of tokens) {
    const headers = { authorization: `Bearer ${token}` };
    const user = await fetch(`${backend.origin}/auth/v1/user`, { headers });
    const rows = await fetch(`${backend.origin}/rest/v1/companies`, { headers });
    const team = await fetch(`${backend.origin}/functions/v1/settings-read/team`, {
      headers,
      method: 'POST',
      body: '{}',
    });
    // The sign-in routes answer 403 for a bad token or a missing session, the data routes 401.
    expect([user.status, rows.status, team.status]).toEqual([403, 401, 401]);
  }
});

describe('invitations', () => {
  const invite = (admin: SupabaseClient, body: object) => admin.functions.invoke('invite-user', { body });
  // Each call gives a client with a session of its own, as if another browser had opened the link.
  const follow = (email: string) => follow_link(backend, email);

  test('of two browsers that opened one link, only the first to choose a password stays', async () => {
    const admin = await open_firm(backend, 'Cabinet Course', 'course@centre.fr');
    const email = 'deux@centre.fr';
    const { id } = (await invite(admin, { email, role: 'membre' })).data.invitation;
    // Following the link doesn't use it up, so both guests get in at first.
    const guests = [await follow(email), await follow(email)];
    // The index makes the two passwords different, so the sign-in below shows which one was kept.
    const results = await Promise.all(
      guests.map((guest, index) => guest.auth.updateUser({ password: PASSWORD + index })),
    );
    const winner = results.findIndex(({ error }) => error === null);
    // Either guest may win the race; the other must lose the session that it already had.
    expect(await Promise.all(guests.map(firm_status))).toEqual(winner === 0 ? [200, 401] : [401, 200]);
    expect(results.filter(({ error }) => error === null)).toHaveLength(1);
    expect(await sign_in_error(email, PASSWORD + winner)).toBeNull();
    // The invitation is accepted by now, and an accepted one can't be revoked.
    expect((await invite(admin, { revoke_invitation_id: id })).error.context.status).toBe(422);
  });

  test('until a password is chosen, inviting again replaces link and role, and revoking takes the access away', async () => {
    const admin = await open_firm(backend, 'Cabinet Regret', 'regret@centre.fr');
    const email = 'regrette@centre.fr';
    const { id } = (await invite(admin, { email, role: 'admin' })).data.invitation;
    const holder_of_old_link = await follow(email);
    await invite(admin, { email, role: 'membre' });
    // Nobody has chosen the role that this form shows.
    const headers = mark_headers({ keeps_role: 'yes' });
    // Because of the header, the role in this body doesn't count: the guest below still gets
    // 'membre' from the invitation before it.
    await admin.functions.invoke('invite-user', { body: { email, role: 'admin' }, headers });
    expect(await firm_status(holder_of_old_link)).toBe(401);
    const guest = await follow(email);
    expect((await guest.auth.getUser()).data.user?.app_metadata).toMatchObject({
      role: 'membre',
      password_to_choose: 'first',
    });

    // The id dates from the first invitation, so inviting the address again renewed that one and
    // didn't add another.
    expect((await invite(admin, { revoke_invitation_id: id })).data.revoked).toBe(true);
    expect(await firm_status(guest)).toBe(401);
    expect((await guest.auth.updateUser({ password: PASSWORD })).error).not.toBeNull();
    // After the revocation the address is free, and its holder can open a firm like anybody else.
    expect((await sign_up(make_client(backend.origin), email)).error).toBeNull();
  });

  test('a link alone changes nothing: a credential or an accomplice would outlive it', async () => {
    const admin = await open_firm(backend, 'Cabinet Fuite', 'fuite@centre.fr');
    const email = 'intercepte@centre.fr';
    await invite(admin, { email, role: 'admin' });
    const guest = await follow(email);
    // Whoever intercepts the e-mail gets a session, but nothing lasting can be made with it before
    // a password is chosen.
    await expect(issue_credential(guest)).rejects.toMatchObject({ message: expect.stringContaining('mot de passe') });
    const accomplice = await invite(guest, { email: 'complice@centre.fr', role: 'admin' });
    expect(accomplice.error?.context.status).toBe(422);
    await guest.auth.updateUser({ password: PASSWORD });
    // The same session may do it now: the choice of a password was all that was missing.
    expect((await issue_credential(guest)).identifiant).toMatch(/^zmcp_/);
  });

  test('a session without a password ends with its link, one with a password goes on', async () => {
    const admin = await open_firm(backend, 'Cabinet Délai', 'delai@centre.fr');
    const emails = ['tardif@centre.fr', 'ponctuel@centre.fr'] as const;
    for (const email of emails) await invite(admin, { email, role: 'membre' });
    const [late, punctual] = [await follow(emails[0]), await follow(emails[1])];
    await punctual.auth.updateUser({ password: PASSWORD });
    // Kept aside because the client may drop its session once the back end refuses it.
    const { access_token, refresh_token } = await session_of(late);
    // Both invitations end, so the only difference between the two guests is the password.
    await backend.database.as_owner((tx) =>
      tx.run('update companies_invitations set expires_at = now() where email = any($1)', [emails]),
    );

    expect([await firm_status(late), await firm_status(punctual)]).toEqual([401, 200]);
    // Sent by hand with the saved token, to show that an expired link can't be rescued by choosing
    // a password late.
    const choice = await fetch(`${backend.origin}/auth/v1/user`, {
      method: 'PUT',
      headers: { authorization: `Bearer ${access_token}` },
      body: JSON.stringify({ password: PASSWORD }),
    });
    expect(await choice.json()).toMatchObject({ error_code: 'session_not_found' });
    expect((await late.auth.refreshSession({ refresh_token })).error?.code).toBe('refresh_token_not_found');
  });

  test('a flood of codes doesn’t push an invitation out of the mail box', async () => {
    const admin = await open_firm(backend, 'Cabinet Flot', 'flot@centre.fr');
    await invite(admin, { email: 'attendu@centre.fr', role: 'membre' });
    // Written straight into the mail box, since requests would soon meet the limits on tries.
    for (let index = 0; index < 120; index += 1) {
      store_email({ ...backend, is_quiet: true }, { to: `${index}@flot.fr`, subject: '', text: '', code: '000000' });
    }
    expect(last_email(backend, 'attendu@centre.fr').link).toBeDefined();
    // The flood did push out the older code of this address, which shows that the box was really
    // full while the invitation stayed.
    expect(() => code_of('flot@centre.fr')).toThrow('no e-mail');
  });

  test('an invited person joins the firm, and the link ends with the choice of a password', async () => {
    const admin = await open_firm(backend, 'Cabinet Hôte', 'hote@centre.fr');
    const email = 'invite@centre.fr';
    const { data } = await invite(admin, { email: ` ${email}`, role: 'membre' });
    expect(data).toMatchObject({ invitation: { email, status: 'pending' }, email_sent: false, revoked: false });

    // Mail programs open links too: only the person's answer on the page changes anything.
    const opened = await fetch(last_email(backend, email).link ?? '', { redirect: 'manual' });
    expect(opened.headers.get('location')).toMatch(/^\/app\/#type=invite&token_hash=\w+$/);
    expect(await look_at_link(email)).toEqual({ email, firm: 'Cabinet Hôte' });
    // Still the admin alone: opening the link and looking at it have made nobody a member.
    expect((await admin.functions.invoke('settings-read/team', { body: {} })).data.members).toHaveLength(1);
    await follow(email); // The page was closed too early.
    const guest = await follow(email);
    expect((await guest.from('companies').select('name')).data).toEqual([{ name: 'Cabinet Hôte' }]);

    // A refused password leaves session and link as they were, so the guest can try again on the
    // next line.
    expect((await guest.auth.updateUser({ password: 'court' })).error?.message).toMatch(/au moins 12 caractères/);
    expect((await guest.auth.updateUser({ password: PASSWORD })).error).toBeNull();
    expect(await look_at_link(email)).toMatchObject({ error_code: 'otp_expired' });
    expect((await guest.auth.signInWithPassword({ email, password: PASSWORD })).data.user?.app_metadata['role']).toBe(
      'membre',
    );

    const team = await admin.functions.invoke('settings-read/team', { body: {} });
    expect(team.data.members).toMatchObject([{ email: 'hote@centre.fr' }, { email, role: 'membre' }]);
    expect(team.data.invitations).toEqual([]);
    // A plain member gets empty lists and not a refusal, so the screen can show the same page to
    // both roles.
    expect((await guest.functions.invoke('settings-read/team', { body: {} })).data).toEqual({
      members: [],
      invitations: [],
    });
    expect((await invite(guest, { email: 'autre@centre.fr', role: 'admin' })).error.context.status).toBe(403);
  });

  test('a password chosen by someone who never confirmed the address doesn’t survive the invitation', async () => {
    const email = 'usurpe@centre.fr';
    // The address is taken, with a password, but nobody has proved to own it.
    await sign_up(make_client(backend.origin), email);
    const admin = await open_firm(backend, 'Cabinet Prudent', 'prudent@centre.fr');
    await invite(admin, { email, role: 'admin' });
    // Following the link confirms the address. If the earlier password stayed, the person who
    // chose it could now sign in as an admin of the firm.
    await follow(email);
    const intruder = await make_client(backend.origin).auth.signInWithPassword({ email, password: PASSWORD });
    expect(intruder.error?.message).toMatch(/invalid login credentials/i);
  });

  test('resending replaces the link and ends its sessions, revoking ends it', async () => {
    const admin = await open_firm(backend, 'Cabinet Renvoi', 'renvoi@centre.fr');
    const email = 'renvoye@centre.fr';
    const { id } = (await invite(admin, { email, role: 'membre' })).data.invitation;
    // Read before resending, because last_email returns only the latest message.
    const old_link = last_email(backend, email).link ?? '';
    const holder_of_old_link = await follow(email);
    await invite(admin, { resend_invitation_id: id });
    expect(await firm_status(holder_of_old_link)).toBe(401);
    expect(last_email(backend, email).link).not.toBe(old_link);
    expect(await look_at_link(email, old_link)).toMatchObject({ error_code: 'otp_expired' });
    expect((await invite(admin, { revoke_invitation_id: id })).data.revoked).toBe(true);
    expect(await look_at_link(email)).toMatchObject({ error_code: 'otp_expired' });
  });
});

test('the mail box shows e-mails to this machine only', async () => {
  await open_firm(backend, 'Cabinet <b>Lettres</b>', 'lettres@centre.fr');
  const code = code_of('lettres@centre.fr');
  writeFileSync(join(backend.data_folder, 'courrier', '9999.json'), ''); // As a full disk leaves it.
  // The origin plays another web site open in the same browser. Without the allowing header the
  // browser keeps the answer from that site, and frame-ancestors keeps the page out of its frames.
  const answer = await fetch(`${backend.origin}/courrier`, { headers: { origin: 'https://ailleurs.fr' } });
  expect(answer.headers.get('access-control-allow-origin')).toBeNull();
  expect(answer.headers.get('content-security-policy')).toContain("frame-ancestors 'none'");
  // The code is still listed, so the empty file above is passed over and doesn't break the page.
  expect(await answer.text()).toContain(code);
});
