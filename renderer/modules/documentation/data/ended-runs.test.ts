/*
 * Runs `follow_ended_runs` against a test back end and polls the status that the cached list
 * shows. It covers both orders: the run's end is read after the list, and a stale list arrives
 * after the run's end.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { expect, onTestFinished, test } from 'vitest';
import { firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document, add_run } from '#e2e/sample-library.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { recent_operations_query } from '#renderer/shell/workspace/operations.ts';
import { documents_list_query } from './documents-list.ts';
import { follow_ended_runs } from './ended-runs.ts';

set_up_page_firm();

test('a document leaves "pending" in the list when its run ends, whichever read comes first', async () => {
  const [client, keys] = [new QueryClient(), make_query_keys(firm.company_id)];
  onTestFinished(follow_ended_runs(client, keys, () => false));
  const [list, runs] = [documents_list_query(keys), recent_operations_query(keys)];
  const status = () => client.getQueryData(list.queryKey)?.[0]?.status;
  const settle = (id: string, value: string) =>
    in_firm((tx) => tx.rows('update documents set status = $2 where id = $1', [id, value]));

  const id = await in_firm((tx) => add_document(tx, { status: 'processing' }));
  // The list needs an observer. It is too short for single rows to be refreshed, so it is
  // invalidated instead, and only an observed query is then fetched again.
  onTestFinished(new QueryObserver(client, list).subscribe(() => {}));
  await expect.poll(status).toBe('processing');
  await settle(id, 'processed');
  await in_firm((tx) => add_run(tx, id));
  await client.prefetchQuery(runs);
  await expect.poll(status).toBe('processed');

  // A read of the list that began before the end, and arrives after it.
  await in_firm((tx) => add_run(tx, id));
  await client.prefetchQuery(runs);
  // Writing to the cache counts as a successful update, so it wakes the follower as a late answer
  // would. The first run is already answered, so only the second can trigger this read.
  client.setQueryData(list.queryKey, (rows) => rows?.map((row) => ({ ...row, status: 'processing' })));
  await expect.poll(status).toBe('processed');
});
