import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { mark_headers, type RequestMarks, value_mark } from '#contract/kit/request-marks.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { served_requests } from '#e2e/served-requests.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { find_operation } from '../http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';
import { hostile_requests } from './hostile-requests.ts';
import { note_replaced_columns, take_replaced_columns, UNMARKED } from './replaced-columns.ts';
import { NOWHERE, sample_requests } from './sample-request.ts';
import { SERVED_OPERATIONS } from './served-operations.ts';

// Whatever address an operation is given, nothing leaves this machine.
vi.mock('node:dns/promises', () => ({ lookup: async () => [] }));

let backend: TestBackend;
let headers: Record<string, string>;
/** The ids of two records of each kind, so that requests get past "not found". */
let records: [string, string][];
/** Requests for records in a certain state, by path. */
let served: Record<string, object[]>;
/** What the back end logged about its own faults. */
const faults: string[] = [];
/** Requests whose changes took several transactions: a failure in between would leave half of them. */
const done_in_steps: string[] = [];

async function post(address: string, body: string, marks: RequestMarks = {}) {
  const all_headers = { ...headers, ...mark_headers(marks) };
  const response = await fetch(`${backend.origin}/${address}`, { method: 'POST', headers: all_headers, body });
  const answer = { status: response.status, text: await response.text() };
  const changes = await take_changes();
  if (changes.length > 1) done_in_steps.push(`${body.slice(0, 200)} → ${changes.join(', then ')}`);
  return answer;
}

async function call_address(address: string, body: object) {
  const { status, text } = await post(address, JSON.stringify(body));
  if (status !== 200) throw new Error(`${address}: ${status === 500 ? faults.at(-1) : text}`);
  return JSON.parse(text);
}

const call = (path: string, body: object) => call_address(`functions/v1/${path}`, body);

beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation((line) => faults.push(String(line).slice(0, 300)));
  backend = await open_test_backend();
  // Runs would write while the records are being put back.
  backend.worker.pause();
  await note_changes();
  const client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  headers = { authorization: `Bearer ${(await client.auth.getSession()).data.session?.access_token}` };
  const { company_id, user_id } = await identity_of(client);
  const [one, other] = [await add_records(company_id, 'Bail'), await add_records(company_id, 'Vente')];
  records = one.map((id, index) => [id, other[index] ?? id]);
  served = await served_requests(backend, { company_id, user_id }, call_address);
  await backend.database.as_owner(async (tx) => {
    // A person has written every value since it was made.
    await tx.run('update cell_value_provenance set human = true, created_at = clock_timestamp() where current');
    await tx.run(for_each_firm_table('create table saved.%1$I as select %2$s from %1$I where company_id is not null'));
  });
  // The records above have a transaction each.
  await take_changes();
  done_in_steps.length = 0;
});
// On a busy machine this file takes longer than a sign-in counts as recent.
beforeEach(() => backend.database.as_owner((tx) => tx.run('update auth.sessions set created_at = now()')));

/** Has the database note which tables each transaction changes. */
const note_changes = () =>
  backend.database.as_owner(async (tx) => {
    await tx.run('create schema saved');
    await tx.run('create table saved.changes (transaction bigint, name text, unique (transaction, name))');
    await tx.run(`create function saved.note_change() returns trigger language plpgsql security definer as $$
      begin
        insert into saved.changes values (txid_current(), tg_table_name) on conflict do nothing;
        return null;
      end $$`);
    const each_change = 'after insert or update or delete on %1$I for each row';
    await tx.run(for_each_firm_table(`create trigger noted ${each_change} execute function saved.note_change()`));
    for (const statement of note_replaced_columns(for_each_firm_table)) await tx.run(statement);
  });

/** The tables that each transaction has changed since the last call. The audit log also counts reads now and then. */
async function take_changes(): Promise<string[]> {
  const changes = await backend.database.as_owner((tx) =>
    tx.rows<{ tables: string }>(
      `with taken as (delete from saved.changes returning *)
       select string_agg(name, ' and ') as tables from taken where name <> 'action_audit_log'
       group by transaction order by transaction`,
    ),
  );
  return changes.map(({ tables }) => tables);
}

