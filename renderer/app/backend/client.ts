import { createClient } from '@supabase/supabase-js';
import { clear_address_fragment, read_address_arrival } from './address-arrival.ts';
import { API_ORIGIN, PUBLIC_KEY } from './build-settings.ts';
import { exchange_revisions } from './colleagues-changes.ts';
import { notice_ended_session } from './ended-session.ts';
import { explain_outage } from './explain-outage.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';
import { vocabularyFetch } from './vocabulary-fetch.ts';

// The library throws without an address, and no window controls would be drawn. The page's policy blocks this one, so
// the sign-in card appears, says that no server is configured, and its calls fail as unreachable.
export const base_url = API_ORIGIN || 'https://not-configured.invalid';

/** The link that opened the page. It stays in the address until it is answered, so that a reload asks again. */
export const address_arrival = read_address_arrival(globalThis.location?.hash ?? '');
if (address_arrival?.kind === 'refused_link') clear_address_fragment();

// A link that is pasted into an open page changes the fragment only. Reloading asks about unsaved text first.
globalThis.addEventListener?.('hashchange', () => {
  if (read_address_arrival(window.location.hash)) window.location.reload();
});

/** The page's only back-end client. Screens never call it directly. */
export const backend_client = createClient(base_url, PUBLIC_KEY, {
  auth: {
    storageKey: SESSION_KEY,
    storage: session_storage,
    persistSession: true,
    autoRefreshToken: true,
    // Left to itself, the client would take any session that it finds in the address.
    detectSessionInUrl: false,
  },
  global: {
    fetch: notice_ended_session(explain_outage(exchange_revisions(vocabularyFetch({ base_url }))), check_session),
  },
});

/** Signs out if the back end no longer knows the session. */
function check_session(): void {
  void backend_client.auth.getUser();
}

// The query cache handles retries; the library's own three would hide an unreachable back end for 7 s.
backend_client['rest'].retry = false;

/** Whether the back end responds at all. Polled while it is down. */
export async function is_backend_reachable(): Promise<boolean> {
  try {
    const answer = await fetch(`${base_url}/auth/v1/health`, {
      cache: 'no-store',
      signal: AbortSignal.timeout(2000),
    });
    return answer.status < 500;
  } catch {
    return false;
  }
}
