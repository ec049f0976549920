import { readFile, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import { Hono } from 'hono';

const MEDIA_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
};
const ALREADY_COMPRESSED = ['.png', '.ico', '.woff2'];
/** These files have a content hash in their name. */
const HASHED = /^assets\//;

const compress = promisify(brotliCompress);
const BROTLI = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } };

type PageFile = { bytes: Uint8Array<ArrayBuffer>; packed?: Uint8Array<ArrayBuffer>; tag: string };

/** The built page, under `/app/`. Each file is read and compressed once, until it changes. */
export function page_route(folder: string): Hono {
  const files = new Map<string, Promise<PageFile>>();

  async function read_file(name: string): Promise<PageFile | undefined> {
    const path = join(folder, name);
    const found = await stat(path).catch(() => undefined);
    if (!found?.isFile()) return undefined;
    const key = `${name} ${found.size} ${found.mtimeMs}`;
    const known = files.get(key);
    if (known) return known;
    const reading = pack_file(path, `"${found.size.toString(36)}-${Math.round(found.mtimeMs).toString(36)}"`);
    files.set(key, reading);
    reading.catch(() => files.delete(key));
    return reading;
  }

  return new Hono().get('/*', async (context) => {
    const name = file_name(context.req.path);
    const file = name === undefined ? undefined : await read_file(name);
    if (!name || !file) return context.text('La page n’est pas construite, ou ce fichier n’en fait pas partie.', 404);

    context.header('Content-Type', MEDIA_TYPES[extname(name)] ?? 'application/octet-stream');
    context.header('X-Content-Type-Options', 'nosniff');
    // A policy in the page's own markup can't forbid framing.
    context.header('Content-Security-Policy', "frame-ancestors 'none'");
    context.header('X-Frame-Options', 'DENY');
    context.header('Cache-Control', HASHED.test(name) ? 'public, max-age=31536000, immutable' : 'no-cache');
    context.header('ETag', file.tag);
    context.header('Vary', 'Accept-Encoding');
    if (context.req.header('if-none-match') === file.tag) return context.body(null, 304);
    if (!file.packed || !/\bbr\b/.test(context.req.header('accept-encoding') ?? '')) return context.body(file.bytes);
    context.header('Content-Encoding', 'br');
    return context.body(file.packed);
  });
}

/** One folder or file name as the build writes them. It can't be "..", nor hold a separator of any system. */
const PLAIN_NAME = /^[\w@~-][\w@~.-]*$/;

/** The file's path inside the page's folder. Returns undefined for any address that could lead elsewhere. */
function file_name(path: string): string | undefined {
  const name = path.replace(/^\/app\/?/, '') || 'index.html';
  return name.split('/').every((part) => PLAIN_NAME.test(part)) ? name : undefined;
}

async function pack_file(path: string, tag: string): Promise<PageFile> {
  const bytes = new Uint8Array(await readFile(path));
  if (ALREADY_COMPRESSED.includes(extname(path))) return { bytes, tag };
  return { bytes, packed: new Uint8Array(await compress(bytes, BROTLI)), tag };
}
