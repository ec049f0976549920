import type { Work } from '../database/open.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { type FileAddress, type FilePlace, find_place, remove_original } from '../storage/originals.ts';
import { add_task, type Task, type TaskHandler } from './queue.ts';

/**
 * No transaction covers both a file and its row. So a file that may be left without a row always has a task of this
 * genre: from before it is stored until its row is committed, and from its document's purge until it is gone.
 */
export const FILE_REMOVAL = 'file_removal';

/** Far longer than any deposit takes. Also the pause while a store keeps refusing. */
const REMOVAL_DELAY_MS = 60 * 60_000;

/** Returns the id of the task. */
export const plan_removal = (
  tx: FirmTransaction,
  { backend_id, object_key }: FileAddress,
  delay_ms = REMOVAL_DELAY_MS,
) => add_task(tx, { genre: FILE_REMOVAL, payload: { backend_id, object_key }, delay_ms });

/** False when it is too late, because a worker has taken the task. */
export async function cancel_removal(tx: FirmTransaction, task_id: string): Promise<boolean> {
  return (await tx.run('delete from taches where id = $1 and tries = 0', [task_id])) > 0;
}

type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;

/** Does a planned removal at once, unless it was cancelled. After a failure the task stays, for the worker. */
export async function remove_now(backend: Backend, transact: Transact, task_id: string, place: FilePlace) {
  try {
    if (!(await transact((tx) => tx.row('select from taches where id = $1', [task_id])))) return;
    await remove_original(backend, place);
    await transact((tx) => cancel_removal(tx, task_id));
  } catch (error) {
    console.error(`removing ${place.object_key}, left to the worker: ${error}`);
  }
}

const address_of = ({ payload }: Task): FileAddress => ({
  backend_id: String(payload['backend_id']),
  object_key: String(payload['object_key']),
});

export const file_removal: TaskHandler = {
  async run({ task, backend, transact }) {
    const file = address_of(task);
    const place = await transact((tx) => find_place(tx, backend, file));
    if (place) await remove_original(backend, place);
    else console.error(`${file.object_key} stays in a store that is no longer the firm's`);
  },
  async give_up(tx, task) {
    await plan_removal(tx, address_of(task));
  },
};
