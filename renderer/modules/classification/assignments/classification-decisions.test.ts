import { QueryClient } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { keep_persisted_families, may_persist } from '#renderer/app/backend/cache-families.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { classification_provenance_query } from './classification-decisions.ts';

test('on the desktop, the provenance of rows that have left the screen is neither stored nor kept', ({
  onTestFinished,
}) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const keys = make_query_keys('firm');
  const client = new QueryClient();
  keep_persisted_families(client, 'firm', 'encrypted');
  const library = keys.documents.home('active');
  client.setQueryData(library, []);
  client.setQueryData(classification_provenance_query(keys, ['bail', 'statuts']).queryKey, []);
  const queries = () => client.getQueryCache().getAll();

  expect(queries().map((query) => may_persist(query, 'encrypted'))).toEqual([true, false]);
  vi.advanceTimersByTime(10 * 60_000);
  expect(queries().map(({ queryKey }) => queryKey)).toEqual([library]);
});
