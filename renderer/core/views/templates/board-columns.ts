import { group_by } from '#contract/kit/lists.ts';
import { EMPTY_VALUE_KEY } from '../charts/chart-data.ts';
import { field_value } from '../model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';

export type BoardColumn = { id: string; label: string; rows: readonly Row[] };

/** The id of the column or lane that a row's value names. */
export function pivot_value_key(pivot: FieldDescriptor, row: Row): string {
  const value = field_value(pivot, row);
  return value === null ? EMPTY_VALUE_KEY : value_text(value);
}

/** One column per declared value, or per value found when the field declares none; the other rows share a last one. */
export function board_columns(rows: readonly Row[], pivot: FieldDescriptor, empty_label: string): BoardColumn[] {
  const declared = pivot.enumValues && new Map(pivot.enumValues.map(({ value, label }) => [value, label]));
  const buckets = group_by(rows, (row) => {
    const key = pivot_value_key(pivot, row);
    return !declared || declared.has(key) ? key : EMPTY_VALUE_KEY;
  });
  const ids = declared ? [...declared.keys()] : [...buckets.keys()].sort(new Intl.Collator().compare);
  const columns = ids
    .filter((id) => id !== EMPTY_VALUE_KEY)
    .map((id) => ({ id, label: declared?.get(id) ?? id, rows: buckets.get(id) ?? [] }));
  const without = buckets.get(EMPTY_VALUE_KEY);
  return without ? [...columns, { id: EMPTY_VALUE_KEY, label: empty_label, rows: without }] : columns;
}
