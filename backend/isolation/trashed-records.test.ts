import { expect, test, vi } from 'vitest';
import { library_caller } from '#e2e/library-caller.ts';
import { identity_of } from '#e2e/sample-library.ts';
import { served_requests } from '#e2e/served-requests.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';
import { find_operation } from '../http/operation.ts';
import { SERVED_OPERATIONS } from './served-operations.ts';

// Whatever address an operation is given, nothing leaves this machine.
vi.mock('node:dns/promises', () => ({ lookup: async () => [] }));

/** What can be done to a record in the trash. */
const SERVED_IN_THE_TRASH = ['document-lifecycle restore', 'entites/purger'];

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
  const [tried, done] = [new Set<string>(), new Set<string>()];
  for (const { name, address, operation } of SERVED_OPERATIONS) {
    if (backend.database.declarations.reads.has(operation.action ?? '')) continue;
    const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
    for (const request of served[operation.path] ?? []) {
      const names_one = trashed.some(({ id }) => JSON.stringify(request).includes(id));
      if (!names_one || find_operation(on_path, request).operation !== operation) continue;
      tried.add(name);
      if ((await post(address, request)).ok) done.add(name);
    }
  }
  expect([...done]).toEqual(SERVED_IN_THE_TRASH);
  expect([...tried]).toEqual(expect.arrayContaining(['set_document_dossiers', 'classement/assigner']));
});
