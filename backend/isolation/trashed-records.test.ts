import { isDeepStrictEqual } from 'node:util';
import { expect, test, vi } from 'vitest';
import { library_caller } from '#e2e/library-caller.ts';
import { identity_of } from '#e2e/sample-library.ts';
import { served_requests } from '#e2e/served-requests.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';
import { find_operation } from '../http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';
import { sample_requests } from './sample-request.ts';
import { SERVED_OPERATIONS } from './served-operations.ts';

// Whatever address an operation is given, nothing leaves this machine.
vi.mock('node:dns/promises', () => ({ lookup: async () => [] }));

/** What can be done to a record in the trash. */
const SERVED_IN_THE_TRASH = [
  'document-lifecycle restore',
  'document-lifecycle purge',
  'entites/restaurer',
  'entites/purger',
];

test('a document or a record of the directory that a colleague has trashed is left as it is', async () => {
  const backend = await open_test_backend();
  backend.worker.pause();
  const client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  const { call } = await library_caller(backend, client);
  const headers = { authorization: `Bearer ${(await client.auth.getSession()).data.session?.access_token}` };
  const post = (address: string, body: object) =>
    fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body: JSON.stringify(body) });
  for (const label of ['Bail', 'Vente']) await call('classement/create-category', { label, description: label });
  const { table } = await call('notebook/create-table', { table_kind: 'simple', label: 'Baux', description: 'Baux' });
  await call('notebook/add-column', { table_id: table.id, label: 'Nom', field_type: 'text' });
  const served = await served_requests(backend, await identity_of(client), async (address, body) => {
    const response = await post(address, body);
    if (!response.ok) throw new Error(`${address}: ${await response.text()}`);
    return response.json();
  });

  const trashed = await backend.database.as_owner(async (tx) => [
    ...(await tx.rows<{ id: string }>('update documents set deleted_at = now() returning id')),
    ...(await tx.rows<{ id: string }>(
      `update noeuds set deleted_at = now() from types_entites as type
       where type.id = type_id and code = 'personne_physique' returning noeuds.id`,
    )),
  ]);
  const ids = trashed.map(({ id }) => id);
  /** The records, what they are filed under, and their relations. */
  const read_trashed = () =>
    backend.database.as_owner((tx) =>
      tx.rows(
        `select to_jsonb(documents) - 'updated_at' as row from documents where id = any ($1)
         union all select to_jsonb(noeuds) - 'updated_at' from noeuds where id = any ($1)
         union all select to_jsonb(relations) from relations where source_id = any ($1) or target_id = any ($1)
         union all select to_jsonb(filed) from classement_categories as filed where noeud_id = any ($1)
         union all select to_jsonb(filed) from classement_etiquettes as filed where noeud_id = any ($1)
         order by 1`,
        [ids],
      ),
    );
  const trash_again = () =>
    backend.database.as_owner(async (tx) => {
      for (const table of ['documents', 'noeuds']) {
        await tx.run(`update ${table} set deleted_at = now() where id = any ($1) and deleted_at is null`, [ids]);
      }
    });
  const [tried, done] = [new Set<string>(), new Set<string>()];
  for (const { name, address, operation } of SERVED_OPERATIONS) {
    if (backend.database.declarations.reads.has(operation.action ?? '')) continue;
    const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
    // Those made from the contract name a record of another firm.
    const made = sample_requests(operation).flatMap((request) =>
      ids.map((id) => JSON.parse(JSON.stringify(request).replaceAll(FOREIGN_ID, id))),
    );
    for (const request of [...(served[operation.path] ?? []), ...made]) {
      const names_one = ids.some((id) => JSON.stringify(request).includes(id));
      if (!names_one || find_operation(on_path, request).operation !== operation) continue;
      tried.add(name);
      const before = await read_trashed();
      if (!(await post(address, request)).ok) continue;
      if (isDeepStrictEqual(await read_trashed(), before)) continue;
      done.add(name);
      await trash_again();
    }
  }
  expect([...done]).toEqual(SERVED_IN_THE_TRASH);
  expect([...tried]).toEqual(expect.arrayContaining(['set_document_dossiers', 'classement/assigner']));
});

test('a trashed row of an own table is read only as such', async () => {
  const backend = await open_test_backend();
  const { call } = await library_caller(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'));
  const { table } = await call('notebook/create-table', { table_kind: 'simple', label: 'Baux', description: 'Baux' });
  await call('notebook/add-column', { table_id: table.id, label: 'Nom', field_type: 'text' });
  const add_row = async () =>
    (await call('notebook/create-row', { table_id: table.id, payload: { nom: 'Lot' } })).row.id;
  const [kept, trashed] = [await add_row(), await add_row()];
  await call('notebook/trash-row', { row_id: trashed });

  const listed = new Set<string>();
  for (const { name, operation } of SERVED_OPERATIONS) {
    if (!backend.database.declarations.reads.has(operation.action ?? '')) continue;
    for (const request of sample_requests(operation)) {
      const own = JSON.parse(JSON.stringify(request).replaceAll(FOREIGN_ID, table.id));
      const answer = JSON.stringify(await call(operation.path, own).catch(() => null));
      if (answer.includes(kept)) listed.add(name);
      expect(answer.includes(trashed) && !answer.includes('"deleted_at":"'), name).toBe(false);
    }
  }
  expect([...listed]).toEqual(['notebook/firm-table-rows', 'notebook/list-rows']);
});
