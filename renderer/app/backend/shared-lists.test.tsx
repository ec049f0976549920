/*
 * Checks which lists a click reads again, using a real query client, a mocked read and queries
 * that differ in age, family and whether an observer shows them. The listener starts once the
 * queries are set up, and a response with the revisions header then has to end it.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { REVISIONS_HEADER, revisions_text } from '#contract/kit/list-revisions.ts';
import { exchange_revisions } from './colleagues-changes.ts';
import { QUERY_FRESHNESS } from './freshness.ts';
import { make_query_keys } from './query-keys.ts';
import { keep_lists_fresh } from './shared-lists.ts';

test('a click reads again the outdated lists on screen, until the back end tells which ones have changed', async () => {
  const client = new QueryClient();
  const keys = make_query_keys('firm');
  const read = vi.fn(({ queryKey }) => Promise.resolve(queryKey));
  const show = (queryKey: readonly unknown[], age: number) => {
    // Backdates the copy by `age`. With `refetchOnMount` off, subscribing to an outdated list
    // reads nothing, so the reads counted below come from clicks.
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
  // Outdated and of a followed family, but without an observer: not on screen, so not read.
  client.setQueryData(keys.annuaireCabinet, [], { updatedAt: 1 });

  const stop = keep_lists_fresh(client);
  document.body.click();
  document.body.click();
  await expect.poll(() => client.getQueryData(keys.dossiers)).toEqual(keys.dossiers);
  expect(read.mock.calls.map(([{ queryKey }]) => queryKey)).toEqual([keys.dossiers]);

  const headers = { [REVISIONS_HEADER]: revisions_text({ now: 1, changed: {} }) };
  await exchange_revisions(async () => new Response('[]', { headers }))('http://localhost/functions/v1/x');
  // Outdated once more, so that only the stopped listener can explain why the next click reads
  // nothing.
  client.setQueryData(keys.dossiers, [], { updatedAt: 1 });
  document.body.click();
  expect(read).toHaveBeenCalledOnce();
  stop();
  client.clear();
});
