import { setTimeout as wait } from 'node:timers/promises';
import type { Backend } from '../http/backend.ts';
import { perform_task } from './perform-task.ts';
import { queue_events, type TaskHandler, take_task, time_to_next_task } from './queue.ts';

/** Tasks added by another process wait this long at most. */
const LOOK_EVERY_MS = 15_000;
const LOOK_AGAIN_MIN_MS = 20;
const FIRST_CHORES_MS = 60_000;

/** A periodic maintenance job. Every process runs it, so it must be idempotent. */
export type Chore = { name: string; every_ms: number; run(backend: Backend, stopping: AbortSignal): Promise<void> };

export type Worker = {
  /**
   * Resolves once no task is due or under way, in any process. With `skip_pauses`, tasks that wait for another try are
   * made due at once, and waited for too.
   */
  until_idle(options?: { skip_pauses?: boolean }): Promise<void>;
  /** Takes no further task until the returned function is called. */
  pause(): () => void;
  /** Hands back the task under way, for the next start to go on with. */
  stop(): Promise<void>;
};

type WorkerSettings = {
  handlers: Record<string, TaskHandler>;
  chores?: Chore[];
  /** No other process can have the database open, so the leases found at the start are those of a dead one. */
  is_alone?: boolean;
};

/** Works through the queue of all firms, one task at a time, the oldest first. */
export function start_worker(backend: Backend, { handlers, chores = [], is_alone }: WorkerSettings): Worker {
  const { database } = backend;
  const genres = Object.keys(handlers);
  const stopping = new AbortController();
  let pauses = 0;
  let is_working = false;
  let alarm = new AbortController();
  const wake = () => alarm.abort();
  queue_events.on('added', wake);

  /** Does one task if there is one. Returns how long to sleep afterwards. */
  async function work_once(): Promise<number> {
    const task = await take_task(database, genres);
    const handler = task && handlers[task.genre];
    if (!task || !handler) {
      const wait_ms = (await time_to_next_task(database, genres)) ?? LOOK_EVERY_MS;
      return Math.min(Math.max(wait_ms, LOOK_AGAIN_MIN_MS), LOOK_EVERY_MS);
    }
    is_working = true;
    await perform_task(backend, handler, task, stopping.signal).finally(() => {
      is_working = false;
    });
    return 0;
  }

  async function work() {
    if (is_alone) {
      const end_leases = 'update taches set lease_until = null where lease_until is not null';
      await database.as_owner((tx) => tx.run(end_leases)).catch(log('ending old leases'));
    }
    while (!stopping.signal.aborted) {
      alarm = new AbortController();
      const sleep_ms = pauses > 0 ? undefined : await work_once().catch(log('worker'));
      if (sleep_ms !== 0) await sleep(sleep_ms ?? LOOK_EVERY_MS, alarm.signal);
    }
  }

  async function repeat({ name, every_ms, run }: Chore) {
    await sleep(FIRST_CHORES_MS, stopping.signal);
    while (!stopping.signal.aborted) {
      await run(backend, stopping.signal).catch(log(name));
      await sleep(every_ms, stopping.signal);
    }
  }

  const running = Promise.all([work(), ...chores.map(repeat)]);

  return {
    async until_idle({ skip_pauses } = {}) {
      while (!stopping.signal.aborted) {
        const open = await database.as_owner(async (tx) => {
          if (skip_pauses) await tx.run('update taches set due_at = now() where failures > 0 and due_at > now()');
          // On a server a task may be postponed between the two statements.
          return tx.row(
            'select from taches where genre = any ($1) and (due_at <= clock_timestamp() or $2 and failures > 0) limit 1',
            [genres, skip_pauses ?? false],
          );
        });
        if (!open && !is_working) return;
        wake();
        await wait(LOOK_AGAIN_MIN_MS);
      }
    },
    pause() {
      pauses += 1;
      return () => {
        pauses -= 1;
        wake();
      };
    },
    async stop() {
      queue_events.off('added', wake);
      stopping.abort();
      wake();
      await running;
    },
  };
}

/** Ends early, without an error, when the signal is aborted. */
const sleep = (ms: number, signal: AbortSignal) => wait(ms, undefined, { signal, ref: false }).catch(() => {});

const log = (scope: string) => (error: unknown) => {
  console.error(scope, error);
  return undefined;
};
