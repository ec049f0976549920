/*
 * Looks for names close to a planned one, and creates or renames the firm's tables. Creating and
 * renaming follow the same path: compute the result and its matches, stop there for a preview,
 * stop with a warning if a match has not been acknowledged, and only then write and audit. A
 * client is thus expected to send the request again with the keys of the matches that its user
 * accepted.
 */
import {
  NOTEBOOK_CREATE_TABLE_CALL,
  NOTEBOOK_DUPLICATES_CALL,
  NOTEBOOK_RENAME_TABLE_CALL,
  type NotebookTable,
} from '#contract/notebook/schema.ts';
import { OWN_TABLES_MODULE } from '../../database/own-tables.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { table_code } from './codes.ts';
import { check_quota, count_rows, LIMITS } from './limits.ts';
import {
  active_table,
  audit_change,
  begin_change,
  classification_types,
  provenance_values,
  TABLE_COLUMNS,
} from './own-schema.ts';
import { type AskedName, find_similar_names, has_unseen_match, matches_of_label } from './similar-names.ts';

export const check_duplicates = define_operation({
  ...NOTEBOOK_DUPLICATES_CALL,
  rights: 'member',
  action: 'notebook.check_duplicates',
}).run(async ({ request, identity, headers, tx }) => {
  // Each text remembers the field it came from, so that a match can be shown beside the right
  // input. Empty texts are dropped before the search.
  const asked: AskedName[] = [
    { input_field: 'label', input_value: request.label },
    { input_field: 'code', input_value: request.code ?? '' },
    ...request.synonyms.map((synonym) => ({ input_field: 'synonyms', input_value: synonym })),
  ];
  return find_similar_names(
    tx,
    asked.filter(({ input_value }) => input_value !== ''),
    // A table that the same form has made already is no other one.
    request.exclude_table_id ?? creation_id({ identity, headers }),
  );
});

export const create_table = define_operation({
  ...NOTEBOOK_CREATE_TABLE_CALL,
  rights: 'member',
}).run(async ({ request, identity, headers, tx }) => {
  const id = creation_id({ identity, headers });
  const action = 'notebook.create_table';
  await begin_change(tx, action);
  if (request.table_kind !== 'simple') {
    throw refuse('refus_metier', 'Les tables d’entités ne sont pas disponibles.');
  }
  const { label, description, icon = null } = request;
  const types = classification_types(request.classification_types);
  const classification = request.include_classification ? { classification: types } : {};
  // Trashed tables are included: they can be restored, and their codes must still be free of
  // clashes then.
  const codes = await tx.rows<{ code: string }>('select code from declared_tables');
  const code = table_code(
    label,
    codes.map((table) => table.code),
  );
  // The id is passed to leave out the table that an earlier attempt of this request made, which
  // would otherwise match its own label.
  const matches = await matches_of_label(tx, label, id);
  const tables_used = await count_rows(tx, 'declared_tables where deleted_at is null');

  // Comes before the warning and the quota check, so a preview shows the matches and the places
  // used even when creation would be refused.
  if (request.preview) {
    const table = { code, label, description, icon, table_kind: 'simple' as const, ...classification };
    return { status: 'preview', table, matches, quota: { tables_used, tables_limit: LIMITS.tables } };
  }
  // One match missing from the list is enough to stop. With matches "table:a" and "module:b" and
  // only "table:a" acknowledged, the warning is returned with both.
  if (has_unseen_match(matches, request.acknowledged_matches)) return { status: 'duplicate_warning', matches };

  const values = { label, description, icon, classification: request.classification_types };
  // When the table of this request exists already, its texts are corrected and the work ends here.
  // The code is not among the values, so it stays the one first given, even if the label differs
  // now.
  const made = await corrected_row<NotebookTable>(tx, 'declared_tables', id, values, TABLE_COLUMNS);
  if (made) return { status: 'created', table: { ...made, ...classification }, matches };

  // `tables_used` was counted before the insert, so it does not include the new table.
  check_quota('tables', tables_used);
  const table = await tx.insert<NotebookTable>(
    'declared_tables',
    {
      id,
      code,
      owner_module: OWN_TABLES_MODULE,
      ...values,
      ...provenance_values(tx, request.source),
    },
    { returning: TABLE_COLUMNS },
  );
  await audit_change(tx, action, { table_id: table.id });
  return { status: 'created', table: { ...table, ...classification }, matches };
});

/** The table's code is unchanged: rows, views and assistants refer to it. */
export const rename_table = define_operation({
  ...NOTEBOOK_RENAME_TABLE_CALL,
  rights: 'member',
}).run(async ({ request, headers, tx }) => {
  const action = 'notebook.rename_table';
  await begin_change(tx, action);
  const table = await active_table(tx, request.table_id);
  const { label, description, icon } = request;
  // Receives the values as requested, before missing ones are filled in from the stored table.
  await check_replaced_members(headers, table, { label, description, icon });
  const matches = await matches_of_label(tx, request.label, table.id);
  // A description or icon that is null or left out keeps its stored value. An empty string is not
  // null and does replace it.
  const named = {
    ...table,
    label: request.label,
    description: request.description ?? table.description,
    icon: request.icon ?? table.icon,
  };
  if (request.preview) return { status: 'preview', table: named, matches };
  if (has_unseen_match(matches, request.acknowledged_matches)) return { status: 'duplicate_warning', matches };

  // The version goes up by one in the same statement, so a rename is never stored without it.
  const renamed = await tx.row<NotebookTable>(
    `update declared_tables set label = $2, description = $3, icon = $4, schema_version = schema_version + 1
     where id = $1 returning ${TABLE_COLUMNS}`,
    [table.id, named.label, named.description, named.icon],
  );
  await audit_change(tx, action, { table_id: table.id });
  return { status: 'renamed', table: renamed ?? named, matches };
});
