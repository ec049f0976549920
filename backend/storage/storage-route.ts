import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { type Context, Hono } from 'hono';
import type { Backend } from '../http/backend.ts';
import { OutgoingError } from '../http/outgoing-guard.ts';
import { web_stream } from '../http/web-stream.ts';
import { object_path } from './buckets.ts';
import { read_firm_store } from './firm-store.ts';
import { s3_fetch } from './s3.ts';
import { read_permit } from './signed-addresses.ts';

const GONE = { error: 'not_found', message: 'Ce fichier n’existe plus.' };
const STORE_AWAY = { error: 'provider_unavailable', message: 'L’entrepôt S3 du cabinet ne répond pas.' };

/** `/storage/v1/object/sign/fichiers/<key>?token=…`: the originals, to those who were given their address. */
export function storage_route(backend: Backend): Hono {
  return new Hono().get('/object/sign/fichiers/:firm/:file', async (context) => {
    const { signal } = context.req.raw; // Asked for before anything is waited for, or it may never tell.
    const { firm, file } = context.req.param();
    const key = `${firm}/${file}`;
    const download = context.req.query('download') ?? '';
    const permit = read_permit(backend.secrets, key, context.req.query('token') ?? '', download);
    if (!permit) return context.json({ error: 'InvalidSignature', message: 'Lien expiré ou illisible.' }, 400);

    const own_headers = { ...safe_headers(permit.mime_type, download), 'Accept-Ranges': 'bytes' };
    if (permit.is_in_store) return relay_from_store(backend, context, key, own_headers);

    const path = object_path(backend, key);
    const found = await stat(path).catch(() => undefined);
    if (!found) return context.json(GONE, 404);

    const range = read_range(context.req.header('range'), found.size);
    if (range === 'unsatisfiable') {
      return context.body(null, 416, { 'Content-Range': `bytes */${found.size}` });
    }
    const { start, end } = range ?? { start: 0, end: found.size - 1 };
    const headers = {
      ...own_headers,
      'Content-Length': String(end - start + 1),
      ...(range ? { 'Content-Range': `bytes ${start}-${end}/${found.size}` } : {}),
    };
    const is_empty = context.req.method === 'HEAD' || found.size === 0 || signal.aborted;
    const body = is_empty ? null : read_part(path, { start, end }, signal);
    return new Response(body, { status: range ? 206 : 200, headers });
  });
}

/** The store's address and keys stay here, and its files get the same protective headers as ours. */
async function relay_from_store(backend: Backend, context: Context, key: string, own_headers: Record<string, string>) {
  const { signal, method } = context.req.raw;
  const [company_id = ''] = key.split('/');
  const store = await backend.database.as_system({ company_id }, (tx) => read_firm_store(tx, backend.secrets));
  if (!store) return context.json(GONE, 404);
  const range = ONE_RANGE.exec(context.req.header('range') ?? '')?.[0];
  const answer = await s3_fetch(store, { method: 'GET', key, range, signal }).catch((error: unknown) => {
    if (!(error instanceof OutgoingError)) throw error;
  });
  if (!answer?.ok || method === 'HEAD') await answer?.body?.cancel();
  if (answer?.status === 404) return context.json(GONE, 404);
  if (answer?.status === 416) return context.body(null, 416);
  if (!answer?.ok) return context.json(STORE_AWAY, 502);
  const headers = new Headers(own_headers);
  for (const name of ['content-length', 'content-range']) {
    const value = answer.headers.get(name);
    if (value) headers.set(name, value);
  }
  return new Response(method === 'HEAD' ? null : answer.body, { status: answer.status, headers });
}

/** Nobody else closes the file when the reader has gone before the first byte. */
function read_part(path: string, range: Range, signal: AbortSignal) {
  const file = createReadStream(path, range);
  signal.addEventListener('abort', () => file.destroy());
  return web_stream(file);
}

/**
 * A deposited page could run its scripts here, on the application's own origin, and take the session: everything but
 * PDF, whose viewer needs its rights, opens in a sandbox.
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

/** One range as browsers and PDF viewers ask for it; several at once get the whole file. */
function read_range(header: string | undefined, size: number): Range | 'unsatisfiable' | undefined {
  const [, first = '', last = ''] = ONE_RANGE.exec(header ?? '') ?? [];
  if (first === '' && last === '') return undefined;
  const start = first === '' ? Math.max(0, size - Number(last)) : Number(first);
  const end = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start > end ? 'unsatisfiable' : { start, end };
}
