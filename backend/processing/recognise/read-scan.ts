import { limit_each } from '#contract/kit/in-turn.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { read_original } from '../../storage/originals.ts';
import { add_task, remove_task, type Task, type TaskHandler } from '../queue.ts';
import { DOCUMENT_RUN } from '../runs.ts';
import { recognise_pages } from './recognise-pages.ts';
import { save_page } from './saved-pages.ts';

/** The `genre` of the task that recognises the scanned pages of a run's document. The run goes on afterwards. */
export const SCAN_READING = 'scan_reading';

/** After so many pages, or this time, other scans get their turn, of this firm and of others. */
const PAGES_IN_A_TURN = 16;
const TURN_MS = 60_000;

/** Call it in the transaction that ends the run's own task. */
export async function ask_for_pages(tx: FirmTransaction, document_id: string, pages: number[], run_id: string) {
  await tx.run(
    `insert into pages_scannees (company_id, document_id, page) select $1, $2, unnest($3::integer[])
     on conflict do nothing`,
    [tx.identity.company_id, document_id, pages],
  );
  await add_task(tx, { genre: SCAN_READING, run_id });
}

/** One scan at a time: its pages are read side by side, by half of the processors. */
const in_turn = limit_each(1);

/** Each page is saved as soon as it is read, so a task that is taken up again reads only the others. */
export const scan_reading: TaskHandler = {
  run: (context) =>
    in_turn('scans', async () => {
      const { task, backend, transact, signal } = context;
      const { document_id, pages } = await transact((tx) => next_pages(tx, task));
      const original = pages.length > 0 && (await read_original(backend, transact, document_id));
      if (original) {
        await recognise_pages(original.bytes, pages, {
          signal,
          turn_ms: TURN_MS,
          on_page: (page, outcome) =>
            transact(async (tx) => {
              await save_page(tx, document_id, page, outcome);
              await context.note_progress(tx);
            }),
        });
      }
      await transact(async (tx) => {
        const has_more = original && (await next_pages(tx, task)).pages.length > 0;
        if (has_more) return context.give_way(tx);
        await remove_task(tx, task);
        await add_task(tx, { genre: DOCUMENT_RUN, run_id: task.run_id ?? undefined });
      });
    }),
  /** The document gets the text of its other pages. */
  async give_up(tx, task) {
    const { document_id } = await next_pages(tx, task);
    await tx.run(
      `update pages_scannees set lecture = '{"fault": "damaged"}' where document_id = $1 and lecture is null`,
      [document_id],
    );
    await add_task(tx, { genre: DOCUMENT_RUN, run_id: task.run_id ?? undefined });
  },
};

const next_pages = (tx: FirmTransaction, { run_id }: Task) =>
  tx.one<{ document_id: string; pages: number[] }>(
    `select row_id as document_id, array(
       select page from pages_scannees where document_id = row_id and lecture is null order by page limit ${PAGES_IN_A_TURN}
     ) as pages
     from process_runs where id = $1`,
    [run_id],
  );
