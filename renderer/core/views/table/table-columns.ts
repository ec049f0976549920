import { normalize_column_layout, valid_layout_format } from '../model/column-layout.ts';
import { is_entity_table, is_field_unmerged, rule_forced_unmerged_keys } from '../model/family-columns.ts';
import { FIELD_FAMILIES, family_icon, field_family } from '../model/field-families.ts';
import type { ColumnLayoutItem, FieldDescriptor, FieldFamily, LayoutBlock } from '../model/types.ts';
import type { FamilyColumnEntry, InteractiveTableProps, TableColumnEntry } from './types.ts';

const GROUP_KEY_PREFIX = '__group_';

export type ColumnSettings = Pick<
  InteractiveTableProps,
  'column_layout' | 'typeDeTable' | 'expandedFieldFamilies' | 'unmergedFieldKeys' | 'colorRules'
>;

/** The displayed columns, in order. An expanded group has no column of its own: its members take its place. */
export function table_columns(
  visible: readonly FieldDescriptor[],
  settings: ColumnSettings,
  expanded_groups: ReadonlySet<string>,
): TableColumnEntry[] {
  if (settings.column_layout) return layout_columns(visible, settings.column_layout, expanded_groups);
  if (is_entity_table(settings.typeDeTable)) return merged_columns(visible, settings);
  return visible.map((descriptor) => ({ kind: 'field', descriptor }));
}

function merged_columns(visible: readonly FieldDescriptor[], settings: ColumnSettings): TableColumnEntry[] {
  const { expandedFieldFamilies = [], unmergedFieldKeys = [], colorRules = [] } = settings;
  const forced = rule_forced_unmerged_keys(visible, colorRules, true);
  const merged_into = (descriptor: FieldDescriptor) =>
    is_field_unmerged(descriptor, { expandedFieldFamilies, unmergedFieldKeys }, forced)
      ? null
      : field_family(descriptor);

  return visible.flatMap((descriptor): TableColumnEntry[] => {
    const family = merged_into(descriptor);
    if (!family) return [{ kind: 'field', descriptor }];
    const sources = visible.filter((member) => merged_into(member) === family);
    return sources[0] === descriptor ? [family_column(family, sources)] : [];
  });
}

function layout_columns(
  visible: readonly FieldDescriptor[],
  saved: readonly ColumnLayoutItem[],
  expanded_groups: ReadonlySet<string>,
): TableColumnEntry[] {
  const by_key = new Map(visible.map((descriptor) => [descriptor.key, descriptor]));
  return normalize_column_layout(saved, visible).layout.flatMap((item): TableColumnEntry[] => {
    if ('column' in item) {
      const descriptor = by_key.get(item.column);
      return descriptor ? [{ kind: 'field', descriptor, display_format: valid_layout_format(item.format) }] : [];
    }
    const sources = item.columns.flatMap((key) => by_key.get(key) ?? []);
    return block_columns(item, sources, expanded_groups);
  });
}

function block_columns(
  block: LayoutBlock,
  sources: readonly FieldDescriptor[],
  expanded_groups: ReadonlySet<string>,
): TableColumnEntry[] {
  const group = { key: GROUP_KEY_PREFIX + block.group, label: block.label };
  if (block.group === FIELD_FAMILIES.processes.groupe) return [family_column('processes', sources, group)];

  const display_format = valid_layout_format(block.format);
  if (!expanded_groups.has(group.key)) {
    const descriptor: FieldDescriptor = { ...group, type: 'text_array', editable: false };
    return [{ kind: 'group', descriptor, sources, display_format }];
  }
  return sources.map((descriptor, index) => ({
    kind: 'field',
    descriptor,
    display_format,
    expanded_from: { ...group, is_first: index === 0 },
  }));
}

