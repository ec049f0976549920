import { once } from 'node:events';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { add_document, add_run, identity_of } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';
import { DatabaseUnavailable } from '../database/engine.ts';
import type { Work } from '../database/open.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import {
  add_task,
  cancel_tasks,
  type TaskContext,
  TaskCrashes,
  type TaskHandler,
  TaskLost,
  take_task,
} from './queue.ts';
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
  const worker = start_worker(backend, { lanes: [{ [genre]: { run, give_up } }], is_alone });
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
  expect((await take_task(backend.database, { genres: [genre] })).task).toBeUndefined();
  await in_firm((tx) => tx.run(`update taches set lease_until = now() - interval '1 s'`));
  expect(await take_task(backend.database, { genres: [genre] })).toMatchObject({ task: { tries: 2 } });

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
  await take_task(backend.database, { genres: [genre] });
  const run = vi.fn(async () => {});
  await start(run, { is_alone: true }).until_idle();
  expect(run).toHaveBeenCalledOnce();
});

test('a clock that is set back prolongs no wait, and shortens none', async () => {
  // As the queue looks an hour after such a change: its rows were written at times that are still to come.
  const add = (name: string, { due = 0, lease = null }: { due?: number; lease?: number | null }) =>
    in_firm((tx) =>
      tx.run(
        `insert into taches (company_id, genre, payload, updated_at, due_at, lease_until) select $1, $2, $3, hence,
           hence + $4 * interval '1 min', hence + $5 * interval '1 min' from (select now() + interval '1 hour' as hence) as now`,
        [company_id, genre, { name }, due, lease],
      ),
    );
  await add('first', { due: -2 });
  await add('second', { due: -1 });
  await add('protected', { due: 30 });
  await add('under way', { due: -3, lease: 1 });
  const done: unknown[] = [];
  start(async ({ task }) => void done.push(task.payload['name']));
  await expect.poll(() => done).toEqual(['first', 'second']);
  expect(
    await in_firm((tx) =>
      tx.rows(
        `select payload ->> 'name' as name, round(extract(epoch from greatest(due_at, lease_until) - now()) / 60)::integer as minutes
         from taches order by name`,
      ),
    ),
  ).toEqual([
    { name: 'protected', minutes: 30 },
    { name: 'under way', minutes: 1 },
  ]);
});

test('a task that was under way when the clock was set back goes on after a restart, orderly or not', async () => {
  await in_firm((tx) => add_task(tx, { genre }));
  const { worker } = await start_stuck();
  const set_back = `update taches set due_at = now() + interval '1 hour'`;
  await in_firm((tx) => tx.run(set_back));
  await worker.stop();
  expect(await take_task(backend.database, { genres: [genre] })).toMatchObject({ task: { tries: 1 } });
  await in_firm((tx) => tx.run(`${set_back}, lease_until = now() - interval '1 s'`));
  expect(await take_task(backend.database, { genres: [genre] })).toMatchObject({ task: { tries: 2 } });
});

test('a task that waits holds up neither other firms nor its firm’s other lanes, only what comes after it', async () => {
  const other = await identity_of(await open_firm(backend, 'Autre cabinet', 'paul@cabinet.fr'));
  const done: unknown[] = [];
  const waiting = new AbortController();
  const run: TaskHandler['run'] = async ({ task }) => {
    if (task.payload['waits']) await once(waiting.signal, 'abort');
    done.push(task.payload['name']);
  };
  const handler = { run, give_up: async () => {} };
  await in_firm(async (tx) => {
    await add_task(tx, { genre, payload: { name: 'slow', waits: true } });
    await add_task(tx, { genre, payload: { name: 'next' } });
    await add_task(tx, { genre: 'site', payload: { name: 'site' } });
  });
  const worker = start_worker(backend, { lanes: [{ [genre]: handler }, { site: handler }] });
  workers.push(worker);
  await expect.poll(() => done).toEqual(['site']);
  await backend.database.as_system(other, (tx) => add_task(tx, { genre, payload: { name: 'other firm' } }));
  await expect.poll(() => done).toEqual(['site', 'other firm']);
  waiting.abort();
  await worker.until_idle();
  expect(done).toEqual(['site', 'other firm', 'slow', 'next']);
});

test('a long task gives way to shorter ones after each step, as often as it needs to', async () => {
  const done: string[] = [];
  const worker = start(async ({ task, transact, give_way }) => {
    const { name, steps = 1 } = task.payload as { name: string; steps?: number };
    done.push(name);
    if (done.length === 1) await in_firm((tx) => add_task(tx, { genre, payload: { name: 'short' } }));
    if (done.filter((step) => step === name).length < steps) await transact(give_way);
  });
  await in_firm(async (tx) => {
    await add_task(tx, { genre, payload: { name: 'long', steps: 6 } });
    await add_task(tx, { genre, payload: { name: 'article', can_wait: true } });
  });
  await worker.until_idle();
  expect(done).toEqual(['long', 'short', ...Array(5).fill('long'), 'article']);
  expect(await tasks()).toEqual([]);
});

test('a task during which its process ends twice without progress is given up', async () => {
  const run = vi.fn<TaskHandler['run']>(({ transact, note_progress }) => transact(note_progress));
  const give_up = vi.fn(async () => {});
  /** Takes the task as often as given, each time without handing it back. */
  async function crash(times: number) {
    for (let crashes = 0; crashes < times; crashes += 1) {
      await take_task(backend.database, { genres: [genre] });
      await in_firm((tx) => tx.run(`update taches set lease_until = '-infinity'`));
    }
  }
  await in_firm((tx) => add_task(tx, { genre }));
  await crash(1);
  const worker = start(run, { give_up });
  await worker.until_idle();
  expect([run.mock.calls.length, give_up.mock.calls]).toEqual([1, []]);
  // It would take up the next task between two crashes.
  await worker.stop();

  await in_firm((tx) => add_task(tx, { genre }));
  await crash(2);
  await start(run, { give_up }).until_idle();
  expect(run).toHaveBeenCalledOnce();
  expect(give_up).toHaveBeenCalledWith(expect.anything(), expect.anything(), expect.any(TaskCrashes));
  expect(await tasks()).toEqual([]);
});

test('a database that is away when tasks end is waited for, and none of them counts as crashed', async () => {
  const run = vi.fn<TaskHandler['run']>(async ({ task }) => {
    vi.spyOn(backend.database, 'as_system').mockRejectedValueOnce(new DatabaseUnavailable('08006'));
    if (task.payload['fails']) throw new Error('panne');
  });
  await in_firm((tx) => add_task(tx, { genre }));
  await in_firm((tx) => add_task(tx, { genre, payload: { fails: true } }));
  await start(run).until_idle();
  expect(run).toHaveBeenCalledTimes(2);
  expect(await in_firm((tx) => tx.rows('select failures, crashes, lease_until from taches'))).toEqual([
    { failures: 1, crashes: 0, lease_until: null },
  ]);
});
