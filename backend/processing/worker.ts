import { setTimeout as wait } from 'node:timers/promises';
import type { Backend } from '../http/backend.ts';
import { type Lane, LOOK_AGAIN_MIN_MS, log, sleep, work_lane } from './lane.ts';

const FIRST_CHORES_MS = 60_000;

/** A periodic maintenance job. Every process runs it, so it must be idempotent. */
export type Chore = { name: string; every_ms: number; run(backend: Backend, stopping: AbortSignal): Promise<void> };

export type Worker = {
  /**
   * Resolves once no task is due or under way, in any process. With `skip_pauses`, tasks that wait for another try are
   * made due at once, and waited for too.
   */
  until_idle(options?: { skip_pauses?: boolean }): Promise<void>;
  /** Begins no task and no chore until the returned function is called. */
  pause(): () => void;
  /** Hands back the tasks under way, for the next start to go on with. */
  stop(): Promise<void>;
};

type WorkerSettings = {
  lanes: Lane[];
  chores?: Chore[];
  /** No other process can have the database open, so the leases found at the start are those of a dead one. */
  is_alone?: boolean;
};

/** Works through the queue. A task that waits for a model or a site holds up no other firm. */
export function start_worker(backend: Backend, { lanes, chores = [], is_alone }: WorkerSettings): Worker {
  const { database } = backend;
  const genres = lanes.flatMap((lane) => Object.keys(lane));
  const stopping = new AbortController();
  let pauses = 0;
  const shift = { stopping: stopping.signal, is_paused: () => pauses > 0 };
  let at_work: ReturnType<typeof work_lane>[] = [];
  function wake() {
    for (const lane of at_work) lane.wake();
  }

  async function work() {
    if (is_alone) {
      const end_leases = `update taches set lease_until = '-infinity' where lease_until is not null`;
      await database.as_owner((tx) => tx.run(end_leases)).catch(log('ending old leases'));
    }
    at_work = lanes.map((lane) => work_lane(backend, lane, shift));
    await Promise.all(at_work.map(({ ended }) => ended));
  }

  async function repeat({ name, every_ms, run }: Chore) {
    await sleep(FIRST_CHORES_MS, stopping.signal);
    while (!stopping.signal.aborted) {
      if (pauses === 0) await run(backend, stopping.signal).catch(log(name));
      const asleep_at = Date.now();
      await sleep(every_ms, stopping.signal);
      // The machine itself has slept. As after a start, the open pages report first.
      if (Date.now() - asleep_at > every_ms + FIRST_CHORES_MS) await sleep(FIRST_CHORES_MS, stopping.signal);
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
        const is_working = at_work.some((lane) => lane.is_working());
        if (!open && !is_working) return;
        if (!is_working) wake();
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
      stopping.abort();
      await running;
    },
  };
}
