import { constants, cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { make_data_template } from '#e2e/database-template.ts';
import { open_firm } from '../auth/firms.ts';
import { type DataFolder, open_data_folder } from '../database/data-folder.ts';
import type { ReadAudit } from '../database/declarations.ts';
import type { Role } from '../database/transaction.ts';
import type { Backend } from './backend.ts';
import { functions_route } from './functions-route.ts';
import { DEPOSIT_MAX_BYTES } from './json-body.ts';
import { define_operation } from './operation.ts';
import { open_read_journal } from './read-journal.ts';
import { refuse } from './refusals.ts';
import { make_access_reader, make_access_token } from './request-identity.ts';

const Name = closed({ name: z.string() });
const common = { request: Name, response: closed({ said: z.string() }), rights: 'member' } as const;

/** Renames the firm, so that tests can see whether the transaction was committed. */
const OPERATIONS = [
  define_operation({ ...common, path: 'dire', action: 'dire' }).run(async ({ request, tx }) => {
    await tx.run('update companies set name = $1', [request.name]);
    if (request.name === 'refus') throw refuse('refus_metier', 'Ce nom est réservé.');
    if (request.name === 'faute') await tx.row('select * from table_absente');
    return request.name === 'muet' ? JSON.parse('{}') : { said: request.name };
  }),
  define_operation({ ...common, path: 'voir', action: 'voir' }).run(async ({ request }) => ({ said: request.name })),
  define_operation({ ...common, path: 'compter', action: 'compter' }).run(async () => ({ said: '' })),
  define_operation({
    ...{ ...common, path: 'relier', action: 'relier' },
    request: closed({ site_id: z.string(), access_key_id: z.string() }),
  }).run(async () => ({ said: 'fait' })),
  define_operation({ ...common, path: 'deposer', body_max_bytes: DEPOSIT_MAX_BYTES }).run(async ({ request }) => ({
    said: String(request.name.length),
  })),
  define_operation({ ...common, path: 'diriger', rights: 'admin' }).run(async () => ({ said: 'fait' })),
  define_operation({ ...common, path: 'choisir', body_action: 'haut' }).run(async () => ({ said: 'haut' })),
  define_operation({ ...common, path: 'choisir', when: (body) => 'name' in body }).run(async () => ({ said: 'nom' })),
  define_operation({ ...common, path: 'preparer' })
    .prepare(async ({ request, identity }) => `${request.name} ${identity.role}`)
    .run(async ({ prepared }) => ({ said: prepared })),
  define_operation({ ...common, path: 'conter' }).stream(async function* ({ request, transact }) {
    yield { said: request.name };
    const firm = await transact((tx) => tx.row<{ name: string }>('select name from companies'));
    yield { said: firm?.name ?? '' };
    throw new Error('secret');
  }),
];

const folder = mkdtempSync(join(tmpdir(), 'zelu-operations-'));
let data: DataFolder;
let backend: Backend;
let route: ReturnType<typeof functions_route>;
const tokens: Partial<Record<Role, string>> = {};

beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  cpSync(await make_data_template(), folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
  const reads = new Map<string, ReadAudit>([
    ['voir', { mode: 'ids', path: 'said' }],
    ['compter', { mode: 'request_only' }],
  ]);
  data = await open_data_folder(folder, { durable: false, declarations: { cells: new Map(), reads } });
  backend = {
    ...data,
    origin: '',
    reads: open_read_journal(data.database),
    read_access: make_access_reader(data.secrets),
  };
  route = functions_route(backend, OPERATIONS);
  for (const role of ['admin', 'membre'] as const) tokens[role] = await add_member(role);
});
afterAll(async () => {
  await data.close();
  rmSync(folder, { recursive: true, force: true });
});

async function add_member(role: Role): Promise<string> {
  const user_id = await data.database.as_owner(async (tx) => {
    const user = await tx.row<{ id: string }>('insert into auth.users (email) values ($1) returning id', [role]);
    const id = user?.id ?? '';
    if (role === 'admin') await open_firm(tx, 'Cabinet', id);
    else await tx.run(`insert into companies_roles select id, $1, 'membre' from companies`, [id]);
    await tx.run(
      `insert into auth.sessions (session_id, user_id, refresh_hash, expires_at) values ($1, $1, $2, now())`,
      [id, role],
    );
    return id;
  });
  const person = { user_id, session_id: user_id, email: role, app_metadata: {} };
  return make_access_token(data.secrets, person, Math.floor(Date.now() / 1000) + 600);
}

async function call(path: string, body: unknown, role: Role = 'membre') {
  const answer = await route.request(`/functions/v1/${path}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${tokens[role]}` },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
  return { status: answer.status, text: await answer.text() };
}
const firm_name = () => data.database.as_owner((tx) => tx.row<{ name: string }>('select name from companies'));

test('the request body selects the operation, and rights are checked', async () => {
  expect(await call('choisir', { action: 'haut', name: 'x' })).toEqual({ status: 200, text: '{"said":"haut"}' });
  expect(await call('choisir', { name: 'x' })).toEqual({ status: 200, text: '{"said":"nom"}' });
  expect((await call('choisir', { action: 'bas' })).status).toBe(400);
  expect((await call('inconnu', {})).status).toBe(404);
  expect((await call('diriger', { name: 'x' })).status).toBe(403);
  expect((await call('diriger', { name: 'x' }, 'admin')).status).toBe(200);
  expect(await call('preparer', { name: 'x' }, 'admin')).toEqual({ status: 200, text: '{"said":"x admin"}' });
});

