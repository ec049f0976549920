import { mkdirSync, rmSync } from 'node:fs';
import { open, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sync_folder } from '../database/sync-folder.ts';
import type { Backend } from '../http/backend.ts';

/** The only bucket: the originals of documents. */
export const BUCKET = 'fichiers';

const OBJECT_KEY = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\/[A-Za-z0-9_-]+\.[a-z0-9]+$/;

/** `<firm>/<file>.<extension>` */
export const object_key = (company_id: string, file_id: string, extension: string) =>
  `${company_id}/${file_id}.${extension}`;

export function object_path(backend: Pick<Backend, 'path'>, key: string): string {
  if (!OBJECT_KEY.test(key)) throw new Error(`${key} is no key of a stored file`);
  return join(backend.path, BUCKET, key);
}

/** Stores a file durably. Call it before the transaction that records the file, and remove the file if that fails. */
export async function store_object(backend: Pick<Backend, 'path'>, key: string, bytes: Uint8Array): Promise<void> {
  const path = object_path(backend, key);
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  const draft = draft_of(path);
  try {
    await writeFile(draft, bytes, { mode: 0o600 });
    const file = await open(draft, 'r+');
    await file.sync().finally(() => file.close());
    await rename(draft, path);
  } finally {
    rmSync(draft, { force: true });
  }
  sync_folder(dirname(path));
}

export const read_object = (backend: Pick<Backend, 'path'>, key: string) => readFile(object_path(backend, key));

/** Also removes the draft that a process killed while storing has left. */
export function remove_object(backend: Pick<Backend, 'path'>, key: string): void {
  const path = object_path(backend, key);
  for (const file of [path, draft_of(path)]) rmSync(file, { force: true });
}

const draft_of = (path: string) => `${path}.partiel`;