function family_column(
  famille: FieldFamily,
  sources: readonly FieldDescriptor[],
  { key, label } = { key: FIELD_FAMILIES[famille].masterKey, label: FIELD_FAMILIES[famille].label },
): FamilyColumnEntry {
  const descriptor: FieldDescriptor = {
    key,
    label,
    type: 'text_array',
    editable: false,
    maitre: true,
    group: FIELD_FAMILIES[famille].groupe,
    icon: family_icon(famille),
  };
  return { kind: 'family', famille, descriptor, sources };
}

/** The fields that a column shows. */
export function column_members(column: TableColumnEntry): readonly FieldDescriptor[] {
  return column.kind === 'field' ? [column.descriptor] : column.sources;
}

/** How many leading columns are sticky when `pinned_fields` fields are pinned. */
export function sticky_count(columns: readonly TableColumnEntry[], pinned_fields = 1): number {
  let left = Number.isFinite(pinned_fields) ? Math.trunc(pinned_fields) : 1;
  let count = 0;
  for (const column of columns) {
    if (left <= 0) break;
    left -= column_members(column).length;
    count += 1;
  }
  return count;
}

/** The number of fields to pin so that the first `count` columns are sticky. */
export function pinned_field_count(columns: readonly TableColumnEntry[], count: number): number {
  return columns.slice(0, count).flatMap(column_members).length;
}

/** The key of the column that holds the elastic field; none while that field's group is expanded. */
export function elastic_column_key(columns: readonly TableColumnEntry[], field_key?: string): string | undefined {
  const column = columns.find((candidate) => column_members(candidate).some(({ key }) => key === field_key));
  return column?.kind === 'field' && column.expanded_from ? undefined : column?.descriptor.key;
}

/** How many buttons the row actions column makes room for; undefined when there is no such column. */
export function row_action_count(props: InteractiveTableProps): number | undefined {
  const { onOpenRow, opensTabs, onDeleteRow, onActiveRowChange, rowActions, rowActionsCount = 0 } = props;
  if (!onOpenRow && !onDeleteRow && !onActiveRowChange && !rowActions) return undefined;
  return (
    (onActiveRowChange ? 1 : 0) +
    (onOpenRow ? (opensTabs === false ? 1 : 2) : 0) +
    (onDeleteRow ? 1 : 0) +
    rowActionsCount
  );
}

/** The width of the row actions column, as a CSS length. */
export function row_actions_width(buttons: number): string {
  const count = Math.max(0, Math.trunc(buttons) || 0);
  const gaps = Math.max(0, count - 1);
  return `calc(${count} * var(--row-btn-size) + ${gaps} * var(--spacing-1) + 2 * var(--spacing-2))`;
}

/** The least width that sticky columns leave to the others. */
const MIN_SCROLLING_WIDTH = 120;

export type GridTrack = { width: number; grows: boolean };

/**
 * The style of the grid element. Rows and cells read its custom properties, so that a new width is applied without
 * rendering any row again. `area_width` is what the actions column leaves. A pinned column that would cover the whole
 * area scrolls like the others, or those behind it could never be seen.
 */
export function grid_style(
  tracks: readonly GridTrack[],
  sticky: number,
  actions_width: string | undefined,
  area_width = Number.POSITIVE_INFINITY,
): Record<string, string> {
  const template = tracks.map(({ width, grows }) => (grows ? `minmax(${width}px, 1fr)` : `${width}px`));
  if (actions_width) template.push(tracks.some(({ grows }) => grows) ? actions_width : `minmax(${actions_width}, 1fr)`);

  const style: Record<string, string> = { '--table-columns': template.join(' ') };
  let start = 0;
  for (const [index, { width }] of tracks.entries()) {
    const stays = index < sticky && start + width + MIN_SCROLLING_WIDTH <= area_width;
    if (index < sticky) style[`--table-start-${index}`] = stays ? `${start}px` : 'auto';
    start += width;
  }
  style.minWidth = actions_width ? `calc(${start}px + ${actions_width})` : `${start}px`;
  return style;
}

/** The style that keeps a cell of a sticky column in place; see `grid_style`. */
export function sticky_cell_style(index: number): { left: string } {
  return { left: `var(--table-start-${index})` };
}
