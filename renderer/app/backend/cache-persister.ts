import { createAsyncStoragePersister } from '@tanstack/query-async-storage-persister';
import type { Query, QueryClient } from '@tanstack/react-query';
import type { PersistedClient, Persister } from '@tanstack/react-query-persist-client';
import { clear, createStore, del, get, set, type UseStore } from 'idb-keyval';
import type { SecureCache } from '#bridge/protocol/objects.ts';
import {
  as_restored,
  keep_persisted_families,
  may_persist,
  type PersistMode,
  persisted_part,
} from './cache-families.ts';
import { cache_buster, current_cache_identity } from './cache-identity.ts';
import { QUERY_CACHE_MAX_AGE } from './freshness.ts';

export const QUERY_CACHE_DB = 'zelu-rq-cache-db';
export const QUERY_CACHE_KEY = 'zelu-rq-cache';
export const ENCRYPTED_CACHE_PREFIX = 'enc:v1:';
/** The cache is persisted at most once per interval. */
export const CACHE_WRITE_THROTTLE_MS = 1000;

/** A key-value store of strings. */
export type CacheStorage = {
  getItem(key: string): Promise<string | undefined>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
};

let persist_mode: PersistMode = 'web';
let persist_mode_ready: Promise<PersistMode> = Promise.resolve('web');
let writes_blocked = false;
let purges = 0;
let database: UseStore | undefined;

export function get_secure_cache(): SecureCache | undefined {
  return typeof window === 'undefined' ? undefined : window.secureCache;
}

/** Reads and writes of the persisted cache wait for this result. */
export function detect_persist_mode(secure_cache = get_secure_cache()): Promise<PersistMode> {
  persist_mode_ready = is_available(secure_cache).then((available) => {
    persist_mode = available ? 'encrypted' : 'web';
    return persist_mode;
  });
  return persist_mode_ready;
}

export function should_dehydrate_query(query: Query): boolean {
  return may_persist(query, persist_mode);
}

export const CACHE_DEHYDRATE_OPTIONS = {
  shouldDehydrateQuery: should_dehydrate_query,
  shouldDehydrateMutation: () => false,
};

export const CACHE_HYDRATE_OPTIONS = { defaultOptions: { queries: { gcTime: QUERY_CACHE_MAX_AGE } } };

/**
 * Serialises the cache. It filters the queries again for the current mode, because encryption may have failed since
 * they were collected.
 */
export function make_cache_serializer(secure_cache = get_secure_cache()) {
  return async (client: PersistedClient): Promise<string> => {
    const vault = (await persist_mode_ready) === 'encrypted' ? secure_cache : undefined;
    const clientState = persisted_part(client.clientState, vault ? 'encrypted' : 'web');
    const text = JSON.stringify({ ...client, clientState });
    if (!vault) return text;
    try {
      return ENCRYPTED_CACHE_PREFIX + (await vault.encrypt(text));
    } catch (error) {
      if (!(await is_available(vault))) drop_to_web_mode();
      throw error;
    }
  };
}

/** Refuses data stored in the other mode; the persistence layer then removes it. */
export function make_cache_deserializer(secure_cache = get_secure_cache()) {
  return async (text: string): Promise<PersistedClient> => {
    const vault = (await persist_mode_ready) === 'encrypted' ? secure_cache : undefined;
    const is_encrypted = text.startsWith(ENCRYPTED_CACHE_PREFIX);
    if (vault && !is_encrypted) throw new Error('secure-cache: blob non chiffré rejeté');
    if (!vault && is_encrypted) throw new Error('secure-cache: blob chiffré illisible en mode web');
    return JSON.parse(vault ? await vault.decrypt(text.slice(ENCRYPTED_CACHE_PREFIX.length)) : text);
  };
}

/** IndexedDB, or memory where it is unavailable. */
export function indexeddb_cache_storage(): CacheStorage {
  const store = cache_database();
  if (!store) return memory_cache_storage();
  return {
    getItem: (key) => get<string>(key, store),
    setItem: (key, value) => set(key, value, store),
    removeItem: (key) => del(key, store),
  };
}

export function memory_cache_storage(): CacheStorage {
  const texts = new Map<string, string>();
  return {
    getItem: async (key) => texts.get(key),
    async setItem(key, value) {
      texts.set(key, value);
    },
    async removeItem(key) {
      texts.delete(key);
    },
  };
}

/** Drops what is written while writes are blocked. */
export function blocking_cache_storage(storage: CacheStorage): CacheStorage {
  return {
    ...storage,
    async setItem(key, value) {
      if (!writes_blocked) await storage.setItem(key, value);
    },
  };
}

export type PersisterOptions = { storage?: CacheStorage; secureCache?: SecureCache; throttleTime?: number };

/** The persisted cache is marked with its user, and is restored for nobody else. */
export function make_query_cache_persister({
  storage = indexeddb_cache_storage(),
  secureCache = get_secure_cache(),
  throttleTime = CACHE_WRITE_THROTTLE_MS,
}: PersisterOptions = {}): Persister {
  const persister = createAsyncStoragePersister({
    storage: blocking_cache_storage(storage),
    key: QUERY_CACHE_KEY,
    throttleTime,
    serialize: make_cache_serializer(secureCache),
    deserialize: make_cache_deserializer(secureCache),
  });
  const current_buster = () => cache_buster(current_cache_identity());
  return {
    ...persister,
    persistClient: (client) => persister.persistClient({ ...client, buster: current_buster() }),
    async restoreClient() {
      const client = await persister.restoreClient();
      // Checked after the read: another user may have signed in meanwhile.
      if (client?.buster === current_buster()) return { ...client, clientState: as_restored(client.clientState) };
      await persister.removeClient();
      return undefined;
    },
  };
}

/** Blocks writes while the user changes; `purge_persisted_cache` lifts the block. */
export function block_cache_writes(): void {
  writes_blocked = true;
}

/** Removes the persisted cache. Writes are blocked for a while, so that a pending throttled write is dropped. */
export async function purge_persisted_cache(persister: Persister, delay = CACHE_WRITE_THROTTLE_MS): Promise<void> {
  writes_blocked = true;
  purges += 1;
  const purge = purges;
  const resume = () => {
    if (purge === purges) writes_blocked = false;
  };
  try {
    await persister.removeClient();
    const store = cache_database();
    if (store) await clear(store).catch(() => undefined);
  } finally {
    if (delay > 0) setTimeout(resume, delay);
    else resume();
  }
}

export async function apply_persisted_gc_time(query_client: QueryClient, company_id: string | null): Promise<void> {
  keep_persisted_families(query_client, company_id, await persist_mode_ready);
}

function drop_to_web_mode(): void {
  persist_mode = 'web';
  persist_mode_ready = Promise.resolve('web');
  console.warn(
    'query-persist: chiffrement devenu indisponible en cours de session — dégradation en mode web (plus aucun confidentiel ne sera persisté).',
  );
}

async function is_available(secure_cache: SecureCache | undefined): Promise<boolean> {
  try {
    return (await secure_cache?.isAvailable()) === true;
  } catch {
    return false;
  }
}

/** Opened once and shared by reads, writes and the purge. */
function cache_database(): UseStore | undefined {
  if (typeof indexedDB !== 'undefined') database ??= createStore(QUERY_CACHE_DB, 'keyval');
  return database;
}
