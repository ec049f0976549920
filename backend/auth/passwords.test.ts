/*
 * Runs the password, link, invitation and rate-limit rules end to end against one test back end,
 * through the client library, plain HTTP requests and direct database access. The back end and its
 * first firm are opened once and shared by all tests, so what one test stores is still there for
 * the next. Tests therefore use addresses of their own, and one that changes the shared
 * administrator's role has to put it back. Clock-dependent rules are tested by moving dates in the
 * database or signing old ones, not by waiting.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { issue_credential } from '#e2e/peers/assistant.ts';
import { identity_of } from '#e2e/sample-library.ts';
import {
  follow_link,
  join_firm,
  last_email,
  make_client,
  open_firm,
  open_test_backend,
  PASSWORD,
  type TestBackend,
} from '#e2e/test-backend.ts';
import { renew_link } from './invitations.ts';
import { read_emails } from './mailbox.ts';
import { make_password_link } from './password-links.ts';
import { TRIES_MAX } from './password-tries.ts';

const ADMIN = 'anne@liens.fr';
const NEW = 'Nouveau-mot-2026';

let backend: TestBackend;
let admin: SupabaseClient;
beforeAll(async () => {
  backend = await open_test_backend();
  admin = await open_firm(backend, 'Cabinet des liens', ADMIN);
});

const invite = (body: object, by = admin) => by.functions.invoke('invite-user', { body });
/**
 * Returns null when the sign-in succeeds. Each call makes a new client, so the sessions that a
 * test holds in other clients stay as they are.
 */
const sign_in_error = async (email: string, password = PASSWORD) =>
  (await make_client(backend.origin).auth.signInWithPassword({ email, password })).error?.code ?? null;
/**
 * The tests use this to tell whether a session still works: 200 if it does, 401 once it has ended.
 */
const firm_status = async (client: SupabaseClient) => (await client.from('companies').select('name')).status;
/**
 * Bypasses the client library to show the raw answer, with the HTTP status merged into the JSON
 * body.
 */
const post = async (path: string, body: object) => {
  const response = await fetch(`${backend.origin}/auth/v1/${path}`, { method: 'POST', body: JSON.stringify(body) });
  return { status: response.status, ...(await response.json()) };
};
const token_of = (link: string) => new URL(link).searchParams.get('token') ?? '';
/**
 * Returns a signed-in client, or the error code as a string if the link was refused. `choose`
 * takes either, so a refused link shows up as its code in the final assertion.
 */
const follow = async (token_hash: string) => {
  const client = make_client(backend.origin);
  const { error } = await client.auth.verifyOtp({ type: 'invite', token_hash });
  return error?.code ?? client;
};
/** The client library's name for a session that has ended. */
const ENDED = 'AuthSessionMissingError';
/**
 * Returns null on success. Some client errors have no code, such as the one for an ended session,
 * and are then known by their name.
 */
async function choose(client: SupabaseClient | string, password: string): Promise<string | null> {
  if (typeof client === 'string') return client;
  const { error } = await client.auth.updateUser({ password });
  return error && (error.code ?? error.name);
}

test('a session alone can’t replace a password, and a new one ends the other sessions', async () => {
  const email = 'vol@liens.fr';
  const owner = await join_firm(backend, admin, email);
  const { access_token = '', refresh_token = '' } = (await owner.auth.getSession()).data.session ?? {};
  const thief = make_client(backend.origin);
  // The second client holds the same tokens as the owner, so it shares the session instead of
  // having one of its own.
  await thief.auth.setSession({ access_token, refresh_token });
  expect((await thief.auth.updateUser({ password: NEW })).error?.code).toBe('current_password_required');
  const guess = { password: NEW, current_password: 'Devine-2026-xx' };
  expect((await thief.auth.updateUser(guess)).error?.code).toBe('invalid_credentials');
  // On this machine whoever sees the screen can also open the mail box.
  expect((await invite({ email: ADMIN, role: 'membre' })).error.context.status).toBe(422);

  const other = make_client(backend.origin);
  await other.auth.signInWithPassword({ email, password: PASSWORD });
  expect((await other.auth.updateUser({ password: NEW, current_password: PASSWORD })).error).toBeNull();
  // The session that changed the password goes on; the one opened before it has ended.
  expect([await firm_status(other), await firm_status(owner)]).toEqual([200, 401]);
  expect([await sign_in_error(email), await sign_in_error(email, NEW)]).toEqual(['invalid_credentials', null]);
});

