/*
 * Creates, edits, trashes and restores the rows of the firm's own tables, each as a JSON payload
 * checked against its table's columns. Each operation opens its change with `begin_change` before
 * it reads anything, and calls `audit_change` only when it has written. Reads and `returning`
 * clauses share `ROW_COLUMNS`, so a row has the same shape in every answer. Trashing and restoring
 * are one conditional update, `move_row`, told apart by the SQL value written in `deleted_at`.
 */
import { isDeepStrictEqual } from 'node:util';
import { utf8_length } from '#contract/kit/text-limits.ts';
import {
  NOTEBOOK_CREATE_ROW_CALL,
  NOTEBOOK_RESTORE_ROW_CALL,
  NOTEBOOK_ROW_BYTES_MAX,
  NOTEBOOK_TRASH_ROW_CALL,
  NOTEBOOK_UPDATE_ROW_CALL,
  type NotebookRow,
} from '#contract/notebook/rows.ts';
import { FIRM_ZONE } from '../../database/today.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { changed_since_made, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { check_quota, count_active_rows } from './limits.ts';
import { active_table, audit_change, begin_change, PROVENANCE_COLUMNS, provenance_values } from './own-schema.ts';
import { check_required, check_values, row_columns, without_empty } from './row-values.ts';

/** A row counts as trashed if it or its table is. */
export const ROW_COLUMNS = `id, table_id, heures_en_france(payload, '${FIRM_ZONE}') as payload, created_at, updated_at, coalesce(
    deleted_at, (select declared_tables.deleted_at from declared_tables where declared_tables.id = table_id)
  ) as deleted_at, ${PROVENANCE_COLUMNS}, updated_via, updated_credential`;

export const create_row = define_operation({
  ...NOTEBOOK_CREATE_ROW_CALL,
  rights: 'member',
}).run(async ({ request, identity, headers, tx }) => {
  const action = 'table_rows.create';
  await begin_change(tx, action);
  // The id comes from the caller and the headers, so a repeated request can find below the row
  // that its first attempt made.
  const id = creation_id({ identity, headers });
  const table = await active_table(tx, request.table_id);
  const columns = await row_columns(tx, table.id);
  check_values(request.payload, columns);
  check_required(request.payload, columns);
  // Cleaned before the comparison below, so that an empty field sent again does not look like a
  // correction.
  const payload = without_empty(request.payload);
  const made = await tx.row<NotebookRow>(`select ${ROW_COLUMNS} from table_rows where id = $1`, [id]);
  if (made) {
    // The comparison ignores the order of keys, which jsonb does not keep as sent. An identical
    // repeat writes nothing and leaves no second audit entry.
    if (made.deleted_at === null && isDeepStrictEqual(made.payload, payload)) return { status: 'created', row: made };
    // A correction replaces the whole payload, so it must not overwrite later work. Equal dates
    // mean that nobody has edited the row since it was made or last corrected this way.
    if (made.deleted_at !== null || made.updated_at !== made.created_at) throw changed_since_made();
    await audit_change(tx, 'table_rows.update', { table_id: table.id, row_id: id });
    // Its `created_at` moves on, so that only the work of others tells the two dates apart.
    const sql = `update table_rows set payload = $2, created_at = now() where id = $1 returning ${ROW_COLUMNS}`;
    return { status: 'created', row: await tx.one<NotebookRow>(sql, [id, payload]) };
  }

  // Counted only here: a repeat adds no row, and must still succeed when the table is full.
  check_quota('rows_per_table', await count_active_rows(tx, table.id));
  const row = await tx.insert<NotebookRow>(
    'table_rows',
    { id, table_id: table.id, payload, ...provenance_values(tx, request.source) },
    { returning: ROW_COLUMNS },
  );
  await audit_change(tx, action, { table_id: table.id, row_id: row.id });
  return { status: 'created', row };
});

