import type { Secrets } from '../database/secrets.ts';
import { BUCKET } from './buckets.ts';

/** `store_sha256` is set for a file in the firm's S3 store: what the store returns must have this hash. */
export type Permit = { expires_at: number; mime_type: string; store_sha256?: string };

const signed_text = (key: string, permit: string, download: string) => [key, permit, download].join('\n');

/** A short-lived URL for one file. Anyone who has it can read the file, under this download name only. */
export function sign_address(
  secrets: Secrets,
  file: { object_key: string; mime_type: string; ttl_seconds: number; download?: string; store_sha256?: string },
): string {
  const { object_key, mime_type, ttl_seconds, download, store_sha256 } = file;
  const permit: Permit = { expires_at: Date.now() + ttl_seconds * 1000, mime_type, store_sha256 };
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
