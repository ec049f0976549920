import { createServer } from 'node:http';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { is_public_address, outgoing_fetch } from './outgoing-guard.ts';

test.each([
  ['93.184.216.34', true],
  ['2606:4700::1111', true],
  ['127.0.0.1', false],
  ['10.1.2.3', false],
  ['169.254.169.254', false],
  ['100.64.0.1', false],
  ['0.0.0.0', false],
  ['::1', false],
  ['fe80::1', false],
  ['::ffff:192.168.1.1', false],
  ['64:ff9b::7f00:1', false],
  ['fd00::1', false],
  ['::7f00:1', false],
  ['::a00:1', false],
])('%s is public: %s', (address, is_public) => expect(is_public_address(address)).toBe(is_public));

/** Resolves when the connection of the latest endless response has closed. */
let closed: Promise<unknown>;

const server = createServer((request, answer) => {
  if (request.url === '/ailleurs') answer.writeHead(302, { location: '/secret' }).end();
  else if (request.url === '/long') answer.end('x'.repeat(5000));
  else if (request.url === '/valeurs') answer.end(` [${'{},'.repeat(300_000)}0]`);
  else if (request.url === '/niveaux') answer.end('['.repeat(1000));
  else if (request.url === '/101') answer.writeHead(101, { connection: 'upgrade', upgrade: 'websocket' }).end();
  else if (request.url === '/999') answer.writeHead(999).end();
  else if (request.url === '/sans-fin') {
    closed = new Promise((resolve) => request.socket.on('close', resolve));
    answer.write('x'.repeat(5000));
  } else if (request.url !== '/muet') answer.end('secret');
});
let origin = '';
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = server.address();
  origin = `http://localhost:${typeof address === 'object' ? address?.port : 0}`;
});
afterAll(() => {
  vi.unstubAllEnvs();
  server.closeAllConnections();
  server.close();
});

test('a private address is refused before anything is sent, unless private addresses are allowed', async () => {
  const secure = origin.replace('http:', 'https:');
  await expect(outgoing_fetch(origin)).rejects.toMatchObject({ kind: 'blocked' });
  await expect(outgoing_fetch(secure)).rejects.toMatchObject({ kind: 'blocked' });
  await expect(outgoing_fetch('https://2130706433/')).rejects.toMatchObject({ kind: 'blocked' });
  await expect(outgoing_fetch('file:///etc/passwd')).rejects.toMatchObject({ kind: 'blocked' });
  expect(await (await outgoing_fetch(origin, { may_be_private: true })).text()).toBe('secret');
});

test('a server for several people calls the private services that its settings name, and never itself', async () => {
  vi.stubEnv('ZELU_PUBLIC_URL', 'https://zelu.cabinet.fr');
  vi.stubEnv(
    'ZELU_PRIVATE_HOSTS',
    `10.255.255.1:8080, [fd00::1]:8080 100.64.0.9:8080 10.255.255.3:443 169.254.169.254 ${new URL(origin).host}`,
  );
  onTestFinished(() => void vi.unstubAllEnvs());
  // Aborted beforehand, so that an allowed call ends before it connects.
  const is_blocked = (address: string, may_be_private = true) =>
    outgoing_fetch(address, { may_be_private, signal: AbortSignal.abort() }).catch(({ kind }) => kind === 'blocked');
  // Its own name and the address of a cloud machine's keys stay out of reach, whatever the settings say.
  const others = ['http://10.255.255.1:22/', 'http://10.255.255.2:8080/', 'http://10.255.255.3/'];
  for (const address of [origin, 'http://169.254.169.254/', 'http://100.64.0.8:8080/', ...others]) {
    expect(await is_blocked(address), address).toBe(true);
  }
  const named = ['http://10.255.255.1:8080/rerank', 'http://[fd00::1]:8080/', 'https://10.255.255.3/'];
  for (const address of [...named, 'http://100.64.0.9:8080/']) {
    expect(await is_blocked(address), address).toBe(false);
    expect(await is_blocked(address, false), address).toBe(true);
  }
});

test('redirects are not followed, and waiting for or reading a response has a limit', async () => {
  vi.stubEnv('ZELU_SORTANT_LOCAL', '1');
  expect((await outgoing_fetch(`${origin}/ailleurs`)).status).toBe(302);
  await expect(outgoing_fetch(`${origin}/muet`, { timeout_ms: 50 })).rejects.toMatchObject({ kind: 'unreachable' });
  const long = await outgoing_fetch(`${origin}/long`, { max_bytes: 1000 });
  await expect(long.text()).rejects.toThrow();
});

/** Far longer than a test may take: nothing below ends by running out of time. */
const PATIENT = { may_be_private: true, timeout_ms: 600_000 };

test.each([
  ['/101', {}, 'unreachable'],
  ['/999', {}, 'unreachable'],
  ['/', { authorization: 'Bearer cl\u200bé\n' }, 'blocked'],
])('%s with the headers %j fails at once as %s', async (path, headers, kind) => {
  await expect(outgoing_fetch(origin + path, { ...PATIENT, headers })).rejects.toMatchObject({ kind });
});

test('the connection closes when the reader cancels, and when the size is passed', async () => {
  const reader = (await outgoing_fetch(`${origin}/sans-fin`, PATIENT)).body?.getReader();
  await reader?.read();
  await reader?.cancel();
  await closed;
  const long = await outgoing_fetch(`${origin}/sans-fin`, { ...PATIENT, max_bytes: 1000 });
  await expect(long.text()).rejects.toMatchObject({ kind: 'unreachable' });
  await closed;
});

test('JSON that could hold up this process isn’t passed on, unless it is a stored file', async () => {
  for (const path of ['/valeurs', '/niveaux']) {
    const answer = await outgoing_fetch(origin + path, PATIENT);
    await expect(answer.json(), path).rejects.toMatchObject({ kind: 'unreachable' });
    expect(await (await outgoing_fetch(origin + path, { ...PATIENT, is_file: true })).text()).toContain('[');
  }
});

test('a call still ends in time when memory is cleaned up meanwhile', async () => {
  setFlagsFromString('--expose-gc');
  const cleaning = setInterval(() => runInNewContext('gc')(), 20);
  onTestFinished(() => clearInterval(cleaning));
  const { signal } = new AbortController();
  const silent = outgoing_fetch(`${origin}/muet`, { may_be_private: true, timeout_ms: 500, signal });
  await expect(silent).rejects.toMatchObject({ kind: 'unreachable' });
});
