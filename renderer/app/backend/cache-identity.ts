import { APP_VERSION } from './build-settings.ts';
import type { TextStorage } from './session-storage.ts';

/** Whose data the query cache holds. */
export type CacheIdentity = { user_id: string | null; company_id: string | null };

export const CACHE_IDENTITY_KEY = 'zelu-rq-identity';

/** The identity last set by this page; kept in memory in case the storage write failed. */
let current: CacheIdentity | undefined;

/** Returns null before the first sign-in on this machine. */
export function read_cache_identity(storage = page_storage()): CacheIdentity | null {
  try {
    const stored: unknown = JSON.parse(storage?.getItem(CACHE_IDENTITY_KEY) ?? 'null');
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return null;
    return { user_id: text_member(stored, 'user_id'), company_id: text_member(stored, 'company_id') };
  } catch {
    return null;
  }
}

/**
 * A storage failure must not stop a change of user: the old identity is then removed, so that no stored cache matches
 * it.
 */
export function write_cache_identity({ user_id, company_id }: CacheIdentity, storage = page_storage()): void {
  current = { user_id, company_id };
  try {
    storage?.setItem(CACHE_IDENTITY_KEY, JSON.stringify(current));
  } catch (error) {
    console.warn('query-persist: identité du cache non enregistrée.', error);
    remove_quietly(storage);
  }
}

/** The identity under which the cache is persisted. */
export function current_cache_identity(): CacheIdentity | null {
  return current ?? read_cache_identity();
}

/** A stored copy is restored only under the version, the user and the firm that wrote it. */
export function cache_buster(identity: CacheIdentity | null | undefined): string {
  return fnv1a_hex(`${APP_VERSION}|${identity?.user_id ?? ''}|${identity?.company_id ?? ''}`);
}

/** The 32-bit FNV-1a hash over the text's UTF-16 units. */
export function fnv1a_hex(text: string): string {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return (hash >>> 0).toString(16).padStart(8, '0');
}

function page_storage(): TextStorage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    return undefined;
  }
}

function remove_quietly(storage: TextStorage | undefined): void {
  try {
    storage?.removeItem(CACHE_IDENTITY_KEY);
  } catch {
    // A storage that is entirely forbidden returns nothing at the next start either.
  }
}

function text_member(value: object, name: keyof CacheIdentity): string | null {
  const member: unknown = Reflect.get(value, name);
  return typeof member === 'string' ? member : null;
}

const forgetters = new Set<() => void>();

/** For what a module keeps of the signed-in user outside the query cache: `forget` runs before the next one's screens do. */
export const forget_with_user = (forget: () => void) => void forgetters.add(forget);

export function forget_user(): void {
  for (const forget of forgetters) forget();
}
