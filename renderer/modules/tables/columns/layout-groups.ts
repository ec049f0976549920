import { process_state_key } from '#renderer/core/processes/process-states.ts';
import type { ColumnVisibility, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { leaf_processes_for_table } from '#renderer/manifest/registries/processes.ts';
import type { DeclaredLayoutItem, LayoutGroup } from '#renderer/manifest/types/table.ts';

const RELATION_COLUMN_KEY = /^relation_(table|type)_/;

type Keys = readonly string[];

export function relation_column_keys(descriptors: readonly FieldDescriptor[], with_options_only = false): string[] {
  const keys = descriptors
    .filter(({ dynamicOptions, dynamicOptionsFor }) => !with_options_only || dynamicOptions || dynamicOptionsFor)
    .map(({ key }) => key)
    .filter((key) => RELATION_COLUMN_KEY.test(key));
  return [...new Set(keys)];
}

/** The columns that its `source` adds to a declared group. */
export function group_source_columns(source: LayoutGroup['source'], table_id: string, relation_keys: Keys): Keys {
  if (source === 'applicable_relations') return relation_keys;
  return source === 'declared_processes' ? leaf_processes_for_table(table_id).map(process_state_key) : [];
}

/**
 * Applies what the declared groups say to a view: the default visibility of their source columns where the view says
 * nothing, and separate columns for unmerged groups until the user has folded a family.
 */
export function apply_group_visibility(
  layout: readonly DeclaredLayoutItem[] | undefined,
  relation_keys: Keys,
  visibility: ColumnVisibility,
  unmerged_keys: Keys,
  table_id: string,
  is_user_view = false,
  force_unmerged = true,
): { columnVisibility: ColumnVisibility; unmergedFieldKeys: string[] } {
  const columnVisibility = { ...visibility };
  const unmerged = new Set(unmerged_keys);
  for (const item of layout ?? []) {
    if (!('group' in item)) continue;
    const source_columns = group_source_columns(item.source, table_id, relation_keys);
    if (item.default_visible !== undefined) {
      for (const key of source_columns) columnVisibility[key] ??= item.default_visible;
    }
    if (item.merged === false && !is_user_view && force_unmerged) {
      for (const key of [...item.columns, ...source_columns]) unmerged.add(key);
    }
  }
  return { columnVisibility, unmergedFieldKeys: [...unmerged] };
}
