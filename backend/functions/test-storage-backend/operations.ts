import { randomUUID } from 'node:crypto';
import { type StorageCheckCode, StorageTestRequest, StorageTestResponse } from '#contract/ai/storage-backends.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { OutgoingError } from '../../http/outgoing-guard.ts';
import { read_firm_store } from '../../storage/firm-store.ts';
import { type S3Store, s3_fetch } from '../../storage/s3.ts';

const test_storage_backend = define_operation({
  path: 'test-storage-backend',
  request: StorageTestRequest,
  response: StorageTestResponse,
  rights: 'admin',
  action: 'test_storage_backend',
})
  .prepare(async ({ backend, transact }) => {
    const store = await transact((tx) => read_firm_store(tx, backend.secrets));
    return store ? try_store(store) : 'not_configured';
  })
  .run(async ({ prepared }) => ({ check: prepared }));

/** All that files will need: a small object is written, read back and removed. */
async function try_store(store: S3Store): Promise<StorageCheckCode> {
  const key = `zelu-essai-${randomUUID()}.txt`;
  const body = Buffer.from(key);
  try {
    for (const method of ['PUT', 'GET', 'DELETE'] as const) {
      const answer = await s3_fetch(store, { method, key, ...(method === 'PUT' && { body }) });
      const content = await answer.text();
      if (answer.status === 401 || answer.status === 403) return 'invalid_credentials';
      if (!answer.ok || (method === 'GET' && content !== key)) return 'unreachable';
    }
    return 'ok';
  } catch (error) {
    if (error instanceof OutgoingError) return error.kind;
    throw error;
  }
}

export const TEST_STORAGE_BACKEND: Operation[] = [test_storage_backend];
