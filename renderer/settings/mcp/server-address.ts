import { MCP_ADDRESS } from '#renderer/app/backend/build-settings.ts';
import { normalize_host } from '#renderer/manifest/registries/endpoint-addresses.ts';

const LOOPBACK_IPV4 = /^127(\.(25[0-5]|2[0-4]\d|1?\d?\d)){3}$/;

export function is_loopback_host(host: string): boolean {
  const name = normalize_host(host);
  return name === 'localhost' || name === '::1' || LOOPBACK_IPV4.test(name);
}

/** The address to give to an assistant, as it is written. Null when a secret could not be sent there safely. */
export function mcp_server_address(setting = MCP_ADDRESS): string | null {
  const address = setting.trim();
  if ([...address].some((sign) => sign <= ' ' || sign === '\u007F') || !URL.canParse(address)) return null;
  const { protocol, hostname, username, password } = new URL(address);
  if (username || password) return null;
  return protocol === 'https:' || (protocol === 'http:' && is_loopback_host(hostname)) ? address : null;
}