async function add_records(company_id: string, label: string): Promise<string[]> {
  const document_id = await backend.database.as_system({ company_id }, (tx) =>
    add_document(tx, { title: label, passages: [label] }),
  );
  const person = { nature: 'personne_physique', chemin: 'creation', payload: { nom: label } };
  const { noeud_id } = await call('entites/creer', person);
  const { table } = await call('notebook/create-table', { table_kind: 'simple', label, description: label });
  const { column } = await call('notebook/add-column', { table_id: table.id, label: 'Nom', field_type: 'text' });
  const { row } = await call('notebook/create-row', { table_id: table.id, payload: { nom: label } });
  const { value_list } = await call('notebook/create-value-list', { label });
  await call('classement/create-category', { label, description: label });
  await call('classement/remplacer', { document_id, categories: [label], etiquettes: [label] });
  const config = { filterTree: { children: [{ field: 'categories_primary', value: [label] }] } };
  const view = { scope: 'tenant', resource_kind: 'documents', name: label, config };
  await call('object-menu/view-menu-action', {
    kind: 'view',
    object_id: 'system:view:create',
    action_id: 'view-save',
    ...view,
  });
  const values = await backend.database.as_owner((tx) =>
    tx.rows<{ id: string }>(
      `select id from taxonomie_categories where label = $1 union all select id from etiquettes where label = $1
       union all select id from ui_views where name = $1`,
      [label],
    ),
  );
  return [document_id, noeud_id, table.id, column.id, row.id, value_list.id, ...values.map(({ id }) => id)];
}

/** A block that runs the statement for each table of the firms: `%1$I` is its name, `%2$s` its writable columns. */
const for_each_firm_table = (statement: string) => `do $$
  declare
    firm_table record;
  begin
    set local session_replication_role = replica;
    for firm_table in
      select relname, string_agg(quote_ident(attname), ',') as columns
      from pg_attribute join pg_class on pg_class.oid = attrelid
      where relnamespace = 'public'::regnamespace and relkind = 'r' and attnum > 0 and not attisdropped
        and attgenerated = ''
      group by relname having bool_or(attname = 'company_id')
    loop
      execute format('${statement}', firm_table.relname, firm_table.columns);
    end loop;
  end $$`;

/** Brings back the records that an operation has changed or deleted. */
const restore_records = () =>
  backend.database.as_owner((tx) =>
    tx.run(
      for_each_firm_table(
        'delete from %1$I where company_id is not null; insert into %1$I (%2$s) select %2$s from saved.%1$I',
      ),
    ),
  );

const take_replaced = () => backend.database.as_owner(take_replaced_columns);

/** Without those that count reads, which come at any moment. */
const audit_lines = () =>
  backend.database.as_owner((tx) =>
    tx.rows(
      `select from action_audit_log where id not in (select id from saved.action_audit_log)
         and not (lecture and target = '{}')`,
    ),
  );

const about = (request: unknown, [id, other]: [string, string]) =>
  JSON.stringify(request)
    .replaceAll(FOREIGN_ID, id)
    .replaceAll(FOREIGN_ID.toUpperCase(), id.toUpperCase())
    .replaceAll(NOWHERE, other);

/** The kind of record that the operation serves this request for. */
async function fitting_records(address: string, request: unknown): Promise<[string, string]> {
  for (const ids of records) {
    const { status } = await post(address, about(request, ids));
    if (status === 200 || !JSON.stringify(request).includes(FOREIGN_ID)) return ids;
  }
  return records[0] ?? [FOREIGN_ID, NOWHERE];
}

/** Operations whose requests here leave no line in the audit log. Written by hand, so that none joins them unnoticed. */
const NOT_AUDITED = [
  // Reads that the manifest doesn't declare
  'applicable_legal_systems',
  'known_firm_legal_systems',
  'legal_system_for_payload',
  'localized_attribute_profile_by_codes',
  'pipeline-plan',
  'resolve_module_graph',
  'seo-gate-check',
  'settings-read/platform-providers',
  // What a member asked and opened has tables of its own
  'converse',
  'shell-consultation',
  // Uploads are announced; the deposit that follows is audited
  'ingest-document',
  // Nothing in the trash to restore, and no document that can be deposited
  'ingest-document ingest_document',
  'notebook/restore-row',
  'notebook/restore-table',
];

