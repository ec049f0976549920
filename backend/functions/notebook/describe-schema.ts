import {
  NOTEBOOK_FIELD_TYPES,
  NOTEBOOK_SCHEMA_CALL,
  type NotebookListValue,
  type NotebookSchemaColumn,
  type NotebookTable,
  type NotebookValueList,
} from '#contract/notebook/schema.ts';
import { has_own_tables, OWN_TABLE_CLASSIFICATIONS } from '../../database/own-tables.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { LIMITS } from './limits.ts';
import { classification_types, PROVENANCE_COLUMNS, TABLE_COLUMNS } from './own-schema.ts';

export const describe_schema = define_operation({
  ...NOTEBOOK_SCHEMA_CALL,
  rights: 'member',
  action: 'notebook.describe_schema',
}).run(async ({ request, tx }) => {
  if (!(await has_own_tables(tx))) return { module_active: false, tables: [], trashed_tables: [], value_lists: [] };
  const with_classification = request.include_classification === true;
  const stored = await tx.rows<NotebookTable & { codes: string[] }>(
    `select ${TABLE_COLUMNS}, classification as codes from declared_tables
     where retired_at is null order by created_at, id`,
  );
  const columns = await read_columns(tx);
  return {
    module_active: true,
    ...(with_classification && { classification_types: [...OWN_TABLE_CLASSIFICATIONS] }),
    field_types: [...NOTEBOOK_FIELD_TYPES],
    table_kinds: ['simple'],
    limits: LIMITS,
    tables: stored
      .filter(({ deleted_at }) => deleted_at === null)
      .map(({ codes, ...table }) => ({
        ...table,
        ...(with_classification && { classification: classification_types(codes) }),
        columns: columns.get(table.id) ?? [],
      })),
    trashed_tables: stored
      .filter(({ deleted_at }) => deleted_at !== null)
      .map(({ id, code, label, deleted_at }) => ({ id, code, label, deleted_at })),
    value_lists: await read_value_lists(tx),
  };
});

/** By table, in their order. */
async function read_columns(tx: FirmTransaction): Promise<Map<string, NotebookSchemaColumn[]>> {
  const by_table = new Map<string, NotebookSchemaColumn[]>();
  const columns = await tx.rows<NotebookSchemaColumn & { table_id: string }>(
    `select col.id, table_id, attribute_id, attribute.code, attribute.label, attribute.description,
       type_champ as field_type, cardinalite as cardinality, referentiel_id as value_list_id, is_required, position,
       deprecated_at, attribute.stockage = 'ligne' as is_notebook_attribute,
       col.created_via, col.created_credential, col.source_kind, col.source_id
     from table_columns as col join types_attributs as attribute on attribute.id = attribute_id
     order by position, col.id`,
  );
  for (const { table_id, ...column } of columns) {
    const others = by_table.get(table_id);
    if (others) others.push(column);
    else by_table.set(table_id, [column]);
  }
  return by_table;
}

type SchemaList = NotebookValueList & { is_notebook_list: boolean };
type SchemaValue = Omit<NotebookListValue, 'value_list_id'>;

/** The lists that the firm has made, and those of the platform from which its columns take their values. */
async function read_value_lists(tx: FirmTransaction) {
  const lists = await tx.rows<SchemaList & { values: SchemaValue[] }>(
    `select id, code, label, description, company_id is not null as is_notebook_list, ${PROVENANCE_COLUMNS}, array(
       select jsonb_build_object('id', id, 'code', code, 'label', label, 'description', description,
         'position', ordre, 'is_active', actif)
       from lists_valeurs where referentiel_id = list.id order by ordre, label, id limit $1
     ) as values
     from lists_referentiels as list
     where company_id is not null or id in (
       select referentiel_id from types_attributs join table_columns on attribute_id = types_attributs.id
     )
     order by created_at, id`,
    [LIMITS.values_per_list + 1],
  );
  return lists.map(({ values, ...list }) => ({
    ...list,
    values_truncated: values.length > LIMITS.values_per_list,
    values: values.slice(0, LIMITS.values_per_list),
  }));
}
