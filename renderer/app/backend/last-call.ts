import { stored_access_token } from './auth.ts';
import { PUBLIC_KEY } from './build-settings.ts';
import { base_url } from './client.ts';

/**
 * Calls a function from a page that is being left. Nothing can be awaited any more, as the client library would, and nobody
 * reads the answer: use it only for what the back end would also find out by itself.
 */
export function send_last_call(path: string, body: object): void {
  const access_token = stored_access_token();
  if (!access_token) return;
  const headers = { apikey: PUBLIC_KEY, authorization: `Bearer ${access_token}`, 'content-type': 'application/json' };
  const request = { method: 'POST', headers, body: JSON.stringify(body), keepalive: true };
  void fetch(`${base_url}/functions/v1/${path}`, request).catch(() => {});
}