test('only a recent sign-in gets the secret of a credential, which outlives the session', async () => {
  const owner = await join_firm(backend, admin, 'assistant@liens.fr');
  await issue_credential(owner);
  const { data } = await owner.functions.invoke('settings-read/mcp-credentials', { body: { offset: 0, limit: 10 } });
  const rotate = () => owner.rpc('rotate_mcp_user_credential', { p_id: data[0].id });
  expect((await rotate()).error).toBeNull();
  // Ages the session instead of waiting. The refresh that follows gives it new tokens but must not
  // make it count as a recent sign-in; only entering the password again does.
  await backend.database.as_owner((tx) =>
    tx.run(
      `update auth.sessions set created_at = now() - interval '31 minutes'
       where user_id = (select id from auth.users where email = 'assistant@liens.fr')`,
    ),
  );
  await owner.auth.refreshSession();
  await expect(issue_credential(owner)).rejects.toThrow(/^Reconnectez-vous/);
  expect((await rotate()).error?.message).toMatch(/^Reconnectez-vous/);
  await owner.auth.signInWithPassword({ email: 'assistant@liens.fr', password: PASSWORD });
  await issue_credential(owner);
});

test('whoever runs the back end makes a link that replaces a forgotten password once', async () => {
  const email = 'oubli@liens.fr';
  const member = await join_firm(backend, admin, email);
  const port = new URL(backend.origin).port;
  const environment = { ...process.env, ZELU_DATA: backend.data_folder, ZELU_PORT: port, ZELU_PUBLIC_URL: '' };
  // The leading space and the capitals check that the command finds the account however the
  // address is typed.
  const command = ['--import', 'tsx', 'backend/new-password.ts', ` ${email.toUpperCase()}`];
  const { stdout } = await promisify(execFile)(process.execPath, command, { env: environment });
  const link = /http:\S+/.exec(stdout)?.[0] ?? '';
  expect(link).toContain(backend.origin);
  const token = token_of(link);
  expect(await post('link', { token_hash: token })).toEqual({ status: 200, email, firm: 'Cabinet des liens' });

  // Following a link doesn't use it up, so two browsers can each open a session with the same one.
  const browsers = [await follow(token), await follow(token)];
  const [first] = browsers;
  if (typeof first !== 'object') throw new Error(first);
  expect((await first.auth.getUser()).data.user?.app_metadata['password_to_choose']).toBe('new');
  await expect(issue_credential(first)).rejects.toThrow(/mot de passe/);
  // New tokens must not lift the restriction: the session still has a password to choose.
  await first.auth.refreshSession();
  await expect(issue_credential(first)).rejects.toThrow(/mot de passe/);
  // Opening a link takes nothing away from its owner.
  expect([await firm_status(member), await sign_in_error(email)]).toEqual([200, null]);

  // Both sessions choose at the same moment, with different passwords that end in 0 and 1. Exactly
  // one may succeed, and the other must find its session ended.
  const choices = await Promise.all(browsers.map((browser, index) => choose(browser, NEW + index)));
  expect(new Set(choices)).toEqual(new Set([null, ENDED]));
  // The position of null tells which browser won, and so which of the two passwords is now valid.
  expect(await sign_in_error(email, NEW + choices.indexOf(null))).toBeNull();
  // Choosing the password ended the member's earlier session. It also set a date later than the
  // link's, which is what makes `find_linked_account` report the link as used.
  expect([await firm_status(member), await follow(token)]).toEqual([401, 'otp_expired']);
  const winner = browsers[choices.indexOf(null)];
  if (typeof winner === 'object') expect((await issue_credential(winner)).identifiant).toMatch(/^zmcp_/);
});

test('a password link ends with its hours, and with its session; nobody else can make one', async () => {
  const email = 'heures@liens.fr';
  await join_firm(backend, admin, email);
  const token = token_of(make_password_link(backend.secrets, backend.origin, email));
  const opened = await follow(token);
  // Ends just the sessions opened by password links, while the link itself is still within its
  // hours.
  await backend.database.as_owner((tx) => tx.run('update auth.sessions set expires_at = now() where is_for_password'));
  expect(await choose(opened, NEW)).toBe(ENDED);
  expect(typeof opened === 'object' && (await firm_status(opened))).toBe(401);

  // Otherwise every link made before the password was chosen counts as used.
  await backend.database.as_owner((tx) =>
    tx.run(`update auth.users set password_set_at = now() - interval '1 day' where email = $1`, [email]),
  );
  // Puts the genuine link's signature behind another text. Even the same address with a different
  // time must fail, because the signature covers both.
  const forge = (text: string) => `${Buffer.from(text).toString('base64url')}.${token.split('.')[1]}`;
  // Five hours is past the four that a link lasts. This token is signed correctly, so its age
  // alone makes it invalid.
  const old = `${Date.now() - 5 * 3_600_000} ${email}`;
  const expired = `${Buffer.from(old).toString('base64url')}.${backend.secrets.sign('password-links', old)}`;
  // `read_password_link` returns undefined for all of these. They are then looked up as invitation
  // tokens, and since no invitation matches, the answer is the same as for an expired one.
  for (const dead of [forge(`${Date.now()} ${email}`), forge(`${Date.now()} ${ADMIN}`), expired, '', '.', 'x.y']) {
    expect(await follow(dead)).toBe('otp_expired');
  }
  // A valid signature isn't enough: the address must also belong to a member of a firm.
  const unknown = make_password_link(backend.secrets, backend.origin, 'personne@liens.fr');
  expect(await post('link', { token_hash: token_of(unknown) })).toMatchObject({ error_code: 'user_not_found' });
});

