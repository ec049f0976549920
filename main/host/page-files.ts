/*
 * Turns the URL of a page resource into a file below a folder and returns its bytes with a content
 * type chosen by extension. Whatever fails, from a malformed URL to a missing file, gives
 * `undefined`.
 */
import { readFile } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};

export type PageFile = { type: string; content: Buffer<ArrayBuffer> };

/** Reads a file of the built page by URL. Paths outside its folder are refused. */
export async function read_page_file(folder: string, address: string): Promise<PageFile | undefined> {
  try {
    const path = decodeURIComponent(new URL(address).pathname);
    const file = join(folder, path.endsWith('/') ? `${path}index.html` : path);
    // `join` has already resolved any `..`, even a percent-encoded one. The separator keeps
    // `/app/page-old` from passing for `/app/page`; `folder` must therefore not end with one
    // itself.
    if (!file.startsWith(folder + sep)) return undefined;
    return { type: CONTENT_TYPES[extname(file)] ?? 'application/octet-stream', content: await readFile(file) };
  } catch {
    return undefined;
  }
}
