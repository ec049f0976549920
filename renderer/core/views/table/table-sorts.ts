import { is_date_type } from '../model/field-types.ts';
import type { FieldDescriptor, SortSpec } from '../model/types.ts';

export function usable_sorts(sorts: readonly SortSpec[], descriptors: readonly FieldDescriptor[]): SortSpec[] {
  return sorts.filter((sort) => descriptors.some(({ key, sortable }) => key === sort.key && sortable !== false));
}

/** A click on a header goes through the first direction (newest first for dates), the other one, then no sort. */
export function cycled_sorts(
  sorts: readonly SortSpec[],
  descriptor: FieldDescriptor,
  keep_others: boolean,
): SortSpec[] {
  const { key } = descriptor;
  const first_desc = is_date_type(descriptor.type);
  const kept = keep_others ? sorts : sorts.filter((sort) => sort.key === key);
  if (!kept.some((sort) => sort.key === key)) return [...kept, { key, desc: first_desc }];
  return kept.flatMap((sort) => {
    if (sort.key !== key) return sort;
    return sort.desc === first_desc ? { key, desc: !first_desc } : [];
  });
}
