import { setTimeout as wait } from 'node:timers/promises';
import type { Backend } from '../http/backend.ts';
import { perform_task } from './perform-task.ts';
import { CRASHES_MAX, queue_events, type TaskHandler, take_task } from './queue.ts';

/** Tasks added by another process wait this long at most. */
const LOOK_EVERY_MS = 15_000;
export const LOOK_AGAIN_MIN_MS = 20;
/** Most tasks under way only wait, for a model or a site. Each keeps its document in memory. */
const FIRMS_AT_ONCE = 24;
/** How long a task that may end the process again is at work alone. It may also only wait, for a silent model. */
const ALONE_MS = 10_000;

/**
 * The handlers of some genres of task. A firm's tasks of one lane are done one after the other, in the order of the
 * queue; its other lanes and the other firms don't wait for them.
 */
export type Lane = Record<string, TaskHandler>;

type Shift = { stopping: AbortSignal; is_paused(): boolean };

/** Works through one lane until `stopping`, for many firms at once. */
export function work_lane(backend: Backend, lane: Lane, { stopping, is_paused }: Shift) {
  const genres = Object.keys(lane);
  const under_way = new Map<string, Promise<void>>();
  let served_firms: string[] = [];
  let alarm = new AbortController();
  const wake = () => alarm.abort();

  /** Begins a task if there is one. Returns how long to sleep afterwards. */
  async function begin_one(): Promise<number> {
    if (is_paused() || under_way.size >= FIRMS_AT_ONCE) return LOOK_EVERY_MS;
    const found = await take_task(backend.database, { genres, busy_firms: [...under_way.keys()], served_firms });
    const { task, wait_ms = LOOK_EVERY_MS } = found;
    const handler = task && lane[task.genre];
    if (!task || !handler) return Math.min(Math.max(wait_ms, LOOK_AGAIN_MIN_MS), LOOK_EVERY_MS);

    const firm = task.company_id;
    served_firms = [...served_firms.filter((id) => id !== firm), firm];
    const work = perform_task(backend, handler, task, stopping).catch(log('worker'));
    const end = work.then(() => {
      under_way.delete(firm);
      wake();
    });
    under_way.set(firm, end);
    // If it ends the process again, no other firm's task should be counted as a suspect with it.
    if (task.crashes >= CRASHES_MAX - 1) await Promise.race([end, sleep(ALONE_MS, stopping)]);
    return Math.min(Math.max(wait_ms, 0), LOOK_EVERY_MS);
  }

  async function work(): Promise<void> {
    while (!stopping.aborted) {
      alarm = new AbortController();
      const sleep_ms = (await begin_one().catch(log('worker'))) ?? LOOK_EVERY_MS;
      if (sleep_ms > 0) await sleep(sleep_ms, alarm.signal);
    }
    await Promise.all(under_way.values());
  }

  // A firm that is busy is looked at again when its task ends.
  const on_added = (company_id: string, genre: string) => {
    if (genre in lane && !under_way.has(company_id)) wake();
  };
  queue_events.on('added', on_added);
  stopping.addEventListener('abort', wake);
  const ended = work().finally(() => queue_events.off('added', on_added));
  return { wake, ended, is_working: () => under_way.size > 0 };
}

/** Ends early, without an error, when the signal is aborted. */
export const sleep = (ms: number, signal: AbortSignal) => wait(ms, undefined, { signal, ref: false }).catch(() => {});

export const log = (scope: string) => (error: unknown) => {
  console.error(scope, error);
  return undefined;
};
