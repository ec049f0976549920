import { setTimeout as wait } from 'node:timers/promises';
import { DatabaseUnavailable } from '../database/engine.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { next_turn } from './next-turn.ts';
import {
  CRASHES_MAX,
  is_patient,
  LEASE_MS,
  postpone_task,
  put_back_task,
  queue_events,
  release_task,
  remove_task,
  renew_lease,
  type Task,
  type TaskContext,
  TaskCrashes,
  type TaskHandler,
  TaskLost,
} from './queue.ts';

/** The pauses before the second, third and fourth try. */
const RETRY_PAUSES_MS = [5000, 30_000, 120_000];
const PAUSE_MAX_MS = 10 * 60_000;
const ERROR_KEPT = 500;
const LOOK_FOR_DATABASE_MS = 1000;

/** Does one leased task, then removes it, postpones it or hands it back. Throws only when the database fails. */
export async function perform_task(backend: Backend, handler: TaskHandler, task: Task, stopping: AbortSignal) {
  const abort = new AbortController();
  const lose = () => abort.abort(new TaskLost());
  const on_cancelled = (task_ids: string[]) => task_ids.includes(task.id) && lose();
  const context = make_context(backend, task, abort.signal);
  const heartbeat = setInterval(() => {
    // Any other failure comes from the database, and the next heartbeat may succeed.
    context.transact(async () => {}).catch((error: unknown) => error instanceof TaskLost && lose());
  }, LEASE_MS / 4);
  queue_events.on('cancelled', on_cancelled);
  stopping.addEventListener('abort', lose);
  if (stopping.aborted) lose();
  const in_firm = { company_id: task.company_id };
  const hand_back = (change: typeof remove_task) =>
    once_reachable(stopping, () => backend.database.as_system(in_firm, (tx) => change(tx, task)));
  try {
    if (task.crashes >= CRASHES_MAX) throw new TaskCrashes(`its process has ended ${task.crashes} times during it`);
    await handler.run(context);
    await hand_back(remove_task);
  } catch (error) {
    const is_lost = abort.signal.aborted || error instanceof TaskLost;
    if (is_lost) await hand_back(release_task);
    else await note_failure(context, handler, error, stopping);
  } finally {
    clearInterval(heartbeat);
    queue_events.off('cancelled', on_cancelled);
    stopping.removeEventListener('abort', lose);
  }
}

/** Waits for a database that is away: a task that isn't handed back counts as one that has ended its process. */
async function once_reachable<T>(stopping: AbortSignal, work: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof DatabaseUnavailable) || stopping.aborted) throw error;
      await wait(LOOK_FOR_DATABASE_MS, undefined, { signal: stopping }).catch(() => {});
    }
  }
}

function make_context(backend: Backend, task: Task, signal: AbortSignal): TaskContext {
  return {
    task,
    backend,
    signal,
    async transact(work, { run_id = task.run_id ?? undefined } = {}) {
      // The embedded engine answers without leaving the event loop's turn.
      await next_turn(is_patient(task));
      signal.throwIfAborted();
      return backend.database.as_system({ company_id: task.company_id, run_id }, async (tx) => {
        await renew_lease(tx, task);
        return work(tx);
      });
    },
    is_last_try: () => task.failures >= RETRY_PAUSES_MS.length || task.crashes >= CRASHES_MAX,
    async note_progress(tx) {
      if (task.failures + task.crashes === 0) return;
      await tx.run('update taches set failures = 0, crashes = 0 where id = $1', [task.id]);
      tx.after_commit(() => Object.assign(task, { failures: 0, crashes: 0 }));
    },
    async give_way(tx) {
      await put_back_task(tx, task);
    },
  };
}

async function note_failure(context: TaskContext, handler: TaskHandler, error: unknown, stopping: AbortSignal) {
  const { task, backend, is_last_try } = context;
  console.error(`task ${task.genre} (${task.id}), try ${task.tries}: ${error}`);
  const in_run = { company_id: task.company_id, run_id: task.run_id ?? undefined };
  const note = async (tx: FirmTransaction) => {
    if (is_last_try()) {
      if ((await remove_task(tx, task)) > 0) await handler.give_up(tx, task, error);
      return;
    }
    const asked_ms = Math.min(Number(Object(error).retry_after_ms) || 0, PAUSE_MAX_MS);
    const pause_ms = Math.max(RETRY_PAUSES_MS[task.failures] ?? 0, asked_ms);
    await postpone_task(tx, task, pause_ms, String(error).replaceAll('\0', '').slice(0, ERROR_KEPT));
  };
  await once_reachable(stopping, () => backend.database.as_system(in_run, note));
}
