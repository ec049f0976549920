/*
 * Resolves what the documentation module needs to know about the documents and dossiers tables
 * from the manifest: their ids, natures, column keys and the field that links them. The constants
 * are computed once, on import, and the lookups declared below end in `single`, so a missing or
 * ambiguous entry throws while the module loads. The constants call functions declared further
 * down, which works only because function declarations are hoisted; as `const` arrows they would
 * fail here.
 */
import { relation_table_key } from '#renderer/core/records/relations/relation-cells.ts';
import { MANIFEST_TABLES, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { sql_table_by_regime } from '#renderer/manifest/table-lookups.ts';
import type { SqlTableDeclaration } from '#renderer/manifest/types/table.ts';

export const DOCUMENTATION_MODULE_ID = 'documentation';

export const DOCUMENTS_SQL_TABLE = sql_table_by_regime('documents');
export const DOSSIERS_SQL_TABLE = sql_table_by_regime('dossiers');
export const DOCUMENTS_TABLE_ID = DOCUMENTS_SQL_TABLE.id;
export const DOSSIERS_TABLE_ID = DOSSIERS_SQL_TABLE.id;
export const DOCUMENT_NATURE = table_nature(DOCUMENTS_SQL_TABLE);
export const DOSSIER_NATURE = table_nature(DOSSIERS_SQL_TABLE);

/** The column of a document's matters. */
export const MATTERS_RELATION_KEY = relation_table_key(DOSSIERS_TABLE_ID);
export const MATTERS_ASSOCIATION_FIELD = matters_association_of(DOCUMENTS_SQL_TABLE, DOSSIERS_TABLE_ID);

/**
 * Columns are found by their label key, so a column may change its key without a change here, as
 * long as its label key stays unique in the table.
 */
export const DOCUMENT_FIELD_KEYS = {
  title: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.title'),
  description: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.description'),
  tags: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.tags'),
  document_date: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.document_date'),
  status: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.status'),
  created_at: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.created_at'),
  categories_primary: sql_key_by_label(DOCUMENTS_SQL_TABLE, 'documentation.document_fields.categories'),
};

/** The tables that a relation of a document can point into. */
export const RELATION_TABLES = MANIFEST_TABLES.filter(table_has_natures).map(({ id, label, natures }) => ({
  id,
  label: label ?? id,
  natures: natures ?? [],
}));

/**
 * A table that declares no natures throws just like one that declares two.
 */
export function table_nature({ id, natures = [] }: SqlTableDeclaration): string {
  return single(natures, `Nature absente ou ambiguë pour ${id}`);
}

export function relations_group_of({ id, disposition_colonnes }: SqlTableDeclaration): string {
  // Layout items without a group, or filled from another source, yield an empty array, which
  // `flatMap` drops.
  const groups = (disposition_colonnes?.layout ?? []).flatMap((item) =>
    'group' in item && item.source === 'applicable_relations' ? [item.group] : [],
  );
  return single(groups, `Groupe Relations absent ou ambigu : ${id}`);
}

/**
 * A field qualifies only if it points at the given table and also has an association source under
 * its own key. The result is a copy with that source added, so the manifest stays unchanged.
 */
export function matters_association_of(table: SqlTableDeclaration, matters_table_id: string) {
  const fields = table.champs_sql.flatMap((field) => {
    const association_source = table.sources_association?.[field.key];
    if (field.source_field !== matters_table_id || !association_source) return [];
    return [{ ...field, source_field: matters_table_id, association_source }];
  });
  return single(fields, `Association SQL absente ou ambiguë : ${table.id}/${matters_table_id}`);
}

export function sql_key_by_label({ id, champs_sql }: SqlTableDeclaration, label_key: string): string {
  const fields = champs_sql.filter((field) => field.label_key === label_key);
  return single(fields, `Champ SQL absent ou ambigu : ${id}/${label_key}`).key;
}

/**
 * Accepts exactly one item: `['a']` gives `'a'`, while `[]` leaves `item` undefined and `['a',
 * 'b']` leaves one in `others`, and both throw.
 */
function single<Item>([item, ...others]: readonly Item[], fault: string): Item {
  if (item === undefined || others.length > 0) throw new Error(fault);
  return item;
}