test('inviting a member of the firm again sends a password link, and gives them the chosen role', async () => {
  const email = 'second@liens.fr';
  const member = await join_firm(backend, admin, email);
  const answer = { invitation: null, email_sent: false, revoked: false };
  // The form shows a role that nobody chose.
  const request = { body: { email, role: 'admin' }, headers: mark_headers({ keeps_role: 'yes' }) };
  // The mark says that the role was left as the form showed it. The answer therefore names no new
  // role, and the member is still "membre" further down.
  expect((await admin.functions.invoke('invite-user', request)).data).toEqual(answer);
  expect(last_email(backend, email).subject).toBe('Choisir un nouveau mot de passe zelu');
  const client = await follow_link(backend, email);
  expect(await choose(client, NEW)).toBeNull();
  expect((await client.auth.getUser()).data.user?.app_metadata).toMatchObject({
    role: 'membre',
    password_to_choose: null,
  });

  // The same request without the mark counts as a deliberate choice, so the role changes and the
  // letter says so.
  expect((await invite({ email, role: 'admin' })).data).toEqual({ ...answer, new_role: 'admin' });
  expect(last_email(backend, email).text).toMatch(/^Vous êtes maintenant administrateur/);
  expect(await firm_status(member)).toBe(401);
  // The limit of letters to one address doesn't keep a role from being changed.
  for (const role of ['membre', 'admin', 'membre', 'admin', 'membre', 'admin'])
    expect((await invite({ email, role })).data).toMatchObject({ new_role: role });
  // Two administrators who demote each other at the same moment: one of them stays.
  const both = await Promise.all([invite({ email, role: 'membre' }), invite({ email: ADMIN, role: 'membre' }, client)]);
  // Either request may win. The other is refused with 403, because its sender has just lost the
  // administrator role.
  expect(both.map(({ error }) => error?.context.status ?? 200).sort()).toEqual([200, 403]);
  const team = 'select email, role from companies_roles join auth.users on users.id = user_id where email = any($1)';
  const roles = await backend.database.as_owner((tx) => tx.rows(team, [[email, ADMIN]]));
  expect(roles.map(({ role }) => role).sort()).toEqual(['admin', 'membre']);
  // Which of the two was demoted varies from run to run, and the tests below still invite people
  // as the shared administrator.
  await backend.database.as_owner((tx) => tx.run(`update companies_roles set role = 'admin'`));
});

test('a member who was removed is told so when they sign in, and an open page can’t go on', async () => {
  const email = 'parti@liens.fr';
  const member = await join_firm(backend, admin, email);
  const { user_id } = await identity_of(member);
  // Removes the membership but keeps the account, so the password is still right and the refusal
  // comes from having no firm.
  await backend.database.as_owner((tx) => tx.run('delete from companies_roles where user_id = $1', [user_id]));
  expect([await sign_in_error(email), (await member.auth.refreshSession()).error?.code]).toEqual([
    'no_firm',
    'no_firm',
  ]);
  // Joining again has to work with the account that already exists.
  await join_firm(backend, admin, email);
  expect(await sign_in_error(email)).toBeNull();
});

test('a form that is sent twice sends one letter, and the link of a letter that had to leave again is the same', async () => {
  const email = 'double@liens.fr';
  // All calls of `send` share this key, which marks them as the same form.
  const headers = mark_headers({ creation_key: crypto.randomUUID() });
  const send = (body: object = { email, role: 'membre' }) => admin.functions.invoke('invite-user', { body, headers });
  const letters = () => read_emails(backend.data_folder).filter(({ to }) => to === email);
  // Two at once and one afterwards, to cover both a double click and a late repeat.
  const answers = [...(await Promise.all([send(), send()])), await send()];
  expect(new Set(answers.map(({ data }) => data.invitation.id)).size).toBe(1);
  expect(letters()).toHaveLength(1);

  // Another process doesn't know that it has left.
  const { id } = answers[0]?.data.invitation ?? {};
  const firm = await identity_of(admin);
  // Calls `renew_link` directly, as a process without memory of the first letter would. The secret
  // is a signature over the invitation's id and the attempt, so equal arguments give an equal
  // link.
  const renew = () => backend.database.as_system(firm, (tx) => renew_link(backend, tx, id, 'form'));
  expect((await renew()).link).toBe((await renew()).link);
  // With another role it is no longer a mere repeat: the invitation changes despite the same key,
  // and a second letter leaves.
  expect((await send({ email, role: 'admin' })).data.invitation.role).toBe('admin');
  expect(letters()).toHaveLength(2);
  expect(await choose(await follow_link(backend, email), NEW)).toBeNull();
});

