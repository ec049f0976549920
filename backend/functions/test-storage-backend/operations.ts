import { randomUUID } from 'node:crypto';
import { STORAGE_TEST_CALL, type StorageCheckCode } from '#contract/ai/storage-backends.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { OutgoingError } from '../../http/outgoing-guard.ts';
import { refuse } from '../../http/refusals.ts';
import { read_firm_store } from '../../storage/firm-store.ts';
import { type S3Store, s3_fetch } from '../../storage/s3.ts';

/** The timeout of each step; a user is waiting for the result. */
const STEP_MS = 20_000;

const test_storage_backend = define_operation({
  ...STORAGE_TEST_CALL,
  rights: 'admin',
  action: 'test_storage_backend',
})
  .prepare(async ({ backend, transact }) => {
    const store = await transact((tx) => read_firm_store(tx, backend.secrets));
    return store ? try_store(store) : 'not_configured';
  })
  .run(async ({ prepared }) => ({ check: prepared }));

/** Writes a small object, reads it back and removes it. */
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

/** Throws when the store reports a wrong region or bucket, for which there is no verdict. */
function check_settings({ bucket }: S3Store, { ok, status, headers }: Response, content: string): void {
  if (ok) return;
  if (status === 404) throw refuse('refus_metier', `L’entrepôt répond, mais le bucket « ${bucket} » n’y existe pas.`);
  const region = /<Region>([\w-]{1,40})<\/Region>/.exec(content)?.[1] ?? headers.get('x-amz-bucket-region');
  if ((status === 400 || status === 301) && region && /^[\w-]{1,40}$/.test(region)) {
    throw refuse('refus_metier', `L’entrepôt répond, mais ce bucket se trouve dans la région « ${region} ».`);
  }
}

export const TEST_STORAGE_BACKEND: Operation[] = [test_storage_backend];
