import type { RowGroup } from '../model/row-groups.ts';
import type { Row } from '../model/types.ts';

const FLAT_GROUP_ID = '__zelu_flat__';

/** `size` counts the whole group, also what stands on other pages. */
export type GroupItem = { kind: 'group'; group: RowGroup<Row>; size: number; collapsed: boolean };

/** `display_index` counts rows only. A row may appear in several groups. */
export type RowItem = { kind: 'row'; row: Row; group_id: string; display_index: number };

export type DisplayItem = GroupItem | RowItem;

/** The lines of the grid under its header. */
export type DisplayList = {
  count: number;
  item_at(index: number): DisplayItem | undefined;
  /** In display order, without the rows of collapsed groups. */
  rows: readonly Row[];
};

/** Items are made on demand, so that a long list costs nothing until it is scrolled. */
export function flat_display(rows: readonly Row[]): DisplayList {
  return {
    count: rows.length,
    rows,
    item_at(index) {
      const row = rows[index];
      return row && { kind: 'row', row, group_id: FLAT_GROUP_ID, display_index: index };
    },
  };
}

/** The number of rows of each group, by its path. */
export function group_sizes(groups: readonly RowGroup<Row>[]): Map<string, number> {
  return new Map(groups.flatMap(({ path, rows, children }) => [[path, rows.length], ...group_sizes(children)]));
}

/** Without `sizes`, the groups are whole. */
export function grouped_display(
  groups: readonly RowGroup<Row>[],
  collapsed_paths: ReadonlySet<string>,
  sizes?: ReadonlyMap<string, number>,
): DisplayList {
  const items: DisplayItem[] = [];
  const rows: Row[] = [];
  const add = (group: RowGroup<Row>) => {
    const collapsed = collapsed_paths.has(group.path);
    items.push({ kind: 'group', group, size: sizes?.get(group.path) ?? group.rows.length, collapsed });
    if (collapsed) return;
    for (const child of group.children) add(child);
    if (group.children.length > 0) return;
    for (const row of group.rows) {
      items.push({ kind: 'row', row, group_id: group.path, display_index: rows.length });
      rows.push(row);
    }
  };
  for (const group of groups) add(group);
  return { count: items.length, rows, item_at: (index) => items[index] };
}

export function item_key(item: DisplayItem, row_id: (row: Row) => string): string {
  return item.kind === 'group' ? `en-tete:${item.group.path}` : `${row_key(row_id(item.row))}${item.group_id}`;
}

/** Whether a line shows this row. In groups, a row may have several lines. */
export const is_line_of = (line_key: string, row_id: string) => line_key.startsWith(row_key(row_id));

/** Quoted, or an id that holds a colon could pass for another one. */
const row_key = (row_id: string) => `rangee:${JSON.stringify(row_id)}:`;

/** A copy of the set without the member if it was there, with it otherwise. */
export function toggled(set: ReadonlySet<string>, member: string): ReadonlySet<string> {
  const copy = new Set(set);
  if (!copy.delete(member)) copy.add(member);
  return copy;
}

export type TableHeights = {
  grille: number;
  minimum_grille?: number;
  pied?: number;
  barre_horizontale?: number;
  barre_outils?: number;
};

/** The height that a table needs to show all its content. */
export function table_content_height(heights: TableHeights): number {
  const { grille, minimum_grille = 0, pied = 0, barre_horizontale = 0, barre_outils = 0 } = heights;
  return Math.max(grille, minimum_grille) + pied + barre_horizontale + barre_outils;
}