/** Operations whose requests here take several transactions, and why a failure in between does no harm. */
const IN_STEPS = [
  // The question is kept while its answer is being written
  'converse',
  // A batch may hold thousands of documents. Asked again, it goes on
  'document-lifecycle annuler-lot',
];

/** By operation, the columns with values of people that its requests here have overwritten. */
const replaced_by = new Map<string, string[]>();
afterAll(() => {
  const lines = [...replaced_by].map(([name, columns]) => `${name}: ${columns.join(', ')}`);
  console.info(['Where stored values are replaced:', ...lines].join('\n'));
});

test.each(SERVED_OPERATIONS)('$name never fails with 500; its changes are whole, audited', async (served_operation) => {
  const { name, address, operation } = served_operation;
  await take_replaced();
  const failures: string[] = [];
  const is_read = backend.database.declarations.reads.has(operation.action ?? '');
  /** Undefined as long as no request was served. */
  let is_audited: boolean | undefined;
  async function look_for_audit() {
    is_audited ||= is_read || (await audit_lines()).length > 0;
  }
  async function send(body: string) {
    const { status, text } = await post(address, body);
    if (status === 500 || text.includes('"internal_error"')) failures.push(`${body.slice(0, 200)} → ${faults.at(-1)}`);
    return status;
  }
  for (const valid of sample_requests(operation)) {
    const ids = await fitting_records(address, valid);
    const is_served_once = (await send(about(valid, ids))) !== 200;
    await restore_records();
    for (const request of [...hostile_requests(operation, valid), valid]) {
      if ((await send(about(request, ids))) !== 200) continue;
      await look_for_audit();
      if (is_served_once) await restore_records();
    }
  }
  const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
  for (const valid of served[operation.path] ?? []) {
    if (find_operation(on_path, valid).operation !== operation) continue;
    await restore_records();
    await call_address(address, valid);
    await look_for_audit();
    // A decision or a deletion is served once: each of its variants needs the records as they were.
    const is_served_once = (await send(JSON.stringify(valid))) !== 200;
    await restore_records();
    for (const request of hostile_requests(operation, valid)) {
      if ((await send(JSON.stringify(request))) === 200 && is_served_once) await restore_records();
    }
  }
  const replaced = await take_replaced();
  if (operation.replaces) replaced_by.set(name, replaced);
  await restore_records();
  expect(failures).toEqual([]);
  if (!operation.replaces && replaced.length > 0) expect(Object.keys(UNMARKED), replaced.join()).toContain(name);
  const in_steps = done_in_steps.splice(0);
  if (!IN_STEPS.includes(name)) expect(in_steps).toEqual([]);
  if (is_audited === false) expect(NOT_AUDITED).toContain(name);
});

/** What is noted about the work done: another request is another piece of work. */
const NOTES = [
  ...['action_audit_log', 'cell_value_provenance', 'consultations', 'etiquettes_fusions', 'invitation_emails'],
  ...['process_runs', 'recus_refus', 'seo_verdicts', 'taches'],
];

/** The number of rows in each of the firms' other tables. */
const count_rows = () =>
  backend.database.as_owner(async (tx) => {
    await tx.run('create temp table counted (name text, count integer) on commit drop');
    await tx.run(for_each_firm_table('insert into counted select %1$L, count(*) from %1$I'));
    const rows = await tx.rows<{ name: string; count: number }>('select * from counted where name <> all ($1)', [
      NOTES,
    ]);
    return new Map(rows.map(({ name, count }) => [name, count]));
  });

const has_more = (after: Map<string, number>, before: Map<string, number>) =>
  [...after].some(([name, count]) => count > (before.get(name) ?? 0));

async function first_served(address: string, bodies: string[]): Promise<string | undefined> {
  for (const body of bodies) if ((await post(address, body, { creation_key: 'one' })).status === 200) return body;
  return undefined;
}

/** Operations that add something, and whose repetition adds more or is refused although it carries the same key. */
const WITHOUT_KEY = [
  // There is one label for each concept and language, and the refusal has it read again
  'entites/concept-label-set',
  // The import has keys of its own, and finds the same text by its content
  'ingest-document',
  // An intention has one brief, and the refusal says so
  'seo-briefs create',
];

