import { normalise_search_text } from '#renderer/ui/option-search.ts';
import type { ColumnEntry } from '../model/column-layout.ts';
import { FIELD_FAMILIES } from '../model/field-families.ts';
import { field_top_group, has_improvised_group } from '../model/field-groups.ts';
import type { FieldDescriptor } from '../model/types.ts';

/** A group of the layout, or the folder of a field family. */
export type BlockEntry = Exclude<ColumnEntry, { kind: 'column' }>;

/** The panel has a search field above this number of columns. */
export const COLUMN_SEARCH_THRESHOLD = 10;

/** Ignores case and accents. A blank search matches every label. */
export function matches_search_text(label: string, search: string): boolean {
  return normalise_search_text(label).includes(normalise_search_text(search.trim()));
}

export function entry_label(entry: ColumnEntry): string {
  switch (entry.kind) {
    case 'column':
      return entry.descriptor.label;
    case 'group':
      return entry.label;
    case 'folder':
      return FIELD_FAMILIES[entry.family].label;
  }
}

export function entry_columns(entry: ColumnEntry): readonly FieldDescriptor[] {
  return entry.kind === 'column' ? [entry.descriptor] : entry.members;
}

export function entry_holds(entry: ColumnEntry, key: string | undefined): boolean {
  return entry_columns(entry).some((column) => column.key === key);
}

/** A block whose own name matches stays whole; any other keeps only its matching members. */
export function search_entries(entries: readonly ColumnEntry[], search: string): ColumnEntry[] {
  return entries.flatMap((entry) => {
    if (matches_search_text(entry_label(entry), search)) return entry;
    if (entry.kind === 'column') return [];
    const members = entry.members.filter(({ label }) => matches_search_text(label, search));
    return members.length > 0 ? { ...entry, members } : [];
  });
}

/** The panel never changes the visibility of a locked column. */
export function is_locked_column(column: FieldDescriptor, identity_key: string | undefined): boolean {
  return column.key === identity_key || column.non_masquable === true;
}

export function has_relation_column(entries: readonly ColumnEntry[]): boolean {
  return entries
    .flatMap(entry_columns)
    .some((column) => !has_improvised_group(column) && field_top_group(column) === 'relations');
}
