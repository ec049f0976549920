import type { GscOauthExchangeSite } from '#contract/seo/search-console.ts';
import { exchange_gsc_oauth_code, read_gsc_oauth_config } from '#renderer/app/clients/seo-sites.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';

/** By the message of the error that `connect_search_console` throws. */
export const GSC_CONNECT_ERROR_KEYS: ReadonlyMap<string, TextKey> = new Map([
  ['gsc_desktop_required', 'seo.seo_gsc_connect.gsc_desktop_required'],
  ['gsc_oauth_incomplete', 'seo.seo_gsc_connect.gsc_oauth_incomplete'],
]);

export function has_message_bridge(): boolean {
  return window.messageBridge !== undefined;
}

/**
 * Asks for consent in the system browser and hands the one-time code to the back end, which keeps the token. The page
 * never sees the token.
 */
export async function connect_search_console(site: {
  site_id: string;
  gsc_property?: string;
}): Promise<GscOauthExchangeSite> {
  const bridge = window.messageBridge;
  if (!bridge) throw new Error('gsc_desktop_required');
  const config = value_or_throw(await read_gsc_oauth_config());
  const consent = await bridge.invoke('gsc-oauth:authorize', config);
  if (!consent?.code || !consent.code_verifier || !consent.redirect_uri) throw new Error('gsc_oauth_incomplete');
  const { code, code_verifier, redirect_uri } = consent;
  return value_or_throw(await exchange_gsc_oauth_code({ ...site, code, code_verifier, redirect_uri }));
}
