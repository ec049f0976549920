import type { Secrets } from '../database/secrets.ts';
import { BUCKET } from './buckets.ts';

export type Permit = { expires_at: number; mime_type: string; is_in_store?: boolean };

const signed_text = (key: string, permit: string, download: string) => [key, permit, download].join('\n');

/** A short-lived address of one file: whoever has it may read it, under this download name and no other. */
export function sign_address(
  secrets: Secrets,
  file: { object_key: string; mime_type: string; ttl_seconds: number; download?: string; is_in_store?: boolean },
): string {
  const { object_key, mime_type, ttl_seconds, download, is_in_store } = file;
  const permit: Permit = { expires_at: Date.now() + ttl_seconds * 1000, mime_type, is_in_store };
  const text = Buffer.from(JSON.stringify(permit)).toString('base64url');
  const token = `${text}.${secrets.sign('file-addresses', signed_text(object_key, text, download ?? ''))}`;
  const parameters = new URLSearchParams({ token, ...(download ? { download } : {}) });
  return `/object/sign/${BUCKET}/${object_key}?${parameters}`;
}

/** Returns what a signed address allows, if its signature is valid and it has not expired. */
export function read_permit(secrets: Secrets, key: string, token: string, download: string): Permit | undefined {
  const [text = '', signature = ''] = token.split('.');
  if (!secrets.verify('file-addresses', signed_text(key, text, download), signature)) return undefined;
  const permit: Permit = JSON.parse(Buffer.from(text, 'base64url').toString('utf8'));
  return permit.expires_at > Date.now() ? permit : undefined;
}
