import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { Hono } from 'hono';
import { sha256 } from '../database/sha256.ts';
import type { Backend } from '../http/backend.ts';
import { OutgoingError } from '../http/outgoing-guard.ts';
import { web_stream } from '../http/web-stream.ts';
import { object_path } from './buckets.ts';
import { read_firm_store } from './firm-store.ts';
import { s3_fetch } from './s3.ts';
import { read_permit } from './signed-addresses.ts';

const GONE = { error: 'not_found', message: 'Ce fichier n’existe plus.' };
const STORE_AWAY = { error: 'provider_unavailable', message: 'L’entrepôt S3 du cabinet ne répond pas.' };
const ALTERED = { error: 'provider_unavailable', message: 'L’entrepôt S3 du cabinet ne rend plus le fichier déposé.' };

/** `/storage/v1/object/sign/fichiers/<key>?token=…`: serves original files to holders of a signed URL. */
export function storage_route(backend: Backend): Hono {
  return new Hono().get('/object/sign/fichiers/:firm/:file', async (context) => {
    const { signal } = context.req.raw; // Asked for before anything is waited for, or it may never tell.
    const { firm, file } = context.req.param();
    const key = `${firm}/${file}`;
    const download = context.req.query('download') ?? '';
    const permit = read_permit(backend.secrets, key, context.req.query('token') ?? '', download);
    if (!permit) return context.json({ error: 'InvalidSignature', message: 'Lien expiré ou illisible.' }, 400);

    const found = permit.store_sha256
      ? await find_in_store(backend, key, permit.store_sha256, signal)
      : await find_in_folder(backend, key, signal);
    if ('error' in found) return context.json(found, found === GONE ? 404 : 502);

    const range = read_range(context.req.header('range'), found.size);
    if (range === 'unsatisfiable') {
      return context.body(null, 416, { 'Content-Range': `bytes */${found.size}` });
    }
    const { start, end } = range ?? { start: 0, end: found.size - 1 };
    const headers = {
      ...safe_headers(permit.mime_type, download),
      // Each part of a file in the store costs a whole download, so readers aren't invited to ask for parts.
      ...(permit.store_sha256 ? {} : { 'Accept-Ranges': 'bytes' }),
      'Content-Length': String(end - start + 1),
      ...(range ? { 'Content-Range': `bytes ${start}-${end}/${found.size}` } : {}),
    };
    const is_empty = context.req.method === 'HEAD' || found.size === 0 || signal.aborted;
    const body = is_empty ? null : found.read({ start, end });
    return new Response(body, { status: range ? 206 : 200, headers });
  });
}

type Found = { size: number; read(range: Range): ConstructorParameters<typeof Response>[0] };
type Failure = { error: string; message: string };

async function find_in_folder(backend: Backend, key: string, signal: AbortSignal): Promise<Found | Failure> {
  const path = object_path(backend, key);
  const found = await stat(path).catch(() => undefined);
  return found ? { size: found.size, read: (range) => read_part(path, range, signal) } : GONE;
}

/** The store's address and keys stay here. Its file is read whole, and none of it is served unless the hash matches. */
async function find_in_store(
  backend: Backend,
  key: string,
  hash: string,
  signal: AbortSignal,
): Promise<Found | Failure> {
  const [company_id = ''] = key.split('/');
  const store = await backend.database.as_system({ company_id }, (tx) => read_firm_store(tx, backend.secrets));
  if (!store) return GONE;
  const answer = await s3_fetch(store, { method: 'GET', key, signal }).catch((error: unknown) => {
    if (!(error instanceof OutgoingError)) throw error;
  });
  const content = await answer?.arrayBuffer().catch(() => undefined);
  if (answer?.status === 404) return GONE;
  if (!answer?.ok || !content) return STORE_AWAY;
  const bytes = new Uint8Array(content);
  if (sha256(bytes) !== hash) {
    console.error(`${key} is no longer the file that was deposited`);
    return ALTERED;
  }
  return { size: bytes.length, read: ({ start, end }) => bytes.subarray(start, end + 1) };
}

/** Closes the file even if the client disconnects before the first byte. */
function read_part(path: string, range: Range, signal: AbortSignal) {
  const file = createReadStream(path, range);
  signal.addEventListener('abort', () => file.destroy());
  return web_stream(file);
}

/**
 * An uploaded HTML file could run scripts on the application's origin and steal the session. So everything is sandboxed
 * except PDF, whose viewer doesn't work in a sandbox.
 */
function safe_headers(mime_type: string, download: string): Record<string, string> {
  const is_pdf = mime_type === 'application/pdf';
  return {
    'Content-Type': mime_type.startsWith('text/') ? `${mime_type}; charset=utf-8` : mime_type,
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'private, no-store',
    'Referrer-Policy': 'no-referrer',
    ...(is_pdf
      ? {}
      : { 'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:" }),
    ...(download ? { 'Content-Disposition': `attachment; filename*=UTF-8''${encode_file_name(download)}` } : {}),
  };
}

const encode_file_name = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

const ONE_RANGE = /^bytes=(\d*)-(\d*)$/;

type Range = { start: number; end: number };

/** Parses a single byte range. A request for several ranges gets the whole file. */
function read_range(header: string | undefined, size: number): Range | 'unsatisfiable' | undefined {
  const [, first = '', last = ''] = ONE_RANGE.exec(header ?? '') ?? [];
  if (first === '' && last === '') return undefined;
  const start = first === '' ? Math.max(0, size - Number(last)) : Number(first);
  const end = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start > end ? 'unsatisfiable' : { start, end };
}
