import { randomUUID } from 'node:crypto';
import { STORE_FAULT } from '#contract/documents/uploads.ts';
import type { Work } from '../database/open.ts';
import { sha256 } from '../database/sha256.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { OutgoingError } from '../http/outgoing-guard.ts';
import { refuse } from '../http/refusals.ts';
import { object_key, read_object, remove_object, store_object } from './buckets.ts';
import { read_firm_store, store_name } from './firm-store.ts';
import { type S3Store, s3_fetch } from './s3.ts';

/** The `backend_id` of a file in the data folder. */
export const DATA_FOLDER = 'local_dev';

/** Where an original is stored, as its row in `fichiers` says. */
export type FileAddress = { backend_id: string; object_key: string };

/** A file's address with its store; `store` is null for the data folder. */
export type FilePlace = FileAddress & { store: S3Store | null };

type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;

/** A place for a new original: in the firm's store while that is switched on, otherwise in the data folder. */
export async function choose_place(tx: FirmTransaction, backend: Backend, extension: string): Promise<FilePlace> {
  const key = object_key(tx.identity.company_id, randomUUID(), extension.replace('.', ''));
  const active = await tx.row<{ id: string }>('select id from storage_backends where is_active');
  const store = active ? await read_firm_store(tx, backend.secrets) : null;
  return { backend_id: active && store ? store_name(active.id) : DATA_FOLDER, object_key: key, store };
}

/** Undefined when the file's store is no longer the firm's. */
export async function find_place(
  tx: FirmTransaction,
  backend: Backend,
  file: FileAddress,
): Promise<FilePlace | undefined> {
  const { backend_id, object_key } = file;
  if (backend_id === DATA_FOLDER) return { backend_id, object_key, store: null };
  const declared = await tx.row<{ id: string }>('select id from storage_backends');
  if (!declared || store_name(declared.id) !== backend_id) return undefined;
  const store = await read_firm_store(tx, backend.secrets);
  return store ? { backend_id, object_key, store } : undefined;
}

/** A firm that chose its own store never has a file kept elsewhere: when the store fails, this throws. */
export async function put_original(backend: Backend, { store, object_key }: FilePlace, bytes: Uint8Array) {
  if (!store) return store_object(backend, object_key, bytes);
  await ask_store(store, { method: 'PUT', key: object_key, body: bytes });
}

/** A file that is gone already is no error. */
export async function remove_original(backend: Backend, { store, object_key }: FilePlace): Promise<void> {
  if (!store) return remove_object(backend, object_key);
  await ask_store(store, { method: 'DELETE', key: object_key, timeout_ms: REMOVAL_MS });
}

/**
 * The file that the document's text was read from. Undefined when there is none, or when the text is no longer that
 * file's, as after a new version.
 */
export async function read_original(backend: Backend, transact: Transact, document_id: string) {
  const found = await transact(async (tx) => {
    const file = await tx.row<FileAddress & { mime_type: string; sha256: string }>(
      `select backend_id, object_key, mime_type, sha256 from fichiers join documents on documents.id = document_id
       where document_id = $1 and sha256 = content_hash`,
      [document_id],
    );
    return file && { ...file, place: await find_place(tx, backend, file) };
  });
  if (!found?.place) return undefined;
  const { store, object_key: key } = found.place;
  const bytes = store ? await ask_store(store, { method: 'GET', key }) : await read_object(backend, key);
  if (sha256(bytes) !== found.sha256) {
    throw new Error(`${key} is no longer the file that was deposited`);
  }
  return { bytes, media_type: found.mime_type, sha256: found.sha256 };
}

const REMOVAL_MS = 10_000;

/** The body of the store's answer. Throws a refusal that says whether trying again may help. */
async function ask_store(store: S3Store, request: Parameters<typeof s3_fetch>[1]): Promise<Buffer> {
  const unavailable = () =>
    refuse('provider_unavailable', 'L’entrepôt S3 du cabinet ne répond pas. Réessayez.', { fault: STORE_FAULT });
  const answer = await s3_fetch(store, request).catch((error: unknown) => {
    throw error instanceof OutgoingError ? unavailable() : error;
  });
  const body = await answer.arrayBuffer().catch(() => Promise.reject(unavailable()));
  if (answer.ok || (request.method === 'DELETE' && answer.status === 404)) return Buffer.from(body);
  if (answer.status >= 500 || answer.status === 429) throw unavailable();
  throw refuse(
    'provider_unavailable',
    `L’entrepôt S3 du cabinet a refusé le fichier (réponse ${answer.status}). Un administrateur peut vérifier ses réglages.`,
    { fault: STORE_FAULT, retryable: false },
  );
}
