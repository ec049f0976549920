import type { FirmTransaction } from '../../database/transaction.ts';
import { Refusal } from '../../http/refusals.ts';
import type { Task, TaskContext, TaskHandler } from '../queue.ts';

const site_of = (task: Task) => String(task.payload['site_id']);

export async function has_site_task(tx: FirmTransaction, genre: string, site_id: string): Promise<boolean> {
  const task = await tx.row(`select from taches where genre = $1 and payload ->> 'site_id' = $2`, [genre, site_id]);
  return task !== undefined;
}

/**
 * The handler of a task that reads from outside for the site of its payload. Why it failed is kept in a column of the
 * site until it next succeeds. A refusal that trying again can't change, such as a wrong password, ends it at once.
 */
export function site_task(
  error_column: 'refresh_error' | 'gsc_error',
  work: (context: TaskContext, site_id: string) => Promise<void>,
): TaskHandler {
  async function note(tx: FirmTransaction, task: Task, sentence: string | null) {
    await tx.run(`update seo_sites set ${error_column} = $2 where id = $1`, [site_of(task), sentence]);
  }
  return {
    async run(context) {
      let sentence: string | null = null;
      try {
        await work(context, site_of(context.task));
      } catch (error) {
        if (!(error instanceof Refusal) || error.status >= 500) throw error;
        sentence = error.message;
      }
      await context.transact((tx) => note(tx, context.task, sentence));
    },
    give_up: (tx, task, error) =>
      note(tx, task, error instanceof Refusal ? error.message : 'La lecture a échoué côté serveur.'),
  };
}
