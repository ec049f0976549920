/** What an authentication link left in the address fragment. */
export type AddressArrival =
  /** The client takes the session. An invited person then has to choose a password. */
  | { kind: 'session'; is_invitation: boolean }
  /** The link had expired or was used before. */
  | { kind: 'refused_link' };

/** Returns undefined for an ordinary route of the page. */
export function read_address_arrival(fragment: string): AddressArrival | null {
  const parameters = new URLSearchParams(fragment.replace(/^#\/?/, ''));
  if (['error', 'error_code', 'error_description'].some((name) => parameters.get(name)))
    return { kind: 'refused_link' };
  if (!parameters.get('access_token')) return null;
  return { kind: 'session', is_invitation: parameters.get('type') === 'invite' };
}

/**
 * Anybody can send a link that holds a session of their own firm. It may replace a signed-in user only as an invitation,
 * which leads to the page that names the firm.
 */
export function may_take_session(arrival: AddressArrival | null, is_signed_in: boolean): boolean {
  return arrival?.kind === 'session' && (arrival.is_invitation || !is_signed_in);
}

/** Otherwise the router would treat the fragment as a route, and the browser's history would keep its tokens. */
export function clear_address_fragment(): void {
  window.history.replaceState(window.history.state, '', window.location.pathname + window.location.search);
}
