/*
 * Checks in a rendered browser page that query keys are stable and belong to one firm, and that
 * the persisted copy of the query cache can be stored and purged. Key shapes are tested on plain
 * calls to the factory, the hooks through a small component under the provider, and the storage
 * through its own get and set calls.
 */
import { expect, test, vi } from 'vitest';
import { render, renderHook } from 'vitest-browser-react';
import { indexeddb_cache_storage, make_query_cache_persister, purge_persisted_cache } from './cache-persister.ts';
import { CompanyIdProvider, useCompanyId, useOptionalCompanyId } from './company-id.tsx';
import { make_query_keys, type QueryKeys, useQueryKeys } from './query-keys.ts';

test('the same set gives the same key, and every key begins with the firm', () => {
  const keys = make_query_keys('firm');
  // Duplicates and order drop out, so `b, a, b` equals `a, b`, and an omitted table list equals an
  // empty one.
  expect(keys.relations.lignes('documents', ['b', 'a', 'b'], [], 'sortant')).toEqual(
    keys.relations.lignes('documents', ['a', 'b'], undefined, 'sortant'),
  );
  // The key with a run has four elements; its first three must be the key without a run, so
  // invalidating the document also reaches its runs.
  expect(keys.documentStatus('d')).toEqual(keys.documentStatus('d', 'run').slice(0, 3));
  expect(keys.classementEnExces('documents', 'categories')).toEqual(keys.categoriesEnExces('documents'));
  expect(keys.classementEnExces('documents', 'etiquettes')).toEqual([
    ...keys.categoriesEnExces('documents'),
    'etiquettes',
  ]);
  expect(keys.searchRag(['bail', 2])).toEqual(['firm', 'search-rag', 'bail', 2]);
});

function Reader({ report }: { report: (keys: QueryKeys) => void }) {
  report(useQueryKeys());
  return <p>{useCompanyId()}</p>;
}

test('the firm comes from the nearest provider, and its keys stay the same object', async () => {
  const seen: QueryKeys[] = [];
  const in_firm = (company_id: string | null) => (
    <CompanyIdProvider company_id={company_id}>
      <Reader report={(keys) => seen.push(keys)} />
    </CompanyIdProvider>
  );
  // The second render repeats firm `a` and must hand out the identical object; the third must
  // switch to firm `b`.
  const screen = await render(in_firm('a'));
  await screen.rerender(in_firm('a'));
  await screen.rerender(in_firm('b'));
  await expect.element(screen.getByText('b')).toBeVisible();
  expect([seen[1] === seen[0], seen.at(-1)?.role]).toEqual([true, ['b', 'role']]);

  expect((await renderHook(() => useOptionalCompanyId())).result.current).toBeNull();
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  await expect(renderHook(() => useCompanyId())).rejects.toThrow(
    'useCompanyId doit être utilisé sous <CompanyIdProvider>',
  );
  // A provider that holds null is refused just like a missing provider.
  await expect(render(in_firm(null))).rejects.toThrow('useCompanyId doit être utilisé sous <CompanyIdProvider>');
});

test('the stored copy lives in the browser database until it is purged', async () => {
  const storage = indexeddb_cache_storage();
  expect(await storage.getItem('zelu-rq-cache')).toBeUndefined();
  await storage.setItem('zelu-rq-cache', 'copy');
  await storage.setItem('other', 'left over');
  // A second storage object reads the value, so it can't live only in the first one.
  expect(await indexeddb_cache_storage().getItem('zelu-rq-cache')).toBe('copy');
  await purge_persisted_cache(make_query_cache_persister(), 0);
  expect([await storage.getItem('zelu-rq-cache'), await storage.getItem('other')]).toEqual([undefined, undefined]);
});
