import { createClient } from '@supabase/supabase-js';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { start_installation_declaration } from './installation.ts';

const DONE = { status: 200, body: { ok: true } };
const MISSING = { status: 404, body: { error: { code: 'PGRST202', message: 'Could not find the function' } } };
let answer: { status: number; body: object } = DONE;
let tokens = 0;
/** The declarations received by the back end, each with its access token. */
const declared: { bearer: string; body: unknown }[] = [];

/** The client library with a network of its own: each sign-in and refresh gives another token. */
const client = createClient('https://api.test', 'public', {
  auth: { persistSession: false, autoRefreshToken: false },
  realtime: { transport: class {} as never },
  global: {
    fetch: async (input, init) => {
      const { pathname } = new URL(String(input));
      if (pathname === '/auth/v1/logout') return new Response(null, { status: 204 });
      if (pathname !== '/functions/v1/settings-write/installation-declare') {
        tokens += 1;
        const user = { id: 'anne', app_metadata: {}, user_metadata: {} };
        return Response.json({ access_token: `e30.e30.${tokens}`, refresh_token: 'r', expires_in: 3600, user });
      }
      const bearer = new Headers(init?.headers).get('authorization') ?? '';
      declared.push({ bearer, body: JSON.parse(String(init?.body)) });
      return Response.json(answer.body, { status: answer.status });
    },
  },
});

beforeAll(() => {
  // A desktop window whose storage is forbidden.
  vi.stubGlobal('window', { messageBridge: {}, location: { hostname: 'localhost' } });
});
afterAll(() => vi.unstubAllGlobals());

const until_declared = (count: number) => vi.waitFor(() => expect(declared).toHaveLength(count), 60_000);

test('each access token is declared once; a back end that lacks the procedure is asked again after a sign-in', async () => {
  const stop = start_installation_declaration(client, '1.2.3');
  await client.auth.signInWithPassword({ email: 'anne@cabinet.fr', password: 'x' });
  await until_declared(1);
  await client.auth.refreshSession();
  await until_declared(2);
  expect(declared[0]?.body).toMatchObject({ app_version: '1.2.3', platform: 'desktop' });
  expect(declared[1]?.body).toEqual(declared[0]?.body);
  expect(declared.map(({ bearer }) => bearer)).toEqual(['Bearer e30.e30.1', 'Bearer e30.e30.2']);

  answer = MISSING;
  await client.auth.refreshSession();
  await until_declared(3);
  await client.auth.refreshSession();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(declared).toHaveLength(3);

  answer = DONE;
  await client.auth.signOut({ scope: 'local' });
  await client.auth.signInWithPassword({ email: 'anne@cabinet.fr', password: 'x' });
  await until_declared(4);
  expect(declared[3]?.bearer).toBe('Bearer e30.e30.5');
  stop();
});
