import type { RevectorisationProgress } from '#contract/ai/process-models.ts';
import type { FirmTransaction } from '../database/transaction.ts';
import { ProviderError } from '../providers/provider-error.ts';
import { resoudre_modele } from '../providers/resolve-model.ts';
import { LEXICAL_SPACE, vector_space } from '../providers/vector-space.ts';
import { add_task, remove_task, type TaskHandler } from './queue.ts';
import { planned_processes } from './run-plan.ts';
import { open_run } from './runs.ts';

/** The `genre` of the task that queues the next page once the one before it has ended. */
export const REVECTORISATION = 'revectorisation';

/** How long that task waits when runs of its page are pausing before another try. */
const WAIT_MS = 5000;

/** The pages follow the documents' ids, so that a document that fails is passed, not tried for ever. */
type Progress = { space: string; page_size: number; after: string; run_ids: string[] };

const FIRST_ID = '00000000-0000-0000-0000-000000000000';
const LEFT_BEHIND = `from documents
  where id > $2 and deleted_at is null and status not in ('pending', 'processing')
    and exists (select from documents_chunks where document_id = documents.id and embedding_version is distinct from $1)`;

/**
 * Starts, or starts again, to move the library to the space of the effective model. The first page is queued at once,
 * the others one after the other, so that deposits get their turn. Passages keep their former vectors until then.
 */
export async function start_revectorisation(tx: FirmTransaction, page_size: number): Promise<RevectorisationProgress> {
  const { choix, effective } = await resoudre_modele(tx, 'embeddings', 'embeddings');
  if (choix && !effective) throw new ProviderError('no_key');
  const space = effective ? vector_space(effective.model) : LEXICAL_SPACE;
  await tx.run('delete from taches where genre = $1', [REVECTORISATION]);
  const enfiles = await queue_page(tx, { space, page_size, after: FIRST_ID });
  const left = `select count(*)::integer as restants ${LEFT_BEHIND}`;
  const { restants } = await tx.one<{ restants: number }>(left, [space, FIRST_ID]);
  return { enfiles, restants, echecs: 0, version_cible: space };
}

async function queue_page(
  tx: FirmTransaction,
  { space, page_size, after }: Omit<Progress, 'run_ids'>,
): Promise<number> {
  const page = await tx.rows<{ id: string }>(`select id ${LEFT_BEHIND} order by id limit $3`, [
    space,
    after,
    page_size,
  ]);
  const run_ids: string[] = [];
  for (const { id } of page) run_ids.push(await open_run(tx, id, { processes: planned_processes(['embeddings']) }));
  const last = page.at(-1);
  if (last) await add_task(tx, { genre: REVECTORISATION, payload: { space, page_size, after: last.id, run_ids } });
  return page.length;
}

/** Stops when the model has changed, or when no document of a page got through: the settings then offer to resume. */
export const revectorisation: TaskHandler = {
  run: ({ task, transact }) =>
    transact(async (tx) => {
      const progress = task.payload as Progress;
      await remove_task(tx, task);
      const runs = await tx.rows<{ status: string }>('select status from process_runs where id = any ($1)', [
        progress.run_ids,
      ]);
      if (runs.some(({ status }) => status === 'pending' || status === 'running')) {
        await add_task(tx, { genre: REVECTORISATION, payload: progress, delay_ms: WAIT_MS });
        return;
      }
      const { effective } = await resoudre_modele(tx, 'embeddings', 'embeddings');
      const space = effective ? vector_space(effective.model) : LEXICAL_SPACE;
      if (space === progress.space && runs.some(({ status }) => status === 'success')) await queue_page(tx, progress);
    }),
  give_up: async () => {},
};
