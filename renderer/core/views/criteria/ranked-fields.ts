import { find_field } from '../model/field-descriptor.ts';
import { sort_direction_labels, type_badge_label } from '../model/field-types.ts';
import type { FieldDescriptor } from '../model/types.ts';

type Keyed = { key: string };

/** The sorts or groupings whose field is a candidate. The others are dropped by the first edit. */
export function active_criteria<Item extends Keyed>(
  items: readonly Item[],
  candidates: readonly FieldDescriptor[],
): Item[] {
  return items.filter(({ key }) => find_field(candidates, key));
}

/** The fields that no line uses, and the field of the line that asks. */
export function free_fields(
  candidates: readonly FieldDescriptor[],
  used: readonly Keyed[],
  own_key?: string,
): FieldDescriptor[] {
  return candidates.filter(({ key }) => key === own_key || !used.some((item) => item.key === key));
}

/** "nombre · 0 → 9". */
export function field_type_hint({ type }: FieldDescriptor): string {
  return `${type_badge_label(type)} · ${sort_direction_labels(type).asc}`;
}

/** Null, which stands for the default interval, unless the text is a number of at least 1. */
export function parse_group_interval(text: string): number | null {
  const interval = Math.floor(Number(text));
  return Number.isFinite(interval) && interval >= 1 ? interval : null;
}
