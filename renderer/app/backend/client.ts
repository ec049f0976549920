import { createClient } from '@supabase/supabase-js';
import { take_address_arrival } from './address-arrival.ts';
import { API_ORIGIN, PUBLIC_KEY } from './build-settings.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';
import { vocabularyFetch } from './vocabulary-fetch.ts';

/** Read before the client exists: it takes the session out of the address and drops the rest. */
export const address_arrival = take_address_arrival();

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

// The query cache decides about a second try; the client's own three would hide an absent back end for 7 s.
backend_client['rest'].retry = false;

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
