/*
 * Runs one back-end process, started as a command, and talks to it over plain HTTP as a proxy
 * would, while a local SMTP peer collects what it sends. The tests share that process, its data
 * and the received mail, and they depend on their order. The sign-up test opens Anne's firm and
 * keeps her bearer header, the invitation test uses that header to invite Paul, and the last test
 * takes Paul's link from the mail sent then. Codes and links pass from one step to the next
 * through `smtp.received`.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { type BackendCommand, start_backend_command } from '#e2e/backend-command.ts';
import { open_smtp_server, type SmtpPeer } from '#e2e/peers/smtp.ts';
import { PASSWORD } from '#e2e/test-backend.ts';
import { make_test_data } from '#e2e/test-data.ts';
import { TRIES_MAX } from './auth/password-tries.ts';

const HOST = 'zelu.cabinet.fr';
const ANNE = 'anne@cabinet.fr';

let smtp: SmtpPeer;
let backend: BackendCommand;
let data_folder: string;
/**
 * Filled by the sign-up test; the invitation test sends it as the owner's credentials.
 */
let as_anne: Record<string, string>;

beforeAll(async () => {
  // The peer comes first because its address and certificate go into the environment of the
  // command. Node reads `NODE_EXTRA_CA_CERTS` only when a process starts.
  smtp = await open_smtp_server();
  const data = await make_test_data();
  data_folder = data.data_folder;
  backend = await start_backend_command({
    ZELU_DATA: data_folder,
    ZELU_DATABASE_URL: data.database_url,
    ZELU_PUBLIC_URL: `https://${HOST}`,
    ZELU_SMTP_URL: smtp.url,
    ZELU_MAIL_FROM: 'zelu@cabinet.fr',
    ZELU_SANS_DEMONSTRATION: '',
    NODE_EXTRA_CA_CERTS: smtp.certificate,
  });
});
beforeEach(() => {
  // Tests replace this hook to refuse or delay mail, so it is reset lest one test's refusal reach
  // the next.
  smtp.before_accepting = () => {};
});

/** A request as the proxy passes it on; `fetch` can't set the host. */
async function call(path: string, body?: object, headers: Record<string, string> = {}, method = body ? 'POST' : 'GET') {
  // `headers` is spread last, so a caller could replace even the host.
  const sent = request(backend.origin + path, { method, headers: { host: HOST, ...headers } });
  const [response] = await once(sent.end(JSON.stringify(body)), 'response');
  const content = await text(response);
  // Only a body that starts with `{` is parsed; an empty one or a page adds nothing. Its fields
  // are merged last, so a field named `status` would hide the HTTP status.
  return { status: response.statusCode, headers: response.headers, ...(content[0] === '{' && JSON.parse(content)) };
}

const sign_up = (email: string) => call('/auth/v1/signup', { email, password: PASSWORD, data: { firm_name: email } });
/**
 * The newest message wins, since a resend makes a second one. Without any, the empty string makes
 * the patterns below find nothing instead of throwing.
 */
const last_email = (to: string) => smtp.received.findLast((email) => email.to.includes(to))?.source ?? '';
const confirm = (email: string) =>
  call('/auth/v1/verify', { email, type: 'signup', token: /^\d{6}\b/m.exec(last_email(email))?.[0] });
const refuse_recipients = () => {
  smtp.before_accepting = () => Promise.reject(new Error('mailbox unavailable'));
};

test('it answers under its public name only, and has no mail box', async () => {
  expect(await call('/auth/v1/settings')).toMatchObject({ status: 200, mailbox: null });
  expect((await call('/courrier')).status).toBe(404);
  expect((await fetch(`${backend.origin}/auth/v1/health`)).status).toBe(421);
});

test('the first firm is opened with a code sent by SMTP, and no other after it', async () => {
  refuse_recipients();
  expect(await sign_up(ANNE)).toMatchObject({ error_code: 'email_not_sent' });
  smtp.before_accepting = () => {};
  // Both sign-ups pass because neither address is confirmed yet: the first confirmed code opens
  // the firm, not the first request.
  expect([(await sign_up(ANNE)).status, (await sign_up('rival@ailleurs.fr')).status]).toEqual([200, 200]);
  expect(smtp.received[0]).toMatchObject({ to: [ANNE], is_encrypted: true });

  const token = /^\d{6}\b/m.exec(last_email(ANNE))?.[0];
  const session = await call('/auth/v1/verify', { email: ANNE, type: 'signup', token, password: PASSWORD });
  as_anne = { authorization: `Bearer ${session.access_token}` };
  expect(session.status).toBe(200);

  const resend = await call('/auth/v1/resend', { email: 'rival@ailleurs.fr' });
  for (const late of [
    await confirm('rival@ailleurs.fr'),
    resend,
    await sign_up('tard@ailleurs.fr'),
    await sign_up(ANNE),
  ]) {
    expect(late).toMatchObject({ status: 422, error_code: 'signup_disabled' });
  }
  // One message each for Anne and the rival: neither the refused attempt nor the four late
  // requests added any.
  expect(smtp.received).toHaveLength(2);
  expect(existsSync(join(data_folder, 'courrier'))).toBe(false);
});

