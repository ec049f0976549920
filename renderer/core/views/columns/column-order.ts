import { type ColumnEntry, layout_item_id } from '../model/column-layout.ts';
import { move_entry_by_offset } from '../model/column-moves.ts';
import type { FieldFamily } from '../model/types.ts';
import { entry_holds } from './column-catalogue.ts';

type Entries = readonly ColumnEntry[];

/** Null when the member would leave its folder. */
export function move_folder_member(entries: Entries, family: FieldFamily, key: string, offset: number): Entries | null {
  const index = entries.findIndex((entry) => entry.kind === 'folder' && entry.family === family);
  const folder = entries[index];
  if (folder?.kind !== 'folder') return null;
  const from = folder.members.findIndex((member) => member.key === key);
  const members = move_entry_by_offset(folder.members, from, offset);
  return members && entries.with(index, { ...folder, members });
}

/**
 * Puts a dragged row beside the row under the pointer. A member stays inside its folder; any other row goes around
 * folders. Null when the target is not a place for it.
 */
export function place_entry(entries: Entries, source: string, target: string, before: boolean): Entries | null {
  const index_of = (id: string) => entries.findIndex((entry) => layout_item_id(entry) === id || entry_holds(entry, id));
  const from = index_of(source);
  const to = index_of(target);
  const [moved, beside] = [entries[from], entries[to]];
  if (!moved || !beside) return null;

  if (moved.kind === 'folder' && entry_holds(moved, source)) {
    const keys = moved.members.map(({ key }) => key);
    if (!keys.includes(target) || source === target) return null;
    const offset = offset_beside(keys.indexOf(source), keys.indexOf(target), before);
    return move_folder_member(entries, moved.family, source, offset);
  }
  if (from === to) return null;
  const is_past_first_member = beside.kind === 'folder' && beside.members.findIndex(({ key }) => key === target) > 0;
  return move_entry_by_offset(entries, from, offset_beside(from, to, before && !is_past_first_member));
}

function offset_beside(from: number, target: number, before: boolean): number {
  const target_without_source = target > from ? target - 1 : target;
  return target_without_source + (before ? 0 : 1) - from;
}

/**
 * Whether these columns are among the sticky ones, and the count that toggles that. Pinning also pins the columns
 * before them; unpinning also frees those after them. Undefined when none of them is shown.
 */
export function pin_range(
  visible_order: readonly string[],
  keys: readonly string[],
  sticky_count: number,
): { frozen: boolean; toggled_count: number } | undefined {
  const positions = keys.map((key) => visible_order.indexOf(key)).filter((position) => position !== -1);
  if (positions.length === 0) return undefined;
  const last = Math.max(...positions);
  const frozen = last < sticky_count;
  return { frozen, toggled_count: frozen ? Math.min(...positions) : last + 1 };
}
