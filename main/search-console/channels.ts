/*
 * Serves a page's request to sign in: it checks the untyped payload, then starts `authorize_gsc`
 * with the host's way of opening a browser. An invalid payload fails before any server is started.
 */
import type { GscAuthorizeRequest } from '#bridge/protocol/payloads.ts';
import type { DesktopHost } from '../host/types.ts';
import { fields_of, serve_request } from '../served-channels.ts';
import { authorize_gsc } from './authorize.ts';

/** Runs the search-console sign-in that a page asks for. */
export function register_search_console(host: DesktopHost): void {
  serve_request(host, 'gsc-oauth:authorize', async (_window, value) =>
    authorize_gsc(read_authorize_request(value), host.open_external),
  );
}

function read_authorize_request(value: unknown): GscAuthorizeRequest {
  const { client_id, scope, auth_endpoint } = fields_of(value);
  if (!is_filled(client_id) || !is_filled(scope) || !is_filled(auth_endpoint)) {
    throw new Error('gsc-oauth: configuration OAuth invalide');
  }
  // Other fields the page sent are dropped. The endpoint's scheme and host are checked later, when
  // the address is built.
  return { client_id, scope, auth_endpoint };
}

function is_filled(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
