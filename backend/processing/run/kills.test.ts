import { expect, test } from 'vitest';
import { kill_while_depositing } from '#e2e/kills/kill-while-depositing.ts';
import { make_test_data } from '#e2e/test-data.ts';

test('after kills at any moment, every answered deposit is processed, and none twice', async () => {
  expect((await kill_while_depositing(await make_test_data(), 3)).faults).toEqual([]);
});
