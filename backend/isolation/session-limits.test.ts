import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { follow_link, join_firm, open_firm, open_test_backend, PASSWORD, type TestBackend } from '#e2e/test-backend.ts';
import { TOOLS } from '../mcp/tools.ts';
import { read_readable_tables } from '../rest/readable-tables.ts';
import { sample_requests } from './sample-request.ts';
import { SERVED_OPERATIONS, type ServedOperation } from './served-operations.ts';

/** What outlives a change of the password, and lets somebody in or sends the firm's data to a new place. */
const RECENT_SIGN_IN = [
  'configure-provider',
  'configure-storage-backend',
  'invite-user invitation_create',
  'invite-user invitation_replace',
  'issue_mcp_user_credential',
  'rotate_mcp_user_credential',
  'seo-site-connect',
  'set_cle_plateforme_ia set_cle_plateforme_ia',
  'set_storage_backend_active set_storage_backend_active',
];

/** What the page calls on which a password is chosen. */
const BEFORE_PASSWORD = ['settings-read/mcp-credentials', 'settings-write/installation-declare'];

let backend: TestBackend;
let admin: SupabaseClient;
beforeAll(async () => {
  backend = await open_test_backend();
  admin = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
});

const names = (operations: ServedOperation[]) => operations.map(({ name }) => name).sort();

/** The texts of the answers to a request for each operation, by its name. */
async function try_all(client: SupabaseClient, operations: ServedOperation[]): Promise<[string, string][]> {
  const headers = { authorization: `Bearer ${(await client.auth.getSession()).data.session?.access_token}` };
  const answers: [string, string][] = [];
  for (const { name, address, operation } of operations) {
    const body = JSON.stringify(sample_requests(operation)[0]);
    const response = await fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body });
    answers.push([name, await response.text()]);
  }
  return answers;
}

test('only a recent sign-in makes what outlives a change of the password, and no assistant does', async () => {
  const declared = SERVED_OPERATIONS.filter(({ operation }) => operation.recent_sign_in);
  expect(names(declared)).toEqual(RECENT_SIGN_IN);
  const offered = [...TOOLS.values()].flatMap(({ operations }) => operations);
  expect(declared.filter(({ operation }) => offered.includes(operation))).toEqual([]);

  await backend.database.as_owner((tx) =>
    tx.run(`update auth.sessions set created_at = now() - interval '31 minutes'`),
  );
  await admin.auth.refreshSession();
  // As when its month has passed.
  await backend.database.as_owner((tx) => tx.run('delete from auth.sessions where rotated_at is not null'));
  const refused = async (operations: ServedOperation[]) =>
    (await try_all(admin, operations)).filter(([, text]) => text.includes('sign_in_again')).map(([name]) => name);
  expect(await refused(declared)).toEqual(declared.map(({ name }) => name));
  for (const name of ['set_cle_plateforme_ia', 'set_storage_backend_active']) {
    expect((await admin.rpc(name, { p_active: false })).error?.details ?? null, name).toBeNull();
  }
  await admin.auth.signInWithPassword({ email: 'anne@cabinet.fr', password: PASSWORD });
  expect(await refused(declared)).toEqual([]);
  // The clock was set back since.
  await backend.database.as_owner((tx) => tx.run(`update auth.sessions set created_at = now() + interval '1 hour'`));
  expect(await refused(declared)).toHaveLength(declared.length);
  await admin.auth.signInWithPassword({ email: 'anne@cabinet.fr', password: PASSWORD });
});

test('a password link opens the choice of a password, and nothing of the firm', async () => {
  const declared = SERVED_OPERATIONS.filter(({ operation }) => operation.before_password);
  expect(names(declared)).toEqual(BEFORE_PASSWORD);
  const email = 'paul@cabinet.fr';
  const owner = await join_firm(backend, admin, email);
  for (const client of [admin, owner])
    await client.rpc('issue_mcp_user_credential', { p_label: '', p_eu_declared: true });
  await admin.functions.invoke('invite-user', { body: { email, role: 'admin' } });
  const holder = await follow_link(backend, email);

  const served = (await try_all(holder, SERVED_OPERATIONS)).filter(([, text]) => !text.includes('Choisissez d’abord'));
  expect(served.map(([name]) => name).sort()).toEqual(BEFORE_PASSWORD);
  const own = await holder.functions.invoke('settings-read/mcp-credentials', { body: { offset: 0, limit: 10 } });
  expect(own.data).toHaveLength(1);

  const tables = [...(await read_readable_tables(backend.database)).keys()];
  const read = await Promise.all(
    tables.map(async (table) => (await holder.from(table).select().limit(1)).error === null),
  );
  expect(tables.filter((_, index) => read[index])).toEqual(['companies']);
});
