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
  try {
    if (task.crashes >= CRASHES_MAX) throw new TaskCrashes(`its process has ended ${task.crashes} times during it`);
    await handler.run(context);
    await backend.database.as_system(in_firm, (tx) => remove_task(tx, task));
  } catch (error) {
    const is_lost = abort.signal.aborted || error instanceof TaskLost;
    if (is_lost) await backend.database.as_system(in_firm, (tx) => release_task(tx, task));
    else await note_failure(context, handler, error);
  } finally {
    clearInterval(heartbeat);
    queue_events.off('cancelled', on_cancelled);
    stopping.removeEventListener('abort', lose);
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

async function note_failure({ task, backend, is_last_try }: TaskContext, handler: TaskHandler, error: unknown) {
  console.error(`task ${task.genre} (${task.id}), try ${task.tries}: ${error}`);
  await backend.database.as_system({ company_id: task.company_id, run_id: task.run_id ?? undefined }, async (tx) => {
    if (is_last_try()) {
      if ((await remove_task(tx, task)) > 0) await handler.give_up(tx, task, error);
      return;
    }
    const asked_ms = Math.min(Number(Object(error).retry_after_ms) || 0, PAUSE_MAX_MS);
    const pause_ms = Math.max(RETRY_PAUSES_MS[task.failures] ?? 0, asked_ms);
    await postpone_task(tx, task, pause_ms, String(error).replaceAll('\0', '').slice(0, ERROR_KEPT));
  });
}
