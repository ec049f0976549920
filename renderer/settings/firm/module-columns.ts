import { process_state_columns } from '#renderer/core/processes/process-states.ts';
import { panel_view_descriptors } from '#renderer/core/records/slots/panel-view-fields.ts';
import { normalize_column_layout } from '#renderer/core/views/model/column-layout.ts';
import { visible_fields } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import type { ModuleColumnsDraft } from '#renderer/modules/tables/columns/default-layouts.ts';
import { apply_group_visibility, relation_column_keys } from '#renderer/modules/tables/columns/layout-groups.ts';
import { declared_layout_entries } from '#renderer/modules/tables/sql/declared-layout.ts';
import { with_relation_columns } from '#renderer/modules/tables/sql/sql-columns.ts';

export function sql_table_descriptors(
  table: TableDeclaration,
  locale: string,
  relation_columns: readonly FieldDescriptor[],
): readonly FieldDescriptor[] {
  const declared = panel_view_descriptors(table, locale);
  const processes = process_state_columns(table.id, table.disposition_colonnes?.layout);
  return with_relation_columns([...declared, ...processes], relation_columns);
}

/** The columns that a table shows as long as the firm has saved no default of its own. */
export function module_default_columns(
  table: Pick<TableDeclaration, 'id' | 'disposition_colonnes' | 'vue_par_defaut' | 'champs_sql'>,
  descriptors: readonly FieldDescriptor[],
): ModuleColumnsDraft {
  const { layout = [], relation_mode = 'entity_type' } = table.disposition_colonnes ?? {};
  const listed = table.vue_par_defaut?.colonnes;
  const columns = visible_fields(descriptors);
  const relation_keys = relation_column_keys(descriptors);
  // The list speaks of the declared columns only: the tables show the others unless they are hidden by default.
  const is_declared = (key: string) => table.champs_sql?.some((field) => field.key === key);
  const is_shown = ({ key, defaultHidden }: FieldDescriptor) =>
    listed?.includes(key) || ((!listed || !is_declared(key)) && !defaultHidden);

  // A group's default visibility only applies to the columns that the declaration does not name.
  const named = new Set([
    ...layout.flatMap((item) => ('group' in item ? item.columns : item.column)),
    ...(listed ?? []),
  ]);
  const base = Object.fromEntries(columns.filter(({ key }) => named.has(key)).map((one) => [one.key, is_shown(one)]));
  const { columnVisibility } = apply_group_visibility(layout, relation_keys, base, [], table.id);
  return {
    column_layout: normalize_column_layout(declared_layout_entries(table, relation_keys), descriptors).layout,
    columnVisibility: Object.fromEntries(columns.map((one) => [one.key, columnVisibility[one.key] ?? is_shown(one)])),
    relation_mode,
  };
}
