/** The route where a person who came by a link chooses a password. */
export const INVITATION_ADDRESS = '#/invite';

/** What a link left in the address fragment. Nobody is signed in by it before they have agreed. */
export type AddressArrival =
  /** To be exchanged for a session. */
  | { kind: 'code'; token_hash: string }
  /** Hosted back ends send the session itself. An invited person then has to choose a password. */
  | { kind: 'session'; access_token: string; refresh_token: string; is_invitation: boolean }
  /** The link had expired or was used before. */
  | { kind: 'refused_link' };

/** Returns null for an ordinary route of the page. */
export function read_address_arrival(fragment: string): AddressArrival | null {
  const parameters = new URLSearchParams(fragment.replace(/^#\/?/, ''));
  const [token_hash, access_token, refresh_token] = ['token_hash', 'access_token', 'refresh_token'].map(
    (name) => parameters.get(name) ?? '',
  );
  if (['error', 'error_code', 'error_description'].some((name) => parameters.get(name)))
    return { kind: 'refused_link' };
  if (token_hash) return { kind: 'code', token_hash };
  if (!access_token) return null;
  if (!refresh_token) return { kind: 'refused_link' };
  return { kind: 'session', access_token, refresh_token, is_invitation: parameters.get('type') === 'invite' };
}

/** Otherwise the router would treat the fragment as a route, and the browser's history would keep its tokens. */
export function clear_address_fragment(): void {
  window.history.replaceState(window.history.state, '', window.location.pathname + window.location.search);
}
