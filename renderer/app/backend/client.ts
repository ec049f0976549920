import { createClient } from '@supabase/supabase-js';
import { clear_address_fragment, may_take_session, read_address_arrival } from './address-arrival.ts';
import { API_ORIGIN, PUBLIC_KEY } from './build-settings.ts';
import { explain_outage } from './explain-outage.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';
import { vocabularyFetch } from './vocabulary-fetch.ts';

// The library throws without an address, and no window controls would be drawn. The page's policy blocks this one, so
// the sign-in card appears, says that no server is configured, and its calls fail as unreachable.
const base_url = API_ORIGIN || 'https://not-configured.invalid';

const address_arrival = read_address_arrival(globalThis.location?.hash ?? '');
// Otherwise the client would stop at the link's error and miss its stored session.
if (address_arrival?.kind === 'refused_link') clear_address_fragment();
const takes_session = may_take_session(address_arrival, session_storage.getItem(SESSION_KEY) !== null);

/** The page's only back-end client. Screens never call it directly. */
export const backend_client = createClient(base_url, PUBLIC_KEY, {
  auth: {
    storageKey: SESSION_KEY,
    storage: session_storage,
    persistSession: true,
    autoRefreshToken: true,
    // Left to itself, the client would take any session that it finds in the fragment or in the query.
    detectSessionInUrl: (_url, parameters) => takes_session && 'access_token' in parameters,
  },
  global: { fetch: explain_outage(vocabularyFetch({ base_url })) },
});

// The client reads a session in the address while it is created.
if (address_arrival?.kind === 'session') clear_address_fragment();

// The query cache handles retries; the library's own three would hide an unreachable back end for 7 s.
backend_client['rest'].retry = false;

/** Whether the page was opened by an authentication link that no longer works. */
export const came_by_refused_link = address_arrival?.kind === 'refused_link';

let was_invited = false;
if (address_arrival?.kind === 'session' && address_arrival.is_invitation) {
  // Settles before the client announces any session.
  void backend_client.auth.initialize().then(({ error }) => {
    was_invited = error === null;
  });
}

/** Whether the page was opened by the link of an invitation, and has taken its session. */
export const came_by_invitation = () => was_invited;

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
