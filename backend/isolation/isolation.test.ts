/*
 * Two firms are opened on one test back end, the second is filled with marked records, and a
 * member of the first then tries to read or change them. The tries go through SQL, functions that
 * run with the owner's rights, REST reads and the served operations. Two kinds of proof are used:
 * the marks must not turn up in an answer, and a text dump of the other firm's rows must be the
 * same before and after. The setup's variables are shared by the tests, and nothing is restored
 * between them.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import type { Member } from '#backend/database/transaction.ts';
import { FUNCTIONS } from '#backend/functions/all-operations.ts';
import { PROCEDURES } from '#backend/functions/procedures/operations.ts';
import { read_readable_tables } from '#backend/rest/readable-tables.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { FOREIGN_ID, fill_firm, SECRET } from './fill-firm.ts';
import { sample_requests } from './sample-request.ts';

let backend: TestBackend;
let headers: Record<string, string>;
let member: Member;
let foreign_company: string;
let tables: string[];

beforeAll(async () => {
  // Without a client, the Search Console operations are unavailable.
  vi.stubEnv('ZELU_GSC_CLIENT_ID', 'client');
  vi.stubEnv('ZELU_GSC_CLIENT_SECRET', 'secret');
  backend = await open_test_backend();
  const own = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
  const foreign = await open_firm(backend, SECRET, 'zoe@voisins.fr');
  const { data } = await own.auth.getSession();
  const token = data.session?.access_token ?? '';
  headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  // The session's id is read from the payload, the middle one of the token's three parts.
  const session_id = JSON.parse(atob(token.split('.')[1] ?? '')).session_id;
  // The same person and session as in `headers`, so that SQL and HTTP are tried with the same
  // rights.
  member = { user_id: data.session?.user.id ?? '', session_id, channel: 'app', credential: null };
  foreign_company = (await foreign.auth.getUser()).data.user?.app_metadata['company_id'];
  // Tests leave the public registers alone.
  await backend.database.as_owner((tx) => tx.run('update company_settings set opendata_enrichissement_actif = false'));
  tables = await backend.database.as_owner((tx) => fill_firm(tx, foreign_company));
});

/** All of the other firm's data, as one string. */
const foreign_state = () =>
  backend.database.as_owner(async (tx) => {
    // Casting whole rows to text makes a change in any column show. The sorting matters because
    // SQL promises no order, and two dumps of equal data could differ without it.
    const parts = tables.map((table) => `select '${table}', t::text from ${table} t where company_id = $1`);
    return JSON.stringify(await tx.rows(`${parts.join(' union all ')} order by 1, 2`, [foreign_company]));
  });

test('no statement of a member reaches rows of another firm, in any table', async () => {
  // With an empty list the loop below would pass without having tried anything.
  expect(tables.length).toBeGreaterThan(60);
  const before = await foreign_state();
  for (const table of tables) {
    // Row-level security hides rows silently, so reading and deleting must come to 0 instead of
    // failing. The select needs no columns, as only its rows are counted.
    const seen = await backend.database.as_member(member, async (tx) => {
      const rows = await tx.rows(`select from ${table} where company_id = $1`, [foreign_company]);
      const deleted = await tx.run(`delete from ${table} where company_id = $1`, [foreign_company]);
      return rows.length + deleted;
    });
    expect([table, seen]).toEqual([table, 0]);
    // This has its own transaction because the expected error aborts it.
    const smuggle = backend.database.as_member(member, (tx) =>
      tx.run(`insert into ${table} (company_id) values ($1)`, [foreign_company]),
    );
    // The message is checked because a row with nothing but a firm could also be refused for a
    // missing column, which would prove nothing here.
    await expect(smuggle, table).rejects.toThrow('row-level security');
  }
  expect(await foreign_state()).toBe(before);
});

test.each([
  ['passages_par_mots', `'secret'`],
  ['documents_par_bandes', `'{1}'`],
  ['entites_par_nom', `'${SECRET}'`],
  ['membres', ''],
])('%s, which runs with the owner’s rights, keeps to the member’s firm', async (name, parameters) => {
  const find = `select count(*) as found from ${name}(${parameters}) as t where t::text like $1`;
  // The member's own firm has a member too, so `%` would count 1 there. `%voisins%` counts just
  // the other firm's.
  const count = (company: string) =>
    backend.database.as_system({ company_id: company }, (tx) => tx.row(find, [name === 'membres' ? '%voisins%' : '%']));
  // The same call must first find the one row in the other firm. Otherwise the 0 below could
  // merely mean that the parameters match nothing.
  expect(await count(foreign_company)).toEqual({ found: 1 });
  const own_company = await backend.database.as_member(member, async (tx) => tx.identity.company_id);
  expect(await count(own_company)).toEqual({ found: 0 });
});

test('reading over REST shows nothing of another firm', async () => {
  const readable = [...(await read_readable_tables(backend.database)).keys()];
  // The exact number makes this test fail when a table becomes readable or stops being so.
  expect(readable).toHaveLength(14);
  for (const table of readable) {
    const answer = await fetch(`${backend.origin}/rest/v1/${table}?select=*`, { headers });
    // An error page would show nothing of the other firm either, so the status has to be 200.
    expect([table, answer.status]).toEqual([table, 200]);
    expect(await answer.text()).not.toMatch(new RegExp(`${SECRET}|${FOREIGN_ID}|${foreign_company}`));
  }
});

describe('an operation asked about another firm’s records shows and changes nothing', () => {
  // Vitest collects the cases before `beforeAll` runs, so this list may use imports but not
  // `backend`.
  const served = [
    ...FUNCTIONS.map((operation) => ({ address: `functions/v1/${operation.path}`, operation })),
    ...PROCEDURES.map((operation) => ({ address: `rest/v1/rpc/${operation.path}`, operation })),
  ];
  test.each(served.map((item) => [`${item.address} ${item.operation.action ?? ''}`, item] as const))(
    '%s',
    async (_name, { address, operation }) => {
      const before = await foreign_state();
      for (const request of sample_requests(operation)) {
        const body = JSON.stringify(request);
        const answer = await fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body });
        const text = await answer.text();
        // A refusal will do. A 500 won't, as it may have cut the operation short before it touched
        // any record.
        expect(answer.status, text).toBeLessThan(500);
        expect(text).not.toContain(SECRET);
      }
      expect(await foreign_state()).toBe(before);
    },
  );
});
