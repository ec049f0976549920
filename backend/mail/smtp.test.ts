import { expect, test, vi } from 'vitest';
import { open_smtp_server, SMTP_PASSWORD } from '#e2e/peers/smtp.ts';
import { send_by_smtp } from './smtp.ts';

test.each([
  ['offers no TLS', { disabledCommands: ['STARTTLS'], allowInsecureAuth: true }, /pas de connexion chiffrée/],
  ['has a certificate that nobody vouches for', {}, /certificat/],
])('a server that %s gets neither the password nor the e-mail', async (_, options, reason) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const peer = await open_smtp_server(options);
  const server = { host: '127.0.0.1', port: Number(new URL(peer.url).port), secure: false };
  const settings = { ...server, auth: { user: 'zelu', pass: SMTP_PASSWORD }, from: 'zelu@cabinet.fr' };
  expect(await send_by_smtp(settings, { to: 'anne@cabinet.fr', subject: 'Code', text: '123456' })).toBe(false);
  expect([peer.passwords, peer.received]).toEqual([[], []]);
  expect(logged.mock.lastCall).toEqual([expect.stringMatching(reason)]);
});
