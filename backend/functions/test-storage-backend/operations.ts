import { randomUUID } from 'node:crypto';
import { type StorageCheckCode, StorageTestRequest, StorageTestResponse } from '#contract/ai/storage-backends.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { OutgoingError } from '../../http/outgoing-guard.ts';
import { refuse } from '../../http/refusals.ts';
import { read_firm_store } from '../../storage/firm-store.ts';
import { type S3Store, s3_fetch } from '../../storage/s3.ts';

/** Somebody is waiting for the verdict. */
const STEP_MS = 20_000;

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
      const answer = await s3_fetch(store, { method, key, timeout_ms: STEP_MS, ...(method === 'PUT' && { body }) });
      const content = await answer.text();
      if (answer.status === 401 || answer.status === 403) return 'invalid_credentials';
      if (method === 'PUT') check_settings(store, answer, content);
      if (!answer.ok || (method === 'GET' && content !== key)) return 'unreachable';
    }
    return 'ok';
  } catch (error) {
    if (error instanceof OutgoingError) return error.kind;
    throw error;
  }
}

/** Refuses when the store answers that the region or the bucket is wrong: no verdict says that. */
function check_settings({ bucket }: S3Store, { ok, status, headers }: Response, content: string): void {
  if (ok) return;
  if (status === 404) throw refuse('refus_metier', `L’entrepôt répond, mais le bucket « ${bucket} » n’y existe pas.`);
  const region = /<Region>([\w-]{1,40})<\/Region>/.exec(content)?.[1] ?? headers.get('x-amz-bucket-region');
  if ((status === 400 || status === 301) && region && /^[\w-]{1,40}$/.test(region)) {
    throw refuse('refus_metier', `L’entrepôt répond, mais ce bucket se trouve dans la région « ${region} ».`);
  }
}

export const TEST_STORAGE_BACKEND: Operation[] = [test_storage_backend];
