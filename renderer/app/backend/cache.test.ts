/*
 * Runs the persisted query cache through whole save and restore cycles, in plain and in encrypted
 * mode, and through changes of user. Each call of `page` stands for a freshly loaded page with its
 * own query client, while the storage is shared, so what one page saves the next can restore. The
 * mode, the identity and the block on writes live in the imported modules and outlast a test. The
 * identity and the mode are therefore set again before each one.
 */
import { QueryClient } from '@tanstack/react-query';
import { persistQueryClientRestore, persistQueryClientSave } from '@tanstack/react-query-persist-client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cache_buster, read_cache_identity, write_cache_identity } from './cache-identity.ts';
import {
  block_cache_writes,
  CACHE_DEHYDRATE_OPTIONS,
  type CacheStorage,
  detect_persist_mode,
  make_query_cache_persister,
  memory_cache_storage,
  purge_persisted_cache,
  QUERY_CACHE_KEY,
} from './cache-persister.ts';
import { make_query_keys } from './query-keys.ts';

const KEYS = make_query_keys('firm');
const ANNE = { user_id: 'anne', company_id: 'firm' };
const BRUNO = { user_id: 'bruno', company_id: 'firm' };

/** Secure storage as the desktop gives it, with an encryption that a test can read. */
function make_vault() {
  const vault = {
    is_open: true,
    // Read at each call, so a test can close the vault after the mode was detected as encrypted.
    isAvailable: async () => vault.is_open,
    async encrypt(text: string) {
      if (!vault.is_open) throw new Error('secure-cache: chiffrement indisponible');
      // `btoa` throws on characters beyond Latin-1; percent-encoding first leaves only ASCII.
      return btoa(encodeURIComponent(text));
    },
    decrypt: async (text: string) => decodeURIComponent(atob(text)),
  };
  return vault;
}

let storage: CacheStorage;
const stored = () => storage.getItem(QUERY_CACHE_KEY);

function page(vault?: ReturnType<typeof make_vault>) {
  const queryClient = new QueryClient();
  const persister = make_query_cache_persister({ storage, secureCache: vault, throttleTime: 0 });
  const options = { queryClient, persister, dehydrateOptions: CACHE_DEHYDRATE_OPTIONS };
  return {
    queryClient,
    persister,
    // No buster is passed here: the persister stamps the current identity's own at each write.
    save: () => persistQueryClientSave(options),
    restore: (identity = ANNE) => persistQueryClientRestore({ ...options, buster: cache_buster(identity) }),
  };
}

function fill({ queryClient }: ReturnType<typeof page>) {
  queryClient.setQueryData(KEYS.role, 'admin');
  queryClient.setQueryData(KEYS.documents.home('active'), ['Bail Durand']);
  queryClient.setQueryData(KEYS.team, ['anne']);
  // The family is an array here, not the text "role", so `may_persist` refuses it in both modes.
  queryClient.setQueryData(['firm', ['role']], 'nested');
}

beforeEach(async () => {
  storage = memory_cache_storage();
  write_cache_identity(ANNE);
  // An explicit undefined still triggers the default, `get_secure_cache()`; with no secure cache
  // on the page, the mode is "web".
  await detect_persist_mode(undefined);
});
afterEach(() => vi.restoreAllMocks());

test('in plain text only what is not confidential is kept', async () => {
  const first = page();
  fill(first);
  await first.save();
  const next = page();
  await next.restore();
  expect(next.queryClient.getQueriesData({}).map(([key]) => key)).toEqual([KEYS.role]);
  // It is shown at once, and read again.
  expect(next.queryClient.getQueryState(KEYS.role)).toMatchObject({ data: 'admin', isInvalidated: true });
});

