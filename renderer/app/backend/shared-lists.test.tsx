import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { QUERY_FRESHNESS } from './freshness.ts';
import { make_query_keys } from './query-keys.ts';
import { keep_lists_fresh } from './shared-lists.ts';

test('a click reads again the outdated lists that are on screen, and nothing else', async () => {
  const client = new QueryClient();
  const keys = make_query_keys('firm');
  const read = vi.fn(({ queryKey }) => Promise.resolve(queryKey));
  const show = (queryKey: readonly unknown[], age: number) => {
    client.setQueryData(queryKey, [], { updatedAt: Date.now() - age });
    return new QueryObserver(client, {
      queryKey,
      queryFn: read,
      staleTime: QUERY_FRESHNESS.liste,
      refetchOnMount: false,
    }).subscribe(() => {});
  };
  show(keys.dossiers, QUERY_FRESHNESS.liste + 1);
  show(keys.taxonomie, 0);
  show(keys.role, QUERY_FRESHNESS.liste + 1);
  client.setQueryData(keys.annuaireCabinet, [], { updatedAt: 1 });

  const stop = keep_lists_fresh(client);
  document.body.click();
  document.body.click();
  await vi.waitFor(() => expect(client.getQueryData(keys.dossiers)).toEqual(keys.dossiers));
  stop();
  expect(read.mock.calls.map(([{ queryKey }]) => queryKey)).toEqual([keys.dossiers]);
  client.clear();
});