test('an invitation tells the firm nothing about another firm’s member, and its link tells them why it fails', async () => {
  const [taken, free] = ['voisin@ailleurs.fr', 'libre@ailleurs.fr'];
  await open_firm(backend, 'Cabinet voisin', taken);
  const answers = [await invite({ email: taken, role: 'membre' }), await invite({ email: free, role: 'membre' })];
  // Compares the names of the invitation's fields instead of their values, since ids and addresses
  // differ anyway.
  const shapes = answers.map(({ data }) => ({ ...data, invitation: Object.keys(data.invitation) }));
  expect(shapes[0]).toEqual(shapes[1]);
  const token_hash = token_of(last_email(backend, taken).link ?? '');
  // Only the holder of the link learns the reason, both when the page asks about it and when it is
  // followed.
  expect(await post('link', { token_hash })).toMatchObject({ error_code: 'user_already_exists' });
  expect(await follow(token_hash)).toBe('user_already_exists');
});

test('a sign-up answers alike for an address with an account, whatever follows', async () => {
  const unconfirmed = 'nouveau@ailleurs.fr';
  const attempt = async (email: string) => {
    const sign_up = () => post('signup', { email, password: PASSWORD, data: { firm_name: 'Curieux' } });
    const answers = [await sign_up(), await post('resend', { email })];
    // Six wrong codes go one past the five tries a code allows, so the answers must also stay
    // alike once the code is used up.
    for (let index = 0; index < 6; index += 1) {
      answers.push(await post('verify', { email, type: 'signup', token: 'x' }));
    }
    answers.push(await sign_up());
    // Leaves out what differs between any two accounts, but keeps the type of the id, so that an
    // answer with no id would still stand out.
    return answers.map(({ id, created_at, email: _, ...answer }) => ({ ...answer, has_id: typeof id }));
  };
  expect(await attempt(ADMIN)).toEqual(await attempt(unconfirmed));
  expect(last_email(backend, ADMIN)).toMatchObject({ subject: 'Vous avez déjà un compte zelu' });
  // The owner of the account gets a notice without the code, which nobody else should be able to
  // cause unnoticed.
  expect(last_email(backend, ADMIN).code).toBeUndefined();
});

test('invitations are limited by address and by firm, and carry no web address of the sender’s', async () => {
  const sender = await open_firm(backend, 'Gagnez sur www.piege.fr/prix', 'x@piege.fr');
  const errors = [];
  for (let index = 0; index < 6; index += 1)
    errors.push((await invite({ email: 'v@v.fr', role: 'membre' }, sender)).error);
  // Five letters to one address are accepted and the sixth is refused.
  expect(errors.map((error) => error === null)).toEqual([true, true, true, true, true, false]);
  const { subject, text } = last_email(backend, 'v@v.fr');
  expect(subject + text).not.toMatch(/\w\.\w/);
  // Together with the five letters accepted above, these 95 rows make 100 for the sender's firm.
  // The next one is refused even though its address is new.
  await backend.database.as_owner((tx) =>
    tx.run(
      `insert into invitation_emails (company_id, email)
       select id, n || '@v.fr' from companies, generate_series(1, 95) as n where name like 'Gagnez%'`,
    ),
  );
  expect((await invite({ email: 'w@v.fr', role: 'membre' }, sender)).error.context.status).toBe(422);
  // The same address still accepts a letter from another firm, so it was the sender's own limit
  // that refused it.
  expect((await invite({ email: 'w@v.fr', role: 'membre' })).error).toBeNull();
});

test('in one office, simultaneous right sign-ins and a colleague’s wrong ones lock nobody out', async () => {
  const email = 'bureau@liens.fr';
  await join_firm(backend, admin, email);
  // Twelve right sign-ins against a limit of ten for one caller and account. They pass because the
  // checks take turns and each success forgets the tries counted for it.
  const right = await Promise.all(Array.from({ length: TRIES_MAX.pair + 2 }, () => sign_in_error(email)));
  expect(right.filter((error) => error !== null)).toEqual([]);

  // These 55 tries would pass the limit of 50 for one caller. Somebody has already signed in from
  // here, so the office limit of 500 applies, and each address has just one try of its own.
  const wrong = Array.from({ length: TRIES_MAX.caller + 5 }, (_, index) => sign_in_error(`${index}@faute.fr`, 'faux'));
  expect(new Set(await Promise.all(wrong))).toEqual(new Set(['invalid_credentials']));
  // The account is known from this caller, so the colleagues' wrong tries don't count against it.
  expect(await sign_in_error(email)).toBeNull();
});