test('encrypted, the rest comes back too, and each mode refuses the copy of the other', async () => {
  const vault = make_vault();
  await detect_persist_mode(vault);
  const first = page(vault);
  fill(first);
  await first.save();
  expect(await stored()).toMatch(/^enc:v1:[A-Za-z0-9+/=]+$/);
  const next = page(vault);
  await next.restore();
  // `team` stays out even when encrypted: it is on the denylist and on no allowlist.
  expect(next.queryClient.getQueriesData({}).map(([key]) => key)).toEqual([KEYS.role, KEYS.documents.home('active')]);
  // A long list that was read a moment ago isn't read again.
  expect(next.queryClient.getQueryState(KEYS.documents.home('active'))?.isInvalidated).toBe(false);

  // The library logs a failed restore before it removes the copy and rejects.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  await detect_persist_mode(undefined);
  await expect(page().restore()).rejects.toThrow('secure-cache: blob chiffré illisible en mode web');
  expect(await stored()).toBeUndefined();
  // An empty cache is enough: its JSON lacks the `enc:v1:` prefix, which is what the deserializer
  // checks first.
  await page().save();
  await detect_persist_mode(vault);
  await expect(page(vault).restore()).rejects.toThrow('secure-cache: blob non chiffré rejeté');
});

test('when the encryption is lost, nothing confidential is written in clear, not even what was gathered before', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const vault = make_vault();
  await detect_persist_mode(vault);
  const open = page(vault);
  fill(open);
  vault.is_open = false;
  // The second state is gathered before the first one fails to be encrypted, and written after it.
  await Promise.all([open.save(), open.save()]);
  // One warning only: the first save drops to web mode, so the second never tries to encrypt and
  // is filtered down to the role.
  expect(warn).toHaveBeenCalledOnce();
  expect(await stored()).toContain('"admin"');
  expect(await stored()).not.toContain('Durand');
});

test('a copy belongs to the user signed in when it was written', async () => {
  const opened_by_anne = page();
  // The persister was made under Anne, but the buster is computed at each write, so this copy is
  // marked as Bruno's.
  write_cache_identity(BRUNO);
  fill(opened_by_anne);
  await opened_by_anne.save();

  write_cache_identity(ANNE);
  const next = page();
  await next.restore(ANNE);
  expect([next.queryClient.getQueryData(KEYS.role), await stored()]).toEqual([undefined, undefined]);
});

test('after a change of user the copy is gone, and writes that were waiting are dropped', async () => {
  vi.useFakeTimers();
  const open = page();
  fill(open);
  await open.save();
  block_cache_writes();
  await purge_persisted_cache(open.persister, 50);
  await open.save();
  vi.advanceTimersByTime(40);
  // The first purge would unblock at 50 ms, but this one, at 40 ms, raises the purge count, so
  // that timer does nothing. Writes resume at 90 ms: the save at 80 ms is dropped and the one at
  // 90 ms is stored.
  await purge_persisted_cache(open.persister, 50);
  vi.advanceTimersByTime(40);
  await open.save();
  expect(await stored()).toBeUndefined();
  vi.advanceTimersByTime(10);
  await open.save();
  expect(await stored()).toContain('admin');
  vi.useRealTimers();
});

test('the identity of the stored cache changes with the user and the firm', () => {
  expect(cache_buster(null)).toMatch(/^[0-9a-f]{8}$/);
  expect(new Set([null, ANNE, BRUNO, { ...ANNE, company_id: 'other' }].map(cache_buster)).size).toBe(4);
  // The hash depends on the contents, not on the object, so an identity read back from storage
  // still matches.
  expect(cache_buster({ ...ANNE })).toBe(cache_buster(ANNE));
});

test('the stored identity is validated, and a storage that refuses it causes no error', () => {
  const texts = new Map<string, string>();
  const page_storage = {
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, value: string) => void texts.set(key, value),
    removeItem: (key: string) => void texts.delete(key),
  };
  write_cache_identity(ANNE, page_storage);
  expect(read_cache_identity(page_storage)).toEqual(ANNE);
  const read = (text: string) => read_cache_identity({ ...page_storage, getItem: () => text });
  // In turn: an array, no identity, broken JSON that is caught, and a number where text is
  // expected, which voids that member only.
  expect(['[]', 'null', '{', '{"user_id":4,"company_id":"firm"}'].map(read)).toEqual([
    null,
    null,
    null,
    { user_id: null, company_id: 'firm' },
  ]);

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const full = {
    ...page_storage,
    setItem() {
      throw new DOMException('full', 'QuotaExceededError');
    },
  };
  write_cache_identity(BRUNO, full);
  // Null rather than Anne: the failed write removes her identity, which would otherwise still
  // match her stored cache at the next start.
  expect([read_cache_identity(full), warn.mock.calls.length]).toEqual([null, 1]);
});
