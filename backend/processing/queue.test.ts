import { once } from 'node:events';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { add_document, add_run, identity_of } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import type { Work } from '../database/open.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { add_task, cancel_tasks, type TaskContext, type TaskHandler, TaskLost, take_task } from './queue.ts';
import { start_worker, type Worker } from './worker.ts';

const genre = 'essai';
let backend: TestBackend;
let company_id: string;
const workers: Worker[] = [];

const in_firm = <T>(work: Work<FirmTransaction, T>) => backend.database.as_system({ company_id }, work);
const tasks = () => in_firm((tx) => tx.rows('select tries, failures, lease_until from taches'));

function start(
  run: TaskHandler['run'],
  { give_up = async () => {}, is_alone }: Partial<TaskHandler> & { is_alone?: boolean } = {},
) {
  const worker = start_worker(backend, { handlers: { [genre]: { run, give_up } }, is_alone });
  workers.push(worker);
  return worker;
}

/** A worker that stays in its first task until that is taken from it. */
function start_stuck(): Promise<{ context: TaskContext; worker: Worker }> {
  return new Promise((resolve) => {
    const worker = start(async (context) => {
      resolve({ context, worker });
      await once(context.signal, 'abort');
      context.signal.throwIfAborted();
    });
  });
}

beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  backend = await open_test_backend();
  ({ company_id } = await identity_of(await open_firm(backend, 'Cabinet', 'anne@cabinet.fr')));
});
afterEach(async () => {
  await Promise.all(workers.splice(0).map((worker) => worker.stop()));
  await in_firm((tx) => tx.run('delete from taches'));
});

test('several workers do each task once', async () => {
  const done: unknown[] = [];
  const started = [1, 2, 3].map(() =>
    start(({ task, transact }) => transact(async () => void done.push(task.payload['index']))),
  );
  const indexes = Array.from({ length: 30 }, (_, index) => index);
  await in_firm(async (tx) => {
    for (const index of indexes) await add_task(tx, { genre, payload: { index } });
  });
  await Promise.all(started.map((worker) => worker.until_idle()));
  expect(done.toSorted((one, other) => Number(one) - Number(other))).toEqual(indexes);
});

test('a failing task pauses, gets four tries for each step, then is given up', async () => {
  const tries: boolean[] = [];
  const give_up = vi.fn(async () => {});
  const worker = start(
    async ({ is_last_try, transact, note_progress }) => {
      if (tries.length === 2) await transact(note_progress);
      tries.push(is_last_try());
      throw Object.assign(new Error('panne'), { retry_after_ms: 300_000 });
    },
    { give_up },
  );
  await in_firm((tx) => add_task(tx, { genre }));
  await worker.until_idle();
  expect(
    await in_firm((tx) => tx.rows(`select last_error from taches where due_at > now() + interval '4 min'`)),
  ).toEqual([{ last_error: 'Error: panne' }]);
  await worker.until_idle({ skip_pauses: true });
  expect(tries).toEqual([false, false, false, false, false, true]);
  expect(give_up).toHaveBeenCalledOnce();
  expect(await tasks()).toEqual([]);
});

test('a worker whose lease has run out and was taken writes nothing more', async () => {
  await in_firm((tx) => add_task(tx, { genre }));
  const { context, worker } = await start_stuck();
  expect(await take_task(backend.database, [genre])).toBeUndefined();
  await in_firm((tx) => tx.run(`update taches set lease_until = now() - interval '1 s'`));
  expect(await take_task(backend.database, [genre])).toMatchObject({ tries: 2 });

  const work = vi.fn(async () => {});
  await expect(context.transact(work)).rejects.toThrow(TaskLost);
  expect(work).not.toHaveBeenCalled();
  await worker.stop();
  expect(await tasks()).toEqual([{ tries: 2, failures: 0, lease_until: expect.any(String) }]);
});

test('cancelling a task aborts its work; stopping hands it back untouched', async () => {
  const run_id = await in_firm(async (tx) => add_run(tx, await add_document(tx)));
  await in_firm((tx) => add_task(tx, { genre, run_id }));
  await (await start_stuck()).worker.stop();
  expect(await tasks()).toEqual([{ tries: 0, failures: 0, lease_until: null }]);

  const { context } = await start_stuck();
  await in_firm((tx) => cancel_tasks(tx, [run_id]));
  expect(context.signal.aborted).toBe(true);
});

test('a process that is alone on its database takes up at once what a dead one had leased', async () => {
  await in_firm((tx) => add_task(tx, { genre }));
  await take_task(backend.database, [genre]);
  const run = vi.fn(async () => {});
  await start(run, { is_alone: true }).until_idle();
  expect(run).toHaveBeenCalledOnce();
});