/** Changes the given values only: the others stay as they are stored. An empty one clears its field. */
export const update_row = define_operation({
  ...NOTEBOOK_UPDATE_ROW_CALL,
  rights: 'member',
}).run(async ({ request, headers, tx }) => {
  const action = 'table_rows.update';
  await begin_change(tx, action);
  const row = await find_row(tx, request.row_id);
  // This date is also set when only the table is trashed, so rows of a trashed table cannot be
  // edited either.
  if (row.deleted_at !== null)
    throw refuse('refus_metier', 'Cette ligne est dans la corbeille : restaurez-la d’abord.');
  await check_replaced_members(headers, row.payload, request.set);
  const columns = await row_columns(tx, row.table_id);
  const payload = { ...row.payload, ...request.set };
  // Measured on the merged payload, since a small change can push a long row over the limit. The
  // limit is in bytes: "é" counts for two.
  if (utf8_length(JSON.stringify(payload)) > NOTEBOOK_ROW_BYTES_MAX) {
    throw refuse('refus_metier', 'Cette ligne deviendrait trop longue : raccourcissez ses textes.');
  }
  check_values(request.set, columns);
  // Required columns are checked only if this request names them. A row that already lacks another
  // required value can thus still be edited elsewhere.
  check_required(
    payload,
    columns.filter(({ code }) => code in request.set),
  );
  // `provenance_values` names its results for a creation. Here they go to the columns of the last
  // update, and the row's origin stays as it was.
  const { created_via: updated_via, created_credential: updated_credential } = provenance_values(tx);
  // The merge is done again by the database on the stored payload, because the one read above has
  // passed through `heures_en_france`. With a null `expected_updated_at` the date is not compared;
  // otherwise a row changed since then matches nothing and the request is refused.
  const updated = await tx.row<NotebookRow>(
    `update table_rows set payload = jsonb_strip_nulls(payload || $2::jsonb), updated_via = $3, updated_credential = $4
     where id = $1 and ($5::timestamptz is null or updated_at = $5) returning ${ROW_COLUMNS}`,
    [row.id, request.set, updated_via, updated_credential, request.expected_updated_at],
  );
  if (!updated) throw refuse('content_conflict', 'Cette ligne a changé entre-temps. Relisez-la avant de la modifier.');
  await audit_change(tx, action, { table_id: row.table_id, row_id: row.id });
  return { status: 'updated', row: updated };
});

export const trash_row = define_operation({
  ...NOTEBOOK_TRASH_ROW_CALL,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const row = await move_row(tx, 'table_rows.trash', request.row_id, 'now()');
  // `move_row` has already refused a missing row, so no result here means that the row was in the
  // trash before. It is read again for the answer.
  return row ? { status: 'trashed', row } : { status: 'unchanged', row: await find_row(tx, request.row_id) };
});

export const restore_row = define_operation({
  ...NOTEBOOK_RESTORE_ROW_CALL,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const row = await move_row(tx, 'table_rows.restore', request.row_id, 'null');
  return row ? { status: 'restored', row } : { status: 'unchanged', row: await find_row(tx, request.row_id) };
});

/** Moves a row into the trash or out of it. Does nothing when the row is there already. */
async function move_row(tx: FirmTransaction, action: string, row_id: string, deleted_at: 'now()' | 'null') {
  await begin_change(tx, action);
  const { table_id } = await find_row(tx, row_id);
  await active_table(tx, table_id);
  // The condition uses the row's own date, not its table's. For 'now()' the right side is true, so
  // only a row with a null date matches; for 'null' it is false, so only a trashed one does. A
  // second identical call therefore keeps the first date.
  const moved = await tx.row<NotebookRow>(
    `update table_rows set deleted_at = ${deleted_at}
     where id = $1 and (deleted_at is null) = (${deleted_at} is not null) returning ${ROW_COLUMNS}`,
    [row_id],
  );
  if (moved) await audit_change(tx, action, { table_id, row_id });
  return moved;
}

/**
 * Finds trashed rows too: callers that need an active one must look at `deleted_at`.
 */
async function find_row(tx: FirmTransaction, row_id: string): Promise<NotebookRow> {
  const row = await tx.row<NotebookRow>(`select ${ROW_COLUMNS} from table_rows where id = $1`, [row_id]);
  if (!row) throw refuse('not_found', 'Cette ligne n’existe plus.');
  return row;
}
