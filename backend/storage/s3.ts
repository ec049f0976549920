import { createHmac } from 'node:crypto';
import { sha256 } from '../database/sha256.ts';
import { DEPOSIT_MAX_BYTES } from '../http/json-body.ts';
import { outgoing_fetch } from '../http/outgoing-guard.ts';

/** A store that speaks the S3 protocol, with the keys to one of its buckets. */
export type S3Store = {
  endpoint_url: string;
  bucket: string;
  region: string | null;
  access_key_id: string;
  secret_access_key: string;
};

type S3Request = {
  method: 'GET' | 'PUT' | 'DELETE';
  key: string;
  body?: Uint8Array;
  timeout_ms?: number;
  signal?: AbortSignal;
};

const DEFAULT_REGION = 'us-east-1';
/** Enough to carry the largest deposit over a slow line. */
const TRANSFER_MS = 120_000;

/** Uses path-style addressing (the bucket in the path), which every store supports on any host. */
export function s3_fetch(
  store: S3Store,
  { method, key, body, signal, timeout_ms = TRANSFER_MS }: S3Request,
): Promise<Response> {
  const base = store.endpoint_url.replace(/(?<!\/)\/+$/, '');
  const url = new URL(`${base}/${[store.bucket, ...key.split('/')].map(encode).join('/')}`);
  const headers = { 'x-amz-content-sha256': sha256(body ?? ''), 'x-amz-date': compact_time(new Date()) };
  return outgoing_fetch(url.href, {
    method,
    headers: sign_s3_request(store, { method, url, headers }),
    body,
    signal,
    timeout_ms,
    max_bytes: DEPOSIT_MAX_BYTES,
    is_file: true,
  });
}

type SignedRequest = { method: string; url: URL; headers: Record<string, string> };

/**
 * Returns the headers with an AWS Signature version 4. They must include `x-amz-date` and `x-amz-content-sha256`; URLs
 * with a query string are not supported.
 */
export function sign_s3_request(store: S3Store, { method, url, headers }: SignedRequest): Record<string, string> {
  const signed = Object.entries({ ...headers, host: url.host })
    .map(([name, value]) => [name.toLowerCase(), value.trim()] as const)
    .sort(([one], [other]) => (one < other ? -1 : 1));
  const names = signed.map(([name]) => name).join(';');
  const lines = signed.map(([name, value]) => `${name}:${value}\n`).join('');
  const request = [method, url.pathname, '', lines, names, headers['x-amz-content-sha256']].join('\n');

  const time = headers['x-amz-date'] ?? '';
  const scope = [time.slice(0, 8), store.region || DEFAULT_REGION, 's3', 'aws4_request'];
  const key = scope.reduce<string | Buffer>((secret, part) => hmac(secret, part), `AWS4${store.secret_access_key}`);
  const text = ['AWS4-HMAC-SHA256', time, scope.join('/'), sha256(request)].join('\n');
  const credential = [store.access_key_id, ...scope].join('/');
  return {
    ...headers,
    authorization: `AWS4-HMAC-SHA256 Credential=${credential},SignedHeaders=${names},Signature=${hmac(key, text).toString('hex')}`,
  };
}

const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest();
/** "20130524T000000Z" */
const compact_time = (time: Date) => time.toISOString().replace(/[-:]|\.\d+/g, '');
/** Stricter than `encodeURIComponent`: the signed path must match the store's own encoding. */
const encode = (part: string) =>
  encodeURIComponent(part).replace(/[!'()*]/g, (letter) => `%${letter.charCodeAt(0).toString(16).toUpperCase()}`);
