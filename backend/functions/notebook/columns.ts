import { FIELD_CODE } from '#contract/kit/text-patterns.ts';
import {
  NOTEBOOK_ADD_COLUMN_CALL,
  NOTEBOOK_DEPRECATE_COLUMN_CALL,
  NOTEBOOK_FIELD_TYPES,
  NOTEBOOK_RENAME_COLUMN_CALL,
  type NotebookAddColumnRequest,
  type NotebookColumn,
} from '#contract/notebook/schema.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { field_code } from './codes.ts';
import { check_quota, LIMITS } from './limits.ts';
import {
  active_table,
  audit_change,
  begin_change,
  mark_changed,
  provenance_values,
  read_column,
} from './own-schema.ts';

/** The definition of a column's values. Columns of several tables can share it. */
type Attribute = Pick<NotebookColumn, 'code' | 'label' | 'field_type' | 'cardinality' | 'value_list_id'> & {
  description: string | null;
};
type StoredAttribute = Attribute & { id: string };
type TableColumn = { attribute_id: string; code: string; position: number; is_live: boolean };

export const add_column = define_operation({
  ...NOTEBOOK_ADD_COLUMN_CALL,
  rights: 'member',
}).run(async ({ request, identity, headers, tx }) => {
  const action = 'notebook.add_column';
  await begin_change(tx, action);
  const table = await active_table(tx, request.table_id);
  const id = creation_id({ identity, headers });
  if (await tx.row('select from table_columns where id = $1', [id])) {
    return { status: 'created', column: await read_column(tx, id) };
  }
  const columns = await tx.rows<TableColumn>(
    `select attribute_id, code, position, deprecated_at is null as is_live
     from table_columns join types_attributs as attribute on attribute.id = attribute_id where table_id = $1`,
    [table.id],
  );
  const columns_used = columns.filter(({ is_live }) => is_live).length;
  const known = request.attribute_id ? await reused_attribute(tx, request.attribute_id, columns) : null;
  const attribute = known ?? (await new_attribute(tx, request, columns));
  const column = {
    is_required: request.is_required,
    new_attribute: known === null,
    position: request.position ?? Math.max(-1, ...columns.map(({ position }) => position)) + 1,
  };
  if (request.preview) {
    const { code, label, field_type, cardinality, value_list_id } = attribute;
    return {
      status: 'preview',
      table,
      column: { code, label, field_type, cardinality, value_list_id, ...column },
      quota: { columns_used, columns_limit: LIMITS.columns_per_table },
    };
  }
  check_quota('columns_per_table', columns_used);

  const provenance = provenance_values(tx, request.source);
  const attribute_id = known?.id ?? (await store_attribute(tx, attribute, provenance));
  await tx.run('update table_columns set position = position + 1 where table_id = $1 and position >= $2', [
    table.id,
    column.position,
  ]);
  const { position, is_required } = column;
  const added = await tx.insert(
    'table_columns',
    { id, table_id: table.id, attribute_id, position, is_required, new_attribute: known === null, ...provenance },
    {
      on_conflict: `(company_id, table_id, attribute_id) do update
        set deprecated_at = null, position = excluded.position, is_required = excluded.is_required`,
    },
  );
  await mark_changed(tx, table.id);
  await audit_change(tx, action, { table_id: table.id, column_id: added.id });
  return { status: 'created', column: await read_column(tx, added.id) };
});

/** Re-adding the attribute of a deprecated column restores that column with its values. */
async function reused_attribute(tx: FirmTransaction, id: string, columns: TableColumn[]): Promise<StoredAttribute> {
  const attribute = await tx.row<StoredAttribute & { sensible: boolean }>(
    `select id, code, label, description, type_champ as field_type, cardinalite as cardinality,
       referentiel_id as value_list_id, sensible from types_attributs where id = $1`,
    [id],
  );
  if (!attribute) throw refuse('not_found', 'Cet attribut n’existe pas.');
  const { code, label, field_type, sensible } = attribute;
  if (columns.some((column) => (column.attribute_id === id ? column.is_live : column.code === code))) {
    throw refuse('refus_metier', `Cette table a déjà une colonne « ${label} ».`);
  }
  const is_usable = !sensible && NOTEBOOK_FIELD_TYPES.some((type) => type === field_type);
  if (is_usable && FIELD_CODE.safeParse(code).success) return attribute;
  throw refuse('refus_metier', `L’attribut « ${label} » ne peut pas servir de colonne dans une table du cabinet.`);
}

