import type { DesktopHost, HostSecrets } from './host/types.ts';
import { serve_request } from './served-channels.ts';

export const MAX_PLAINTEXT_BYTES = 8 * 1024 * 1024;
export const MAX_CIPHER_CHARS = 16 * 1024 * 1024;
/** Standard base64 once the length is a multiple of four. Without a repeated group, which overflows on long texts. */
export const BASE64_RE = /^[A-Za-z0-9+/]*={0,2}$/;

/** Encrypts for a page with a key that the system keeps and the page never sees. */
export function register_secure_cache(host: DesktopHost): void {
  serve_request(host, 'secure-cache:available', () => is_available(host.secrets));
  serve_request(host, 'secure-cache:encrypt', (_window, text) => encrypt(host.secrets, text));
  serve_request(host, 'secure-cache:decrypt', (_window, base64) => decrypt(host.secrets, base64));
}

export async function encrypt(secrets: HostSecrets, text: unknown): Promise<string> {
  if (typeof text !== 'string') throw new Error('secure-cache: entrée encrypt invalide (string attendue)');
  if (Buffer.byteLength(text) > MAX_PLAINTEXT_BYTES) throw new Error('secure-cache: payload encrypt hors borne');
  if (!(await is_available(secrets))) throw new Error('secure-cache: chiffrement indisponible');
  return (await secrets.encrypt(text)).toString('base64');
}

export async function decrypt(secrets: HostSecrets, base64: unknown): Promise<string> {
  if (typeof base64 !== 'string') throw new Error('secure-cache: entrée decrypt invalide (string attendue)');
  if (base64.length > MAX_CIPHER_CHARS) throw new Error('secure-cache: payload decrypt hors borne');
  if (base64.length % 4 !== 0 || !BASE64_RE.test(base64)) {
    throw new Error('secure-cache: payload decrypt non base64 (rejeté)');
  }
  if (!(await is_available(secrets))) throw new Error('secure-cache: chiffrement indisponible');
  return secrets.decrypt(Buffer.from(base64, 'base64'));
}

/** An error during the check counts as unavailable. */
async function is_available(secrets: HostSecrets): Promise<boolean> {
  return secrets.is_available().catch(() => false);
}
