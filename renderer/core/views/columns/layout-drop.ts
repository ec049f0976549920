import { BLOCK_ID_PREFIX, type ColumnEntry, is_layout_block, layout_item_id } from '../model/column-layout.ts';
import { type LayoutDropPosition, move_in_column_layout } from '../model/column-moves.ts';
import { normalize_group_path } from '../model/group-paths.ts';
import type { ColumnFormat, ColumnLayoutItem } from '../model/types.ts';

/** Source and target are a column's key or a group's entry id. */
export type LayoutMove = { source: string; target: string; zone: LayoutDropPosition };

type Layout = readonly ColumnLayoutItem[];

/** The upper and lower parts of a row that place a column beside it rather than onto it. */
const BEFORE_ZONE_END = 0.3;
const AFTER_ZONE_START = 0.7;

export function is_group_id(id: string): boolean {
  return id.startsWith(BLOCK_ID_PREFIX);
}

/** The entry id of a layout item, as `layout_item_id` gives it for the item's entry. */
export function item_entry_id(item: ColumnLayoutItem): string {
  return is_layout_block(item) ? `${BLOCK_ID_PREFIX}${normalize_group_path(item.group)}` : item.column;
}

/** Whether the item is that column or group, or the group that holds that column. */
export function item_covers(item: ColumnLayoutItem, id: string | undefined): boolean {
  return item_entry_id(item) === id || (is_layout_block(item) && item.columns.some((key) => key === id));
}

/** `y` runs from 0 at the top of the target to 1 at its bottom. */
export function drop_zone(source: string, y: number): LayoutDropPosition {
  if (is_group_id(source)) return y < 0.5 ? 'before' : 'after';
  if (y < BEFORE_ZONE_END) return 'before';
  return y > AFTER_ZONE_START ? 'after' : 'center';
}

/** Null when nothing would change, or when the group holds the identity column or would land above it. */
export function move_group(layout: Layout, move: LayoutMove, identity_key?: string): ColumnLayoutItem[] | null {
  const { source, target, zone } = move;
  const index_of = (id: string) => layout.findIndex((item) => item_entry_id(item) === id);
  const identity = layout.findIndex((item) => item_covers(item, identity_key));
  if (index_of(source) === identity || index_of(target) < identity) return null;
  if (index_of(target) === identity && zone === 'before') return null;
  const moved = move_in_column_layout(layout, source, target, zone);
  return moved.some((item, index) => item !== layout[index]) ? moved : null;
}

/** A column dropped onto a standalone column forms a new group with it, named by `group_name`. */
export function move_column(
  layout: Layout,
  { source, target, zone }: LayoutMove,
  group_name: (number: number) => string,
): { layout: ColumnLayoutItem[]; new_group?: string } {
  const moved = move_in_column_layout(layout, source, target, zone);
  const is_onto_column = zone === 'center' && layout.some((item) => !is_layout_block(item) && item.column === target);
  const created = is_onto_column ? moved.filter(is_layout_block).find((item) => item_covers(item, target)) : undefined;
  if (!created) return { layout: moved };

  const label = group_name(layout.filter(is_layout_block).length + 1);
  return {
    layout: moved.map((item) => (item === created ? { ...created, label } : item)),
    new_group: normalize_group_path(created.group),
  };
}

/** The moves that an arrow key may mean for a grabbed item, the nearest first. */
export function arrow_moves(entries: readonly ColumnEntry[], source: string, key: string): LayoutMove[] {
  if (is_group_id(source)) {
    const ids = entries.map(layout_item_id);
    const index = ids.indexOf(source);
    const above = ids.slice(0, index).reverse();
    if (key === 'ArrowUp') return above.map((target) => ({ source, target, zone: 'before' }));
    return key === 'ArrowDown' ? ids.slice(index + 1).map((target) => ({ source, target, zone: 'after' })) : [];
  }

  if (key === 'ArrowLeft') return [{ source, target: '', zone: 'root' }];
  const ids = entries.flatMap((entry) => [
    layout_item_id(entry),
    ...(entry.kind === 'column' ? [] : entry.members.map((member) => member.key)),
  ]);
  const target = ids[ids.indexOf(source) + (key === 'ArrowUp' ? -1 : 1)];
  if (target === undefined) return [];
  if (key === 'ArrowRight') return [{ source, target, zone: 'center' }];
  return [{ source, target, zone: key === 'ArrowUp' ? 'before' : 'after' }];
}

/**
 * Sets the format in the stored layout, which may also name columns that are absent for now. The columns that it does
 * not list yet are added in their shown order when the format is for one of them.
 */
export function with_format(stored: Layout, shown: Layout, id: string, format: ColumnFormat): ColumnLayoutItem[] {
  const is_stored = (wanted: string) => stored.some((item) => item_covers(item, wanted));
  const complete = is_stored(id) ? stored : [...stored, ...shown.filter((item) => !is_stored(item_entry_id(item)))];
  return complete.map((item) => (item_covers(item, id) ? { ...item, format } : item));
}