test('an invitation leaves after its transaction, with the public address, and `email_sent` is true only if it left', async () => {
  const invite = (body: object) => call('/functions/v1/invite-user', body, as_anne);
  refuse_recipients();
  const failed = await invite({ email: 'paul@cabinet.fr', role: 'membre' });
  expect(failed).toMatchObject({ status: 200, email_sent: false, invitation: { status: 'pending' } });
  // Polled, because the process's error output reaches the test separately from the HTTP response.
  await expect.poll(() => backend.errors).toContain('le destinataire est refusé');
  // What nobody has received doesn't use up the day's limit.
  const again = { resend_invitation_id: failed.invitation.id };
  for (let tries = 0; tries < 5; tries += 1) expect(await invite(again)).toMatchObject({ email_sent: false });

  // This write would wait for ever if the invitation still held the firm's lock.
  const write = () => call('/functions/v1/classement/create-category', { label: 'Baux', description: '' }, as_anne);
  // The hook runs while the peer still holds the message, so the write happens during the sending.
  // If its expectation fails, the hook rejects and the message is refused.
  smtp.before_accepting = async () => expect((await write()).status).toBe(200);
  expect(await invite(again)).toMatchObject({ email_sent: true });
  const link = new URL(/^https:\S+/m.exec(last_email('paul@cabinet.fr'))?.[0] ?? '');
  expect(link.host).toBe(HOST);
  expect((await call(link.pathname + link.search)).headers.location).toMatch(/^\/app\/#type=invite&token_hash=/);
  expect(backend.output + backend.errors).not.toMatch(/cret|token=/);
});

test('wrong passwords count against the address that the proxy saw, whatever the caller claims', async () => {
  const sign_in = (password: string, forwarded: string) =>
    call('/auth/v1/token?grant_type=password', { email: ANNE, password }, { 'x-forwarded-for': forwarded });
  for (let index = 0; index < TRIES_MAX.pair; index += 1) await sign_in('faux', `10.0.0.${index}, 203.0.113.7`);
  expect((await sign_in(PASSWORD, '10.0.0.99, 203.0.113.7')).status).toBe(429);
  expect((await sign_in(PASSWORD, '203.0.113.8')).status).toBe(200);
});

test('strangers with many addresses don’t lock out an owner who has not yet signed in with the password', async () => {
  const from = (address: string) => ({ 'x-forwarded-for': address });
  const sign_in = async (email: string, password: string, address: string) =>
    (await call('/auth/v1/token?grant_type=password', { email, password }, from(address))).status;
  const [paul, office, home] = ['paul@cabinet.fr', '198.51.100.1', '2001:db8:0:7::1'];
  const link = new URL(/^https:\S+/m.exec(last_email(paul))?.[0] ?? '');
  const arrival = await call('/auth/v1/verify', { type: 'invite', token_hash: link.searchParams.get('token') });
  // Paul sets his password from the office and refreshes his session from home, so both addresses
  // are tied to him without any password sign-in.
  const as_paul = { authorization: `Bearer ${arrival.access_token}`, ...from(office) };
  await call('/auth/v1/user', { password: PASSWORD }, as_paul, 'PUT');
  await call('/auth/v1/token?grant_type=refresh_token', { refresh_token: arrival.refresh_token }, from(home));

  // Each address tries each account once, so the limit per account is reached without relying on
  // repeated tries from one address.
  const strangers = Array.from({ length: TRIES_MAX.account }, (_, index) => `192.0.2.${index}`);
  await Promise.all(strangers.flatMap((address) => [paul, ANNE].map((email) => sign_in(email, 'faux', address))));
  // The 429 comes first and shows that the account's limit is in force when the next three
  // succeed. Home was `2001:db8:0:7::1`, which shares its first 64 bits with the address used
  // here.
  expect([
    await sign_in(paul, PASSWORD, '192.0.2.200'),
    await sign_in(paul, PASSWORD, office),
    // An IPv6 subscriber is one caller, whichever of its addresses it uses.
    await sign_in(paul, PASSWORD, '2001:db8:0:7:a:b:c:d'),
    // Anne typed her code from here.
    await sign_in(ANNE, PASSWORD, '127.0.0.1'),
  ]).toEqual([429, 200, 200, 200]);
});
