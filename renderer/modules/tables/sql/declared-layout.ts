import { is_layout_block } from '#renderer/core/views/model/column-layout.ts';
import { FIELD_FAMILIES } from '#renderer/core/views/model/field-families.ts';
import type { ColumnLayoutItem, FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { TableDeclaration } from '#renderer/manifest/types/table.ts';
import { apply_group_visibility, group_source_columns } from '../columns/layout-groups.ts';

type Table = Pick<TableDeclaration, 'id' | 'disposition_colonnes' | 'vue_par_defaut'>;
type Layout = readonly ColumnLayoutItem[];

/** Applies the visibility and the folding that the table declares for its groups of columns. */
export function with_declared_groups(
  config: ViewConfig,
  { id, disposition_colonnes }: Table,
  relation_keys: readonly string[],
  own_folding: boolean,
): ViewConfig {
  const { columnVisibility, unmergedFieldKeys } = config;
  const layout = disposition_colonnes?.layout;
  return {
    ...config,
    ...apply_group_visibility(layout, relation_keys, columnVisibility, unmergedFieldKeys, id, own_folding),
  };
}

/** The table's declared layout in the form that a view stores. */
export function declared_layout_entries(table: Table, relation_keys: readonly string[]): Layout {
  return (table.disposition_colonnes?.layout ?? []).flatMap((item): Layout => {
    if (!('group' in item)) return [item];
    const { group, format } = item;
    const columns = [...new Set([...item.columns, ...group_source_columns(item.source, table.id, relation_keys)])];
    if (item.merged === false) return columns.map((column) => ({ column, format }));
    return [{ group, label: localized(item.labels), columns, format }];
  });
}

const is_group = (name: string) => (item: ColumnLayoutItem) => is_layout_block(item) && item.group === name;

/**
 * Such a layout adds nothing to the merging of families that the table does by itself, unless it also gives a column a
 * form of its own: that column then stands apart from its family.
 */
export function has_only_family_groups(layout: Layout): boolean {
  if (layout.some((item) => !is_layout_block(item) && item.format)) return false;
  const groups = layout.filter(is_layout_block);
  const families = Object.values(FIELD_FAMILIES);
  return groups.length > 0 && groups.every(({ group }) => families.some(({ groupe }) => groupe === group));
}

/** Adds the declared group of process columns to a layout that was saved without it, after the classification. */
export function with_processes_group(
  layout: Layout,
  declared: Layout,
  table: Table,
  descriptors: readonly FieldDescriptor[],
): Layout {
  const is_processes = is_group(FIELD_FAMILIES.processes.groupe);
  const processes = declared.find(is_processes);
  if (!processes || layout.some(is_processes)) return layout;

  const { groupe } = FIELD_FAMILIES.classification;
  const classification = layout.findIndex(is_group(groupe));
  if (classification !== -1) return layout.toSpliced(classification + 1, 0, processes);

  const order = table.vue_par_defaut?.colonnes ?? [];
  const last = Math.max(0, ...descriptors.filter(({ group }) => group === groupe).map(({ key }) => order.indexOf(key)));
  const next = layout.findIndex((item) => !is_layout_block(item) && order.indexOf(item.column) > last);
  return layout.toSpliced(next === -1 ? layout.length : next, 0, processes);
}
