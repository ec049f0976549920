import { BLOCK_ID_PREFIX, format_member, is_layout_block } from './column-layout.ts';
import type { ColumnLayoutItem, LayoutColumn } from './types.ts';

/** "center" drops onto the target; "root" moves to the end of the top level. */
export type LayoutDropPosition = 'before' | 'after' | 'center' | 'root';

type Layout = readonly ColumnLayoutItem[];

/** Null when the move would leave the list, or touch an index below `lowest_index`. */
export function move_entry_by_offset<Item>(
  list: readonly Item[],
  source: number,
  offset: number,
  lowest_index = 0,
): Item[] | null {
  const target = source + offset;
  if (Math.min(source, target) < lowest_index || Math.max(source, target) >= list.length) return null;
  const moved = [...list];
  moved.splice(target, 0, ...moved.splice(source, 1));
  return moved;
}

export function move_key_after(order: readonly string[], key: string, target: string): string[] {
  if (key === target || !order.includes(key) || !order.includes(target)) return [...order];
  const others = order.filter((other) => other !== key);
  return others.toSpliced(others.indexOf(target) + 1, 0, key);
}

/** Ids are those of `layout_item_id`. A move that makes no sense returns an unchanged copy. */
export function move_in_column_layout(
  layout: Layout,
  source_id: string,
  target_id: string,
  position: LayoutDropPosition,
): ColumnLayoutItem[] {
  const move = source_id.startsWith(BLOCK_ID_PREFIX) ? move_block : move_column;
  return move(layout, source_id, target_id, position) ?? [...layout];
}

/** Blocks do not nest, so a block moves only beside another top-level item. */
function move_block(layout: Layout, source_id: string, target_id: string, position: LayoutDropPosition) {
  if (position !== 'before' && position !== 'after') return null;
  const block = layout.find((item) => item_id(item) === source_id);
  const others = layout.filter((item) => item !== block);
  const index = others.findIndex((item) => item_id(item) === target_id);
  return block && index !== -1 ? insert_beside(others, index, position, block) : null;
}

function move_column(layout: Layout, key: string, target_id: string, position: LayoutDropPosition) {
  const holder = layout.find((item) => holds(item, key));
  if (!holder || (key === target_id && position !== 'root')) return null;
  const moved: LayoutColumn = { column: key, ...format_member(holder.format) };
  const others = layout.flatMap((item) => (item === holder ? without_column(item, key) : item));
  if (position === 'root') return [...others, moved];

  const index = others.findIndex(
    (item) => holds(item, target_id) || (is_layout_block(item) && [item.group, item_id(item)].includes(target_id)),
  );
  const target = others[index];
  if (!target) return null;

  if (position === 'center') {
    const block = is_layout_block(target) ? target : new_block(others, target);
    return others.with(index, { ...block, columns: [...block.columns, key] });
  }
  if (is_layout_block(target) && holds(target, target_id)) {
    const columns = insert_beside(target.columns, target.columns.indexOf(target_id), position, key);
    return others.with(index, { ...target, columns });
  }
  return insert_beside(others, index, position, moved);
}

function new_block(layout: Layout, { column, format }: LayoutColumn) {
  // An earlier block may still have this column's name, and a block with a repeated id would be dropped.
  let group = `group_${column}`;
  while (layout.some((item) => is_layout_block(item) && item.group === group)) group += '_';
  return { group, label: column, columns: [column], ...format_member(format) };
}

function item_id(item: ColumnLayoutItem): string {
  return is_layout_block(item) ? `${BLOCK_ID_PREFIX}${item.group}` : item.column;
}

function holds(item: ColumnLayoutItem, key: string): boolean {
  return is_layout_block(item) ? item.columns.includes(key) : item.column === key;
}

function without_column(item: ColumnLayoutItem, key: string): ColumnLayoutItem[] {
  if (!is_layout_block(item)) return [];
  const columns = item.columns.filter((column) => column !== key);
  return columns.length > 0 ? [{ ...item, columns }] : [];
}

function insert_beside<Item>(list: readonly Item[], index: number, side: 'before' | 'after', item: Item): Item[] {
  return list.toSpliced(side === 'before' ? index : index + 1, 0, item);
}
