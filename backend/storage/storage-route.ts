import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { Hono } from 'hono';
import type { Backend } from '../http/backend.ts';
import { web_stream } from '../http/web-stream.ts';
import { object_path } from './buckets.ts';
import { read_permit } from './signed-addresses.ts';

/** `/storage/v1/object/sign/fichiers/<key>?token=…`: the originals, to those who were given their address. */
export function storage_route(backend: Pick<Backend, 'path' | 'secrets'>): Hono {
  return new Hono().get('/object/sign/fichiers/:firm/:file', async (context) => {
    const { signal } = context.req.raw; // Asked for before anything is waited for, or it may never tell.
    const { firm, file } = context.req.param();
    const key = `${firm}/${file}`;
    const download = context.req.query('download') ?? '';
    const mime_type = read_permit(backend.secrets, key, context.req.query('token') ?? '', download);
    if (!mime_type) return context.json({ error: 'InvalidSignature', message: 'Lien expiré ou illisible.' }, 400);

    const path = object_path(backend, key);
    const found = await stat(path).catch(() => undefined);
    if (!found) return context.json({ error: 'not_found', message: 'Ce fichier n’existe plus.' }, 404);

    const range = read_range(context.req.header('range'), found.size);
    if (range === 'unsatisfiable') {
      return context.body(null, 416, { 'Content-Range': `bytes */${found.size}` });
    }
    const { start, end } = range ?? { start: 0, end: found.size - 1 };
    const headers = {
      ...safe_headers(mime_type, download),
      'Accept-Ranges': 'bytes',
      'Content-Length': String(end - start + 1),
      ...(range ? { 'Content-Range': `bytes ${start}-${end}/${found.size}` } : {}),
    };
    const is_empty = context.req.method === 'HEAD' || found.size === 0 || signal.aborted;
    const body = is_empty ? null : read_part(path, { start, end }, signal);
    return new Response(body, { status: range ? 206 : 200, headers });
  });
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

type Range = { start: number; end: number };

/** One range as browsers and PDF viewers ask for it; several at once get the whole file. */
export function read_range(header: string | undefined, size: number): Range | 'unsatisfiable' | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first === '' && last === '') return undefined;
  const start = first === '' ? Math.max(0, size - Number(last)) : Number(first);
  const end = first === '' || last === '' ? size - 1 : Math.min(Number(last), size - 1);
  return start > end ? 'unsatisfiable' : { start, end };
}
