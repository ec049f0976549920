/*
 * Checks what becomes of the cached data, in memory and in IndexedDB, when the page starts with a
 * stored session and when another user then signs in.
 */
import type { Session } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { write_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import { indexeddb_cache_storage, QUERY_CACHE_KEY } from '#renderer/app/backend/cache-persister.ts';
import { SESSION_KEY } from '#renderer/app/backend/session-storage.ts';

function session_of(user_id: string): Session {
  const user = { id: user_id, aud: '', created_at: '', user_metadata: {}, app_metadata: { company_id: 'firm' } };
  // In seconds, not milliseconds, and an hour ahead, so that the session counts as valid.
  const expires_at = Math.round(Date.now() / 1000) + 3600;
  return { access_token: user_id, refresh_token: 'r', token_type: 'bearer', expires_in: 3600, expires_at, user };
}

test('a start keeps what the cache holds of its user, and another user finds nothing of it', async () => {
  // Everything stored has to be in place before the imports below, which is why those are dynamic.
  localStorage.setItem(SESSION_KEY, JSON.stringify(session_of('anne')));
  write_cache_identity({ user_id: 'anne', company_id: 'firm' });
  await indexeddb_cache_storage().setItem(QUERY_CACHE_KEY, 'copy');

  // The client reads the stored session when its module loads.
  const { useSession } = await import('./use-session.ts');
  const { QUERY_CLIENT } = await import('./query-client.ts');
  QUERY_CLIENT.setQueryData(['firm', 'role'], 'admin');
  const { result } = await renderHook(() => useSession(() => {}));
  await expect.poll(() => result.current.session?.user.id).toBe('anne');
  expect(QUERY_CLIENT.getQueryData(['firm', 'role'])).toBe('admin');
  expect(await indexeddb_cache_storage().getItem(QUERY_CACHE_KEY)).toBe('copy');

  // Plays another window of the same browser: the client listens on a channel named after its
  // storage key and takes over the session announced there.
  const other_window = new BroadcastChannel(SESSION_KEY);
  other_window.postMessage({ event: 'SIGNED_IN', session: session_of('bruno') });
  await expect.poll(() => result.current.session?.user.id).toBe('bruno');
  expect(QUERY_CLIENT.getQueryData(['firm', 'role'])).toBeUndefined();
  // The stored copy is removed asynchronously, hence the polling, while the cache in memory is
  // already empty.
  await expect.poll(() => indexeddb_cache_storage().getItem(QUERY_CACHE_KEY)).toBeUndefined();
  other_window.close();
});