describe('whatever goes wrong leaves nothing written and tells nothing of the inside', () => {
  test.each([
    [{ name: 'refus' }, 422, 'refus_metier', 'Ce nom est réservé.'],
    [{ name: 'faute' }, 500, 'internal_error', 'correlation_id'],
    [{ name: 'muet' }, 500, 'internal_error', 'correlation_id'],
    [{ name: 1 }, 400, 'invalid_input', 'Input validation failed'],
    [{ name: 'a\0b' }, 400, 'invalid_input', 'caractère'],
    [{ name: 'x', more: 1 }, 400, 'invalid_input', 'unrecognized_keys'],
    ['{', 400, 'invalid_json', 'JSON'],
    ['x'.repeat(2_000_001), 413, 'payload_too_large', '2 Mo'],
    [`{"name":"\\\\","more":${'['.repeat(100_000)}`, 400, 'invalid_input', 'imbriqué'],
    [`[${'{},'.repeat(300_000)}0]`, 413, 'payload_too_large', 'trop de valeurs'],
  ])('case %#', async (body, status, code, words) => {
    const answer = await call('dire', body);
    expect(answer).toMatchObject({ status, text: expect.stringContaining(words) });
    expect(JSON.parse(answer.text).error.code).toBe(code);
    expect(answer.text).not.toContain('table_absente');
    expect(await firm_name()).toEqual({ name: 'Cabinet' });
  });
});

test('a refusal doesn’t repeat what was sent', async () => {
  const fields = Array.from({ length: 20_000 }, (_, index) => [`${index} ${'x'.repeat(20)}`, 1]);
  const { status, text } = await call('dire', Object.fromEntries(fields));
  expect([status, text.length < 5000]).toEqual([400, true]);
});

test('a deposit may be large, and is not read for a session that has ended', async () => {
  // Brackets and quotes inside a text are not nesting.
  expect(await call('deposer', { name: '["{'.repeat(1_000_000) })).toEqual({ status: 200, text: '{"said":"3000000"}' });
  expect((await call('deposer', 'x'.repeat(DEPOSIT_MAX_BYTES + 1))).status).toBe(413);

  const ended = { user_id: crypto.randomUUID(), session_id: crypto.randomUUID(), email: '', app_metadata: {} };
  const headers = { authorization: `Bearer ${await make_access_token(data.secrets, ended, 4e9)}` };
  const request = new Request('http://localhost/functions/v1/deposer', { method: 'POST', headers, body: '{}' });
  expect([(await route.fetch(request)).status, request.bodyUsed]).toEqual([401, false]);
});

test('a member’s fourth large body waits, unread, until one of the three before it is done', async () => {
  const headers = { authorization: `Bearer ${tokens.membre}` };
  const deposit = (body: ReadableStream) => {
    const request = new Request('http://localhost/functions/v1/deposer', {
      ...{ method: 'POST', headers, body, duplex: 'half' },
    });
    return { request, status: Promise.resolve(route.fetch(request)).then(({ status }) => status) };
  };
  const slow = Array.from({ length: 3 }, () => new TransformStream());
  const [first] = slow.map(({ readable }) => deposit(readable));
  const fourth = deposit(new Blob(['{"name":"bail"}']).stream());

  expect(await call('choisir', { name: 'x' })).toMatchObject({ status: 200 });
  expect([first?.request.bodyUsed, fourth.request.bodyUsed]).toEqual([true, false]);
  await slow[0]?.writable.abort();
  expect([await first?.status, await fourth.status]).toEqual([400, 200]);
});

test('an action is written to the audit log with its author', async () => {
  await call('dire', { name: 'Lenoir' });
  const line = await data.database.as_owner((tx) =>
    tx.row(`select action_code, canal, email from action_audit_log join auth.users on users.id = user_id`),
  );
  expect([line, await firm_name()]).toEqual([
    { action_code: 'dire', canal: 'app', email: 'membre' },
    { name: 'Lenoir' },
  ]);
});

test('the journal names records, never somebody’s key to another machine', async () => {
  await call('relier', { site_id: 'site', access_key_id: 'AKIA' });
  const line = await data.database.as_owner((tx) =>
    tx.row(`select target from action_audit_log where action_code = 'relier'`),
  );
  expect(line).toEqual({ target: { site_id: 'site' } });
});

test('reads are logged once for each record, or counted in one entry', async () => {
  for (const name of ['bail', 'bail', 'acte']) await call('voir', { name });
  for (let poll = 0; poll < 3; poll += 1) {
    await call('compter', { name: '' });
    await backend.reads.close();
  }
  const lines = await data.database.as_owner((tx) =>
    tx.rows(
      `select action_code, nombre, target ->> 'ids' as ids from action_audit_log where lecture order by created_at`,
    ),
  );
  expect(lines).toEqual([
    { action_code: 'voir', nombre: 1, ids: '["bail"]' },
    { action_code: 'voir', nombre: 1, ids: '["acte"]' },
    { action_code: 'compter', nombre: 3, ids: null },
  ]);
});

test('a stream that fails half-way ends with an error event', async () => {
  const { text } = await call('conter', { name: 'un' });
  const events = text
    .split('\n\n')
    .filter(Boolean)
    .map((event) => JSON.parse(event.replace('data: ', '')));
  expect(events).toMatchObject([{ said: 'un' }, { said: 'Lenoir' }, { type: 'error', code: 'internal_error' }]);
  expect(text).not.toContain('secret');
});
