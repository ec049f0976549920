import { QueryClient } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { documents_list_query } from './documents-list.ts';

set_up_page_firm();

test('a list is read whole again only after a change, and after an edit of the copy in the cache', async () => {
  const client = new QueryClient();
  const query = documents_list_query(make_query_keys(firm.company_id));
  const id = await in_firm((tx) => add_document(tx, { title: 'Bail' }));
  const sent = vi.spyOn(globalThis, 'fetch');
  const read_again = async () => {
    sent.mockClear();
    const rows = await client.fetchQuery({ ...query, staleTime: 0 });
    return {
      rows,
      calls: sent.mock.calls.filter(([url]) => /documents-page|classification-data/.test(String(url))).length,
    };
  };

  await read_again(); // The first rows of a short list are all of it, and name no revision.
  const { rows, calls } = await read_again();
  expect(calls).toBeGreaterThan(1);
  expect(await read_again()).toEqual({ rows, calls: 1 });

  await in_firm((tx) => tx.run(`update documents set title = 'Bail signé' where id = $1`, [id]));
  expect((await read_again()).rows).toMatchObject([{ title: 'Bail signé' }]);
  expect((await read_again()).calls).toBe(1);

  client.setQueryData(query.queryKey, (held) => held?.map((row) => ({ ...row, title: 'Refusé' })));
  expect((await read_again()).rows).toMatchObject([{ title: 'Bail signé' }]);
});
