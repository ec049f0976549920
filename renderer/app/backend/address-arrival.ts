/** What an authentication link left in the address fragment. */
export type AddressArrival =
  /** The client takes the session. An invited person then has to choose a password. */
  | { kind: 'session'; is_invitation: boolean; access_token: string }
  /** The link had expired or was used before. */
  | { kind: 'refused_link' };

/** Routes of the page give nothing. */
export function read_address_arrival(fragment: string): AddressArrival | null {
  const parameters = new URLSearchParams(fragment.replace(/^#\/?/, ''));
  if (['error', 'error_code', 'error_description'].some((name) => parameters.get(name)))
    return { kind: 'refused_link' };
  const access_token = parameters.get('access_token');
  return access_token ? { kind: 'session', is_invitation: parameters.get('type') === 'invite', access_token } : null;
}

/** The router would take what a link left for a route, and the browser's history would keep its tokens. */
export function clear_address_fragment(): void {
  window.history.replaceState(window.history.state, '', window.location.pathname + window.location.search);
}
