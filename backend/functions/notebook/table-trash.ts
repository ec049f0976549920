/*
 * Moves a whole table into the trash and back by setting or clearing `deleted_at` on its
 * `declared_tables` record alone. Both operations look the table up, answer at once with a count
 * of zero if it is already where it should go, and otherwise check a quota, write and audit. Rows
 * trashed one by one keep their own date, so restoring the table does not bring them back.
 */
import {
  NOTEBOOK_RESTORE_TABLE_CALL,
  NOTEBOOK_TRASH_TABLE_CALL,
  type NotebookTable,
} from '#contract/notebook/schema.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_quota, count_active_rows, count_rows } from './limits.ts';
import { audit_change, begin_change, TABLE_COLUMNS } from './own-schema.ts';

/** The rows are not updated: marking thousands of them would block other writers. */
export const trash_table = define_operation({
  ...NOTEBOOK_TRASH_TABLE_CALL,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const action = 'notebook.trash_table';
  await begin_change(tx, action);
  const table = await find_table(tx, request.table_id);
  // Checked after the lookup, so that the message can name the table.
  if (!request.confirmed) {
    throw refuse('refus_metier', `Confirmez la mise à la corbeille de la table « ${table.label} » et de ses lignes.`);
  }
  if (table.deleted_at !== null) return { status: 'trashed', table, rows_trashed: 0 };
  // The trash has its own quota, counted before this table joins it.
  check_quota('trashed_tables', await count_rows(tx, 'declared_tables where deleted_at is not null'));

  const trashed = await set_trashed(tx, table.id, 'now()');
  await audit_change(tx, action, { table_id: table.id });
  return { status: 'trashed', table: trashed, rows_trashed: await count_active_rows(tx, table.id) };
});

export const restore_table = define_operation({
  ...NOTEBOOK_RESTORE_TABLE_CALL,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const action = 'notebook.restore_table';
  await begin_change(tx, action);
  const table = await find_table(tx, request.table_id);
  if (table.deleted_at === null) return { status: 'restored', table, rows_restored: 0 };
  // A restored table takes a place among the active ones again, so it meets the same quota as a
  // new one.
  check_quota('tables', await count_rows(tx, 'declared_tables where deleted_at is null'));

  const restored = await set_trashed(tx, table.id, 'null');
  await audit_change(tx, action, { table_id: table.id });
  return { status: 'restored', table: restored, rows_restored: await count_active_rows(tx, table.id) };
});

async function find_table(tx: FirmTransaction, table_id: string): Promise<NotebookTable> {
  const table = await tx.row<NotebookTable>(`select ${TABLE_COLUMNS} from declared_tables where id = $1`, [table_id]);
  if (!table) throw refuse('not_found', 'Cette table n’existe plus.');
  return table;
}

/**
 * `moment` is written into the SQL as it stands, which its type limits to two fixed words. The
 * table is read again to return its new state.
 */
async function set_trashed(tx: FirmTransaction, table_id: string, moment: 'now()' | 'null'): Promise<NotebookTable> {
  await tx.run(`update declared_tables set deleted_at = ${moment} where id = $1`, [table_id]);
  return find_table(tx, table_id);
}
