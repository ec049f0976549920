import { STORAGE_TEST_CALL } from '#contract/ai/storage-backends.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { read_firm_store } from '../../storage/firm-store.ts';
import { try_store } from '../../storage/try-store.ts';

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

export const TEST_STORAGE_BACKEND: Operation[] = [test_storage_backend];
