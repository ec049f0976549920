import {
  NotebookRestoreTableRequest,
  NotebookRestoreTableResponse,
  type NotebookTable,
  NotebookTrashTableRequest,
  NotebookTrashTableResponse,
} from '#contract/notebook/schema.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { count_living_rows, count_rows, hold_quota } from './limits.ts';
import { begin_gesture, journal_gesture, TABLE_COLUMNS } from './own-schema.ts';

/** The rows go along without being touched: marking thousands of them would hold everybody up. */
export const trash_table = define_operation({
  path: 'notebook/trash-table',
  request: NotebookTrashTableRequest,
  response: NotebookTrashTableResponse,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const action = 'notebook.trash_table';
  await begin_gesture(tx, action);
  const table = await find_table(tx, request.table_id);
  if (!request.confirmed) {
    throw refuse('refus_metier', `Confirmez la mise à la corbeille de la table « ${table.label} » et de ses lignes.`);
  }
  if (table.deleted_at !== null) return { status: 'trashed', table, rows_trashed: 0 };
  hold_quota('trashed_tables', await count_rows(tx, 'declared_tables where deleted_at is not null'));

  const trashed = await set_trashed(tx, table.id, 'now()');
  await journal_gesture(tx, action, { table_id: table.id });
  return { status: 'trashed', table: trashed, rows_trashed: await count_living_rows(tx, table.id) };
});

export const restore_table = define_operation({
  path: 'notebook/restore-table',
  request: NotebookRestoreTableRequest,
  response: NotebookRestoreTableResponse,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const action = 'notebook.restore_table';
  await begin_gesture(tx, action);
  const table = await find_table(tx, request.table_id);
  if (table.deleted_at === null) return { status: 'restored', table, rows_restored: 0 };
  hold_quota('tables', await count_rows(tx, 'declared_tables where deleted_at is null'));

  const restored = await set_trashed(tx, table.id, 'null');
  await journal_gesture(tx, action, { table_id: table.id });
  return { status: 'restored', table: restored, rows_restored: await count_living_rows(tx, table.id) };
});

async function find_table(tx: FirmTransaction, table_id: string): Promise<NotebookTable> {
  const table = await tx.row<NotebookTable>(`select ${TABLE_COLUMNS} from declared_tables where id = $1`, [table_id]);
  if (!table) throw refuse('not_found', 'Cette table n’existe plus.');
  return table;
}

async function set_trashed(tx: FirmTransaction, table_id: string, moment: 'now()' | 'null'): Promise<NotebookTable> {
  await tx.run(`update declared_tables set deleted_at = ${moment} where id = $1`, [table_id]);
  return find_table(tx, table_id);
}
