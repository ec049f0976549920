import { EventEmitter } from 'node:events';
import type { Database, Work } from '../database/open.ts';
import type { FirmTransaction, Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';

/** A worker that doesn't renew its lease for this long has died, and another may take its task. */
export const LEASE_MS = 60_000;
/** A task during which its process ends so often, without any progress, is likely the cause, and is given up. */
export const CRASHES_MAX = 2;

export type Task = {
  id: string;
  company_id: string;
  genre: string;
  run_id: string | null;
  payload: Record<string, unknown>;
  /** How often it was taken. A worker may write only while this is still the number under which it took the task. */
  tries: number;
  /** How often its work has thrown since it last made progress. */
  failures: number;
  /** How often its process has ended during it without handing it back, since it last made progress. */
  crashes: number;
  /** How often it has given way after a step. */
  steps: number;
};

export type TaskContext = {
  task: Task;
  backend: Backend;
  /** Aborted when the task is cancelled or lost, or when the back end stops. Pass it to whatever takes time. */
  signal: AbortSignal;
  /**
   * A short transaction in the task's firm. Throws `TaskLost`, before `work` runs, once the task is no longer this
   * worker's. Cell events name `run_id`, by default the task's run.
   */
  transact<T>(work: Work<FirmTransaction, T>, options?: { run_id?: string }): Promise<T>;
  /** True when a throw would not be tried again. */
  is_last_try(): boolean;
  /** Call it in the transaction that saves a finished step: the next step gets all its tries. */
  note_progress(tx: FirmTransaction): Promise<void>;
  /**
   * For a long task that works step by step: call it in the transaction that saves a step, then return (or throw
   * `TaskLost`, from deeper down). The firm's shorter tasks and the other firms go first, then the handler is called
   * again, to go on from what it has saved. This is no failure, and the next step gets all its tries.
   */
  give_way(tx: FirmTransaction): Promise<void>;
};

export type TaskHandler = {
  /**
   * Returning ends the task. After a throw it is called again later, and no sooner than the error's `retry_after_ms`.
   * It is also called again after a crash, so it must go on from what it has saved.
   */
  run(context: TaskContext): Promise<void>;
  /** Records the failure after the last try, in the transaction that removes the task. */
  give_up(tx: FirmTransaction, task: Task, error: unknown): Promise<void>;
};

/** The task was cancelled, or taken by another worker, or the back end is stopping. Handlers let it pass. */
export class TaskLost extends Error {}

/** What `give_up` receives for a task whose process has ended `CRASHES_MAX` times during it. */
export class TaskCrashes extends Error {}

/** Wakes the workers of this process at once. Those of other processes find the task at their next poll. */
export const queue_events = new EventEmitter<{
  added: [company_id: string, genre: string];
  cancelled: [task_ids: string[]];
}>().setMaxListeners(0);

type NewTask = { genre: string; run_id?: string; payload?: Record<string, unknown>; delay_ms?: number };

/** The task exists if, and only if, the transaction is committed. Returns its id. */
export async function add_task(tx: FirmTransaction, { genre, run_id, payload = {}, delay_ms = 0 }: NewTask) {
  const { company_id } = tx.identity;
  const { id } = await tx.one<{ id: string }>(
    `insert into taches (company_id, genre, run_id, payload, due_at)
     values ($1, $2, $3, $4, clock_timestamp() + $5 * interval '1 ms') returning id`,
    [company_id, genre, run_id ?? null, payload, delay_ms],
  );
  tx.after_commit(() => queue_events.emit('added', company_id, genre));
  return id;
}

/** Removes the tasks of these runs. A worker that is at one of them writes nothing more. */
export async function cancel_tasks(tx: FirmTransaction, run_ids: string[]): Promise<void> {
  if (run_ids.length === 0) return;
  const cancelled = await tx.rows<{ id: string }>('delete from taches where run_id = any ($1) returning id', [run_ids]);
  const task_ids = cancelled.map(({ id }) => id);
  tx.after_commit(() => queue_events.emit('cancelled', task_ids));
}

const LEASE_END = `clock_timestamp() + interval '${LEASE_MS} ms'`;
const IS_OWN = 'id = $1 and tries = $2 and lease_until is not null';

/** Whether the task lets those of people who wait go first, also while it is under way. */
export const is_patient = ({ payload, steps }: Task) => 'can_wait' in payload || steps > 0;

type Search = {
  genres: string[];
  /** The firms whose tasks are left alone, because the worker is at one of each. */
  busy_firms?: string[];
  /** Firms in the order in which they were last served. */
  served_firms?: string[];
};

/**
 * Leases a due task if there is one. `wait_ms` is the time until there is another, zero or less if now.
 *
 * The firm served longest ago goes first, with the oldest of its tasks that have taken the fewest steps. A task whose
 * payload has `can_wait` is taken only when no other is found.
 */
export function take_task(database: Database, { genres, busy_firms = [], served_firms = [] }: Search) {
  return database.as_owner(async (tx): Promise<{ task?: Task; wait_ms?: number }> => {
    const task = await tx.row<Task>(
      `update taches set lease_until = ${LEASE_END}, tries = tries + 1,
         crashes = crashes + (lease_until is not null)::integer
       where id = (
         select task.id from companies as firm, lateral (
           select id, payload ? 'can_wait' as can_wait, due_at from taches
           where company_id = firm.id and genre = any ($1)
             and (lease_until < now() or lease_until is null and due_at <= (select clock_timestamp()))
           order by payload ? 'can_wait', steps, due_at limit 1 for update skip locked
         ) as task
         where firm.id <> all ($2::uuid[])
         order by can_wait, array_position($3::uuid[], firm.id) nulls first, due_at limit 1
       )
       returning id, company_id, genre, run_id, payload, tries, failures, crashes, steps`,
      [genres, busy_firms, served_firms],
    );
    const next = await tx.one<{ wait_ms: number | null }>(
      `select 1000 * extract(epoch from min(task.due_at) - clock_timestamp())::float8 as wait_ms
       from companies as firm, lateral (
         select min(coalesce(lease_until, due_at)) as due_at from taches where company_id = firm.id and genre = any ($1)
       ) as task
       where firm.id <> all ($2::uuid[])`,
      [genres, task ? [...busy_firms, task.company_id] : busy_firms],
    );
    const wait_ms = next.wait_ms ?? undefined;
    const may_be_due = !task && wait_ms !== undefined && wait_ms > 0 && (await follow_clock(tx)) > 0;
    return { task, wait_ms: may_be_due ? 0 : wait_ms };
  });
}

/**
 * After the clock was set back, the times of the queue would keep everything waiting for just as long. They are set back
 * too, by no more than the clock was: the latest change of a task can't be later than the old time.
 */
const follow_clock = (tx: Transaction) =>
  tx.run(
    `update taches set due_at = due_at - ahead, lease_until = lease_until - ahead
     from (select max(updated_at) - clock_timestamp() as ahead from taches) as newest
     where id in (select id from taches where updated_at > clock_timestamp() for update skip locked)`,
  );

/** Throws `TaskLost` when the task is no longer this worker's. Otherwise nobody can take it before the commit. */
export async function renew_lease(tx: Transaction, { id, tries }: Task): Promise<void> {
  const renewed = await tx.run(`update taches set lease_until = ${LEASE_END} where ${IS_OWN}`, [id, tries]);
  if (renewed === 0) throw new TaskLost();
}

export const remove_task = (tx: Transaction, { id, tries }: Task) =>
  tx.run(`delete from taches where ${IS_OWN}`, [id, tries]);

/** It was due when it was taken, even if the clock was set back since. */
const STILL_DUE = 'lease_until = null, due_at = least(due_at, clock_timestamp())';

/** Puts a task back as if it had not been taken. */
export const release_task = (tx: Transaction, { id, tries }: Task) =>
  tx.run(`update taches set ${STILL_DUE}, tries = tries - 1 where ${IS_OWN}`, [id, tries]);

/** Puts a task back after a step. Its number of tries stays: this worker must not mistake a later try for its own. */
export const put_back_task = (tx: Transaction, { id, tries }: Task) =>
  tx.run(`update taches set ${STILL_DUE}, steps = steps + 1, failures = 0, crashes = 0 where ${IS_OWN}`, [id, tries]);

/** Puts a task back after a failure. */
export const postpone_task = (tx: Transaction, { id, tries }: Task, pause_ms: number, error: string) =>
  tx.run(
    `update taches
     set lease_until = null, failures = failures + 1, last_error = $4, due_at = clock_timestamp() + $3 * interval '1 ms'
     where ${IS_OWN}`,
    [id, tries, pause_ms, error],
  );
