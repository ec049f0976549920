import { createClient } from '@supabase/supabase-js';
import { clear_address_fragment, read_address_arrival } from './address-arrival.ts';
import { API_ORIGIN, PUBLIC_KEY } from './build-settings.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';
import { vocabularyFetch } from './vocabulary-fetch.ts';

const address_arrival = read_address_arrival(globalThis.location?.hash ?? '');
// The client would look no further than the refusal, and miss the session that it has stored.
if (address_arrival?.kind === 'refused_link') clear_address_fragment();

/** The page's one client of the back end. Only clients and reads call it, never a screen. */
export const backend_client = createClient(API_ORIGIN, PUBLIC_KEY, {
  auth: {
    storageKey: SESSION_KEY,
    storage: session_storage,
    persistSession: true,
    autoRefreshToken: true,
    detectSessionInUrl: true,
  },
  global: { fetch: vocabularyFetch({ base_url: API_ORIGIN }) },
});

// The client reads a session in the address while it is created.
if (address_arrival?.kind === 'session') clear_address_fragment();

// The query cache decides about a second try; the client's own three would hide an absent back end for 7 s.
backend_client['rest'].retry = false;

/** Whether the page was opened by an authentication link that no longer works. */
export const came_by_refused_link = address_arrival?.kind === 'refused_link';

/** Whether the session in use is the one that the link of an invitation brought. */
export function came_by_invitation(): boolean {
  if (address_arrival?.kind !== 'session' || !address_arrival.is_invitation) return false;
  return session_storage.getItem(SESSION_KEY)?.includes(address_arrival.access_token) ?? false;
}

/** Whether the back end answers at all, for those who wait until it is back. */
export async function is_backend_reachable(): Promise<boolean> {
  try {
    const answer = await fetch(`${API_ORIGIN}/auth/v1/health`, {
      cache: 'no-store',
      signal: AbortSignal.timeout(2000),
    });
    return answer.status < 500;
  } catch {
    return false;
  }
}
