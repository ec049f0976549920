import type { FirmTransaction } from '../database/transaction.ts';
import { queue_events } from '../processing/queue.ts';
import { DOCUMENT_RUN } from '../processing/runs.ts';

/** A task of this genre stays in the queue: no worker knows it. */
const HELD_RUN = 'demonstration_run';

/** Called in the transaction that has queued the run, so that no worker begins it. */
export const hold_run = (tx: FirmTransaction, run_id: string) =>
  tx.run('update taches set genre = $2 where run_id = $1', [run_id, HELD_RUN]);

export async function release_runs(tx: FirmTransaction): Promise<void> {
  await tx.run('update taches set genre = $2 where genre = $1', [HELD_RUN, DOCUMENT_RUN]);
  tx.after_commit(() => queue_events.emit('added', tx.identity.company_id, DOCUMENT_RUN));
}