test('a creation that is sent again with its key finds what it made', async () => {
  const [anew, by_key, tried] = [new Set<string>(), new Set<string>(), new Set<string>()];
  for (const { name, address, operation } of SERVED_OPERATIONS) {
    if (backend.database.declarations.reads.has(operation.action ?? '')) continue;
    const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
    // Of the requests made from the contract, the first that fits a kind of record will do.
    const requests = [
      ...sample_requests(operation).map((valid) => records.map((ids) => about(valid, ids))),
      ...(served[operation.path] ?? [])
        .filter((valid) => find_operation(on_path, valid).operation === operation)
        .map((valid) => [JSON.stringify(valid)]),
    ];
    for (const bodies of requests) {
      const before = await count_rows();
      const body = await first_served(address, bodies);
      if (body === undefined) continue;
      const made = await count_rows();
      if (has_more(made, before)) {
        tried.add(name);
        const adds_again = async (creation_key: string) =>
          (await post(address, body, { creation_key })).status !== 200 || has_more(await count_rows(), made);
        if (await adds_again('one')) anew.add(name);
        else if (await adds_again('two')) by_key.add(name);
      }
      await restore_records();
    }
  }
  expect([...anew].sort()).toEqual(WITHOUT_KEY);
  const declared = SERVED_OPERATIONS.filter(({ operation }) => operation.creates).map(({ name }) => name);
  expect(declared).toEqual(expect.arrayContaining([...by_key]));
  expect([...tried]).toEqual(expect.arrayContaining(declared));
});

const REPLACING = SERVED_OPERATIONS.filter(({ operation }) => operation.replaces);
test.each(REPLACING)('$name replaces no value that its sender has not seen', async ({ address, operation }) => {
  const marks = { replaced_value: await value_mark('what stood there yesterday') };
  const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
  const requests = (served[operation.path] ?? []).filter(
    (body) => find_operation(on_path, body).operation === operation,
  );
  const bodies = requests.map((request) => JSON.stringify(request));
  for (const request of sample_requests(operation)) {
    const ids = await fitting_records(address, request);
    await restore_records();
    bodies.push(...[request, ...hostile_requests(operation, request)].map((body) => about(body, ids)));
  }
  await take_replaced();
  for (const body of bodies) {
    const { status, text } = await post(address, body, marks);
    const replaced = await take_replaced();
    // Some of these send what is stored already.
    if (status === 200) await restore_records();
    if (status !== 409 || !text.includes('a changé entre-temps')) continue;
    expect(text).toContain('stored_value');
    expect(replaced).toEqual([]);
    return;
  }
  throw new Error('No request was refused: check the mark, or write a request in e2e/served-requests.ts');
});

test.each([
  ['signup', { password: 'Motdepasse-2026', data: { firm_name: 'a\0\ud83d' } }],
  ['signup', { email: `${'漢'.repeat(240)}@b.fr`, password: 'Motdepasse-2026', data: { firm_name: 'ﷺ'.repeat(200) } }],
  ['token?grant_type=password', { email: 'a\0@b.fr', password: '\0' }],
  ['token?grant_type=refresh_token', { refresh_token: '\0' }],
  ['token?grant_type=password', { password: 'x'.repeat(20_000) }],
  ['verify', { token: '\0', type: 'signup' }],
  ['resend', { email: '\ud83d@b.fr' }],
])('no request makes auth/%s fail with 500 (case %#)', async (path, body) => {
  expect((await post(`auth/v1/${path}`, JSON.stringify({ email: 'a@b.fr', ...body }))).status).toBeLessThan(500);
});

test.each([
  `companies?select=${Array(61).fill('id')}`,
  `lists_valeurs?select=lists_referentiels(${Array(61).fill('id')})`,
  'lists_valeurs?select=lists_referentiels(id),lists_referentiels(code)',
  `companies?order=${Array(2000).fill('id')}`,
  'companies?name=eq.%00',
  'companies?name=is.true',
  // The embedded database's log quotes it
  'companies?id=eq.a%20FATAL:%20%20boom',
  'lists_valeurs?created_at=eq.0000-01-01',
  'lists_valeurs?metadata=in.(a)',
  'company_settings?langues_travail=in.(a)',
  'constructor',
])('no request makes a REST read fail with 500 (case %#)', async (query) => {
  const response = await fetch(`${backend.origin}/rest/v1/${query}`, { headers: { ...headers, range: '9-1' } });
  expect(response.status, faults.at(-1)).toBeLessThan(500);
});