async function new_attribute(
  tx: FirmTransaction,
  { label, field_type, cardinality, ...request }: NotebookAddColumnRequest,
  columns: TableColumn[],
): Promise<Attribute> {
  if (!label || !field_type) throw refuse('refus_metier', 'Une nouvelle colonne a besoin d’un nom et d’un type.');
  const value_list_id = request.value_list_id ?? null;
  if ((field_type === 'enum') !== (value_list_id !== null)) {
    throw refuse('refus_metier', 'Une liste de valeurs va avec une colonne de type sélecteur, et seulement avec elle.');
  }
  if (value_list_id && !(await tx.row('select id from lists_referentiels where id = $1', [value_list_id]))) {
    throw refuse('not_found', 'Cette liste de valeurs n’existe pas.');
  }
  const code = field_code(
    label,
    columns.map((column) => column.code),
  );
  return { code, label, field_type, cardinality, value_list_id, description: request.description || null };
}

async function store_attribute(tx: FirmTransaction, attribute: Attribute, provenance: Record<string, string | null>) {
  const { code, label, description, field_type, cardinality, value_list_id } = attribute;
  const stored = await tx.insert('types_attributs', {
    stockage: 'ligne',
    code,
    label,
    description,
    type_champ: field_type,
    cardinalite: cardinality,
    referentiel_id: value_list_id,
    ...provenance,
  });
  return stored.id;
}

/** The column's code is unchanged, so rows keep their values. */
export const rename_column = define_operation({
  ...NOTEBOOK_RENAME_COLUMN_CALL,
  rights: 'member',
}).run(async ({ request, headers, tx }) => {
  const action = 'notebook.rename_column';
  await begin_change(tx, action);
  const column = await read_column(tx, request.column_id);
  await check_replaced_members(headers, column, { label: request.label, description: request.description });
  await active_table(tx, column.table_id);
  const has_changed = await tx.run(
    `update types_attributs set label = $2, description = coalesce($3, description)
     where id = $1 and stockage = 'ligne' and company_id is not null`,
    [column.attribute_id, request.label, request.description],
  );
  if (!has_changed) {
    throw refuse(
      'refus_metier',
      `« ${column.label} » est un attribut de l’annuaire : il ne se renomme pas depuis une table.`,
    );
  }
  await mark_changed(tx, column.table_id);
  await audit_change(tx, action, { table_id: column.table_id, column_id: column.id });
  const { id, table_id, attribute_id, code, label, description } = await read_column(tx, column.id);
  return { status: 'renamed', column: { id, table_id, attribute_id, code, label, description } };
});

export const deprecate_column = define_operation({
  ...NOTEBOOK_DEPRECATE_COLUMN_CALL,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const action = 'notebook.deprecate_column';
  await begin_change(tx, action);
  const column = await read_column(tx, request.column_id);
  await active_table(tx, column.table_id);
  if (!request.confirmed) {
    throw refuse(
      'refus_metier',
      `Confirmez le retrait de la colonne « ${column.label} ». Ses valeurs restent dans les lignes.`,
    );
  }
  const retired = await tx.row<{ deprecated_at: string }>(
    'update table_columns set deprecated_at = now() where id = $1 and deprecated_at is null returning deprecated_at',
    [column.id],
  );
  if (!retired) return { status: 'unchanged', column_id: column.id };
  await mark_changed(tx, column.table_id);
  await audit_change(tx, action, { table_id: column.table_id, column_id: column.id });
  return { status: 'deprecated', column_id: column.id, deprecated_at: retired.deprecated_at };
});
