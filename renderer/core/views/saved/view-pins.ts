/*
 * Turns a stored list of pins into the set of pinned ids, and a toggle into a new list. The set
 * starts from the default pins, and the entries then add to it or take from it. A toggle stores a
 * system view only when its pin departs from the default, so reading and toggling need the same
 * `default_pins`.
 */
import { is_list, is_record } from '../model/unknown-values.ts';

/** A pinned saved view, or a system view whose pin differs from its default. */
export type ViewPinEntry = { view_id: string } | { view_id: null; system_view_id: string; pinned: boolean };

export const SYSTEM_VIEW_PREFIX = 'system:';

export function system_view_id(resource_kind: string, slug: string): string {
  return `${SYSTEM_VIEW_PREFIX}${resource_kind}:${slug}`;
}

export function is_system_view_id(id: string): boolean {
  return id.startsWith(SYSTEM_VIEW_PREFIX);
}

/** Older versions stored a pin as the bare id of its view. Entries of any other shape are dropped. */
export function parse_view_pins(value: unknown): ViewPinEntry[] {
  return (is_list(value) ? value : []).flatMap((entry): ViewPinEntry[] => {
    if (typeof entry === 'string') return [{ view_id: entry }];
    if (!is_record(entry)) return [];
    const { view_id, system_view_id, pinned } = entry;
    if (typeof view_id === 'string') return [{ view_id }];
    // The null must be explicit: an object without a `view_id` is dropped, even if its other two
    // fields are valid.
    const is_system_pin = view_id === null && typeof system_view_id === 'string' && typeof pinned === 'boolean';
    return is_system_pin ? [{ view_id, system_view_id, pinned }] : [];
  });
}

export function pinned_view_ids(entries: readonly ViewPinEntry[], default_pins: readonly string[] = []): Set<string> {
  const ids = new Set(default_pins);
  for (const entry of entries) {
    if (entry.view_id !== null) ids.add(entry.view_id);
    else if (entry.pinned) ids.add(entry.system_view_id);
    else ids.delete(entry.system_view_id);
  }
  return ids;
}

export function toggle_pin_entries(
  entries: readonly ViewPinEntry[],
  id: string,
  pinned: boolean,
  default_pins: readonly string[] = [],
): ViewPinEntry[] {
  // Dropping the id's earlier entries first leaves at most one entry for it, even if the list held
  // duplicates.
  const others = entries.filter((entry) => (entry.view_id === null ? entry.system_view_id : entry.view_id) !== id);
  if (!is_system_view_id(id)) return pinned ? [...others, { view_id: id }] : others;
  // If the id is a default pin, unpinning compares false with true and adds an entry with `pinned:
  // false`; pinning it again compares true with true and leaves no entry.
  return pinned === default_pins.includes(id) ? others : [...others, { view_id: null, system_view_id: id, pinned }];
}
