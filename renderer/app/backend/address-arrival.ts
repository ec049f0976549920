/** What an authentication link left in the address fragment, apart from the session itself. */
export type AddressArrival =
  /** An invited person: the session follows, then a password has to be chosen. */
  | { kind: 'invite' }
  /** The link had expired or was used before; `reason` is the back end's text. */
  | { kind: 'refused_link'; code: string; reason: string };

/** Routes of the page give nothing. */
export function read_address_arrival(fragment: string): AddressArrival | null {
  const parameters = new URLSearchParams(fragment.replace(/^#\/?/, ''));
  const value = (name: string) => parameters.get(name) ?? '';
  if (value('error') || value('error_code') || value('error_description')) {
    return { kind: 'refused_link', code: value('error_code') || value('error'), reason: value('error_description') };
  }
  return value('access_token') && value('type') === 'invite' ? { kind: 'invite' } : null;
}

/**
 * Reads the page's own address. The reason of a refused link is removed from it, or the router would take it for a
 * route; a session stays for the client to take.
 */
export function take_address_arrival(): AddressArrival | null {
  if (typeof window === 'undefined') return null;
  const arrival = read_address_arrival(window.location.hash);
  if (arrival?.kind === 'refused_link') {
    window.history.replaceState(window.history.state, '', window.location.pathname + window.location.search);
  }
  return arrival;
}
