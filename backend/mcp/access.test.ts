import { request as send } from 'node:http';
import type { Hono } from 'hono';
import { beforeAll, expect, test } from 'vitest';
import { connect_assistant, issue_credential } from '#e2e/peers/assistant.ts';
import { identity_of } from '#e2e/sample-library.ts';
import { join_firm, open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { FUNCTIONS } from '../functions/all-operations.ts';
import { functions_route } from '../http/functions-route.ts';
import { record_model_call } from '../providers/usage-ledger.ts';
import { mcp_route } from './mcp-route.ts';

type Person = Awaited<ReturnType<typeof open_firm>>;

const LIST = { jsonrpc: '2.0', id: 1, method: 'tools/list' };
const HEADERS = { 'content-type': 'application/json', accept: 'application/json, text/event-stream' };

let backend: TestBackend;
let address: string;
let admin: Person;
let member: Person;
let stranger: Person;

beforeAll(async () => {
  backend = await open_test_backend();
  address = `${backend.origin}/mcp`;
  admin = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  member = await join_firm(backend, admin, 'paul@cabinet.fr');
  stranger = await open_firm(backend, 'Voisins', 'zoe@voisins.fr');
});

const sql = (text: string, values?: unknown[]) => backend.database.as_owner((tx) => tx.rows(text, values));
const invoke = async (person: Person, path: string, body = {}) => (await person.functions.invoke(path, { body })).data;
const listing = (person: Person) => invoke(person, 'settings-read/mcp-credentials', { offset: 0, limit: 1000 });
const assistant_of = async (person: Person, options = {}) =>
  connect_assistant(address, (await issue_credential(person)).authorization, options);

async function status_of(headers: Record<string, string>, message: unknown = LIST, url = address) {
  const response = await fetch(url, {
    method: 'POST',
    headers: { ...HEADERS, ...headers },
    body: JSON.stringify(message),
  });
  await response.text();
  return response.status;
}

async function listed(identifiant: string) {
  return (await listing(admin)).find((record: { identifiant: string }) => record.identifiant === identifiant);
}

test('only a whole credential opens /mcp, from no foreign page, and it opens nothing else', async () => {
  const { identifiant, secret, authorization } = await issue_credential(member);
  const session = `Bearer ${(await admin.auth.getSession()).data.session?.access_token}`;
  const cases: [Record<string, string>, number][] = [
    [{ authorization }, 200],
    [{ authorization: `Basic ${btoa(`${identifiant}:${secret}`)}` }, 200],
    [{ authorization, origin: backend.origin }, 200],
    [{ authorization, origin: 'https://ailleurs.example' }, 403],
    [{ authorization, origin: 'null' }, 403],
    [{}, 401],
    [{ authorization: session }, 401],
    [{ authorization: `Bearer ${identifiant}.` }, 401],
    [{ authorization: `Bearer ${identifiant}.${(await issue_credential(member)).secret}` }, 401],
    [{ authorization: `Basic ${btoa(`\0:${secret}`)}` }, 401],
  ];
  for (const [headers, status] of cases) expect([headers, await status_of(headers)]).toEqual([headers, status]);
  expect(await status_of({ authorization }, [LIST, LIST])).toBe(400);
  expect(await status_of({ authorization }, {}, `${backend.origin}/functions/v1/alerts/list`)).toBe(401);
  expect(await (await fetch(backend.origin, { method: 'POST' })).text()).toBe("Point d'entrée MCP : /mcp");
});

test('the holder changes a secret, the holder or an administrator revokes it, and it is stored nowhere', async () => {
  const { identifiant, secret, authorization } = await issue_credential(member, ' Portable ');
  const { id: p_id, ...record } = await listed(identifiant);
  expect(record).toMatchObject({ label: 'Portable', last_used_at: null, rotated_at: null, revoked_at: null });
  const rotate = (person: Person) => person.rpc('rotate_mcp_user_credential', { p_id });
  const revoke = (person: Person, id = p_id) => person.rpc('revoke_mcp_user_credential', { p_id: id });

  const admins_own = await listed((await issue_credential(admin)).identifiant);
  const refused = [
    await rotate(admin),
    await rotate(stranger),
    await revoke(stranger),
    await revoke(member, admins_own.id),
  ];
  expect(refused.map(({ error }) => error?.code)).toEqual(['42501', '42501', '42501', '42501']);
  expect(await status_of({ authorization })).toBe(200);

  const [rotated] = (await rotate(member)).data;
  const renewed = { authorization: `Bearer ${identifiant}.${rotated.secret}` };
  expect([await status_of({ authorization }), await status_of(renewed)]).toEqual([401, 200]);
  expect([(await revoke(admin)).data, (await revoke(member)).data]).toEqual([true, false]);
  expect([await status_of(renewed), (await rotate(member)).error?.code]).toEqual([401, '42501']);
  expect(Object.values(await listed(identifiant))).not.toContain(null);

  const kept = await sql('select t::text from mcp_user_credentials t union all select t::text from action_audit_log t');
  expect(JSON.stringify(kept)).not.toMatch(new RegExp(`${secret}|${rotated.secret}`));
  expect(JSON.stringify(await listing(member))).not.toContain('secret');
  expect(await listing(stranger)).toEqual([]);
});

test('a request whose body is held back does not outlast a revocation', async () => {
  const { identifiant, authorization } = await issue_credential(member);
  const request = send(address, { method: 'POST', headers: { ...HEADERS, authorization } });
  const status = new Promise((resolve) => request.on('response', (response) => resolve(response.resume().statusCode)));
  request.write(' ');
  await expect.poll(async () => (await listed(identifiant)).last_used_at).not.toBeNull();
  await member.rpc('revoke_mcp_user_credential', { p_id: (await listed(identifiant)).id });
  request.end(JSON.stringify(LIST));
  expect(await status).toBe(401);
});

test('large bodies of a member take turns, whether their page sends them or an assistant', async () => {
  const { authorization } = await issue_credential(member);
  const session = `Bearer ${(await member.auth.getSession()).data.session?.access_token}`;
  const post = (route: Hono, path: string, authorization: string, body: ReadableStream) => {
    const headers = { ...HEADERS, authorization };
    const request = new Request(`http://localhost${path}`, { ...{ method: 'POST', headers, body, duplex: 'half' } });
    return { request, status: Promise.resolve(route.fetch(request)).then(({ status }) => status) };
  };
  const [functions, mcp] = [functions_route(backend, FUNCTIONS), mcp_route(backend, [])];
  const slow = Array.from({ length: 3 }, () => new TransformStream());
  const held = slow.map(({ readable }) => post(functions, '/functions/v1/ingest-document', session, readable));
  await expect.poll(() => held.every(({ request }) => request.bodyUsed)).toBe(true);
  const deposit = post(mcp, '/', authorization, new Blob([JSON.stringify(LIST)]).stream());
  expect(await status_of({ authorization })).toBe(200);
  expect(deposit.request.bodyUsed).toBe(false);
  for (const { writable } of slow) await writable.abort();
  expect(await deposit.status).toBe(200);
});

test.each([false, true])('switches and modules hold from the next call (newest protocol: %s)', async (negotiates) => {
  const [assistant, neighbour] = [await assistant_of(member, { negotiates }), await assistant_of(stranger)];
  const set_tool = (actif: boolean) =>
    invoke(admin, 'settings-write/mcp-tool-set', { tool_name: 'jur_zelu_lots_import', actif });
  const set_module = (p_active: boolean) => admin.rpc('set_module_active', { p_module: 'seo', p_active });

  for (const [tool, set] of [
    ['jur_zelu_lots_import', set_tool],
    ['seo_zelu_briefs_list', set_module],
  ] as const) {
    await set(false);
    expect(await assistant.tool_names()).not.toContain(tool);
    expect(await assistant.attempt(tool)).toMatchObject({ error: { code: 'forbidden' } });
    await neighbour.call(tool);
    await set(true);
    expect(await assistant.tool_names()).toContain(tool);
    await assistant.call(tool);
  }
});

test('a tool does not reach the other operations of its path, nor take a body that its function refuses', async () => {
  const assistant = await assistant_of(admin);
  const deposit = { documents: [{ title: 'Bail', content_markdown: 'Bail' }] };
  const codes = [
    await assistant.attempt('jur_zelu_reprocess_estimate', deposit),
    await assistant.attempt('jur_zelu_reprocess_document', deposit),
    await assistant.attempt('jur_zelu_ingest_documents', {
      document_id: crypto.randomUUID(),
      content_markdown: 'Faux',
    }),
    await assistant.attempt('jur_zelu_fts_search', { query: 'a'.repeat(2_000_001) }),
  ].map(({ error }) => error?.code);
  expect(codes).toEqual(['invalid_input', 'invalid_input', 'invalid_input', 'payload_too_large']);
  await expect(assistant.call('approvals_decide')).rejects.toThrow('Cet outil n’existe pas.');
});

test('an assistant has the role that its holder has now, and nothing once the holder has left the firm', async () => {
  const holder = await join_firm(backend, admin, 'lea@cabinet.fr');
  const assistant = await assistant_of(holder);
  const { user_id } = await identity_of(holder);
  const change = (assignment: string) => sql(`update companies_roles set ${assignment} where user_id = $1`, [user_id]);
  const create = () => assistant.attempt('cla_zelu_create_category', { label: 'Garages', description: '' });

  expect(await assistant.tool_names()).not.toContain('cla_zelu_create_category');
  expect(await create()).toMatchObject({ error: { code: 'forbidden' } });
  await change(`role = 'admin'`);
  expect(await create()).toMatchObject({ label: 'Garages' });
  await change(`company_id = '${(await identity_of(stranger)).company_id}'`);
  await expect(assistant.tool_names()).rejects.toThrow(/inconnu ou révoqué/);
});

test('the tokens of a run count for the credential that started it, and only administrators see them', async () => {
  const { identifiant, authorization } = await issue_credential(member);
  const assistant = await connect_assistant(address, authorization);
  const documents = [{ title: 'Statuts', content_markdown: 'Statuts de la société' }];
  const [{ run_id }] = (await assistant.call('jur_zelu_ingest_documents', { documents })).results;
  const usage = { provider: 'mistral', model: 'petit', prompt_tokens: 40, completion_tokens: 2 };
  await backend.database.as_system({ ...(await identity_of(member)), run_id }, (tx) =>
    record_model_call(tx, { source: 'ingest_classement', ...usage }),
  );

  const consumption = (person: Person) => invoke(person, 'settings-read/mcp-consumption');
  expect((await consumption(admin)).lignes).toEqual([{ mcp_identifiant: identifiant, appels: 1, ...usage }]);
  expect(await consumption(member)).toMatchObject({ lignes: [], amounts_restricted: true });
});

test('on a server, the only accepted origin is the public one', async () => {
  const smtp = { host: '127.0.0.1', port: 1, secure: false, auth: undefined, from: 'zelu@cabinet.fr' };
  const server = await open_test_backend({ network: { public_origin: 'https://zelu.cabinet.fr', smtp } });
  const status_from = (origin: string) =>
    new Promise((resolve) => {
      const headers = { ...HEADERS, host: 'zelu.cabinet.fr', origin };
      send(`${server.origin}/mcp`, { method: 'POST', headers }, (response) =>
        resolve(response.resume().statusCode),
      ).end();
    });
  expect([await status_from('https://zelu.cabinet.fr'), await status_from(server.origin)]).toEqual([401, 403]);
});
