import { visible_fields } from './field-descriptor.ts';
import { normalize_group_path } from './group-paths.ts';
import type { ColumnFormat, ColumnLayoutItem, FieldDescriptor, FieldFamily, LayoutBlock } from './types.ts';
import { is_one_of } from './unknown-values.ts';

/** One line of the Columns panel: a column, a block made by the user, or a merged family. */
export type ColumnEntry =
  | { kind: 'column'; descriptor: FieldDescriptor }
  | { kind: 'group'; group: string; label: string; members: readonly FieldDescriptor[] }
  | { kind: 'folder'; family: FieldFamily; members: readonly FieldDescriptor[] };

export type NormalizedLayout = { layout: ColumnLayoutItem[]; removed_keys: string[] };

/** The most columns that a view stores anything about. */
export const MAX_STORED_COLUMNS = 500;

export const BLOCK_ID_PREFIX = 'group:';

export function is_layout_block(item: ColumnLayoutItem): item is LayoutBlock {
  return !('column' in item);
}

export function valid_layout_format(value: unknown): ColumnFormat | undefined {
  return is_one_of(['default', 'chips', 'text'] as const, value) ? value : undefined;
}

/** To be spread into a layout item: its `format` member, or nothing when the value is not a format. */
export function format_member(value: unknown): { format?: ColumnFormat } {
  const format = valid_layout_format(value);
  return format ? { format } : {};
}

/** The saved keys that still exist, then the keys that the saved order does not name. */
export function merge_key_order(saved: readonly string[], existing: readonly string[]): string[] {
  const known = new Set(existing);
  return [...new Set([...saved.filter((key) => known.has(key)), ...existing])];
}

/** The first descriptor names the row, so it stays first whatever the order says. */
export function order_columns(descriptors: readonly FieldDescriptor[], order: readonly string[]): FieldDescriptor[] {
  const [first, ...others] = descriptors;
  if (!first) return [];
  const by_key = index_by_key(others);
  return [first, ...merge_key_order(order, [...by_key.keys()]).flatMap((key) => by_key.get(key) ?? [])];
}

/** Places every visible column exactly once, and reports the columns and blocks that had to be dropped. */
export function normalize_column_layout(
  saved: readonly ColumnLayoutItem[],
  descriptors: readonly FieldDescriptor[],
): NormalizedLayout {
  const unplaced = new Set(visible_fields(descriptors).map(({ key }) => key));
  const block_ids = new Set<string>();
  const removed = new Set<string>();
  const layout: ColumnLayoutItem[] = [];

  function place(key: string): boolean {
    const placed = unplaced.delete(key);
    if (!placed) removed.add(key);
    return placed;
  }

  for (const item of saved.slice(0, MAX_STORED_COLUMNS)) {
    if (!is_layout_block(item)) {
      if (place(item.column)) layout.push({ column: item.column, ...format_member(item.format) });
      continue;
    }
    const group = normalize_group_path(item.group);
    if (block_ids.has(group)) {
      removed.add(group);
      continue;
    }
    block_ids.add(group);
    const columns = item.columns.filter(place);
    if (columns.length > 0) layout.push({ group, label: item.label, columns, ...format_member(item.format) });
  }
  for (const column of unplaced) layout.push({ column });
  return { layout, removed_keys: [...removed] };
}

export function resolve_column_layout_entries(
  saved: readonly ColumnLayoutItem[],
  descriptors: readonly FieldDescriptor[],
): ColumnEntry[] {
  const by_key = index_by_key(descriptors);
  return normalize_column_layout(saved, descriptors).layout.flatMap((item): ColumnEntry | [] => {
    if (is_layout_block(item)) {
      const members = item.columns.flatMap((key) => by_key.get(key) ?? []);
      return { kind: 'group', group: item.group, label: item.label, members };
    }
    const descriptor = by_key.get(item.column);
    return descriptor ? { kind: 'column', descriptor } : [];
  });
}

export function layout_item_id(entry: ColumnEntry): string {
  switch (entry.kind) {
    case 'column':
      return entry.descriptor.key;
    case 'group':
      return `${BLOCK_ID_PREFIX}${entry.group}`;
    case 'folder':
      return `folder:${entry.family}`;
  }
}

export function entry_column_keys(entries: readonly ColumnEntry[]): string[] {
  return entries.flatMap((entry) => (entry.kind === 'column' ? entry.descriptor : entry.members)).map(({ key }) => key);
}

function index_by_key(descriptors: readonly FieldDescriptor[]): Map<string, FieldDescriptor> {
  return new Map(descriptors.map((descriptor) => [descriptor.key, descriptor]));
}
