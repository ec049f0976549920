/*
 * Checks, through calls to the backend's functions, that the size limit on the views of one kind
 * holds when a view is added and when one is saved again.
 */
import { expect, test } from 'vitest';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';

test('the views of a table, which are read together, stay small together', async () => {
  const client = await open_firm(await open_test_backend(), 'Cabinet', 'anne@cabinet.fr');
  const act = async (body: object) => {
    const { error } = await client.functions.invoke('object-menu/view-menu-action', {
      body: { kind: 'view', ...body },
    });
    return error?.context.status ?? 200;
  };
  // Two such views make about 3.8 million characters, under the limit of 5 million; a third would
  // make 5.7.
  const large = { action_id: 'view-save', config: { note: 'a'.repeat(1_900_000) } };
  const view = { object_id: 'system:view:create', scope: 'perso', resource_kind: 'documents' };
  const added = [];
  for (const name of ['Une', 'Deux', 'Trois']) added.push(await act({ ...view, ...large, name }));
  expect(added).toEqual([200, 200, 422]);

  // The same view passes with an empty config, so its size was the reason, not its name.
  expect(await act({ ...view, ...large, name: 'Trois', config: {} })).toBe(200);
  const read = { projection: 'list', resource_kind: 'documents' };
  const { data } = await client.functions.invoke('settings-read/saved-views', { body: read });
  const third = data.find(({ name }: { name: string }) => name === 'Trois');
  expect(await act({ object_id: third.id, ...large })).toBe(422);
});
