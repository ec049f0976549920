/*
 * Orders rows by one or more sorts and words the summary of those sorts. A value is read from the
 * row, converted according to its field type, and reduced to a number, a text or null for empty.
 * `row_comparator` compares those values directly, while `sort_rows` first turns each sort into an
 * array of numbers, using ranks for texts, and compares only numbers. Both must give the same
 * order, so a change to the rule for empty values has to be made in both.
 */
import { translate } from '#renderer/i18n/translate.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { parse_instant } from './calendar-days.ts';
import { parse_date_precision } from './date-precision.ts';
import {
  find_field,
  has_enum_values,
  has_several_values,
  is_masked_field,
  visible_fields,
} from './field-descriptor.ts';
import { compared_value, enum_label_reader, same_row, stored_text } from './field-text.ts';
import { compare_french, french_ranks } from './french-order.ts';
import type { FieldDescriptor, Row, RowAccessor, SortSpec, SortValue } from './types.ts';
import { is_list, parse_finite_number, value_text } from './unknown-values.ts';

export type { SortSpec };

type ActiveSort = { descriptor: FieldDescriptor; desc: boolean };
/**
 * `values` are the ones the ranks were computed from, kept to tell whether the ranks still hold.
 */
type RankedValues = { values: readonly SortValue[]; ranks: Uint32Array };

export const MAX_SORTS = 20;

export const SORTABLE_TYPES: readonly FieldType[] = [
  'text',
  'text_multiline',
  'text_array',
  'enum',
  'number',
  'boolean',
  'date',
  'date_precision',
  'timestamp',
  'adresse',
  'identifiant',
  'role',
  'provenance',
  'statut',
];

const SORT_VALUES_BY_TYPE: Partial<Record<FieldType, (value: unknown) => SortValue>> = {
  date_precision: (value) => parse_instant(parse_date_precision(value)?.date),
  date: parse_instant,
  timestamp: parse_instant,
  number: parse_finite_number,
  // Only `true` itself counts as 1; the text "true" sorts with false. Null does not reach this
  // point.
  boolean: (value) => (value === true ? 1 : 0),
  text_array: (value) => (is_list(value) ? value.map((item) => value_text(item)).join(', ') : null),
};

/** By list of rows and field key: the rank of each text, kept for the next sort of that list. */
const ranks_by_list = new WeakMap<readonly unknown[], Map<string, RankedValues>>();

export function sortable_fields(descriptors: readonly FieldDescriptor[]): FieldDescriptor[] {
  // A delegated reader makes a field sortable whatever its type, but `sortable: false` still rules
  // it out.
  return visible_fields(descriptors).filter(
    ({ sortable, lectureGlobale, type }) => sortable !== false && (lectureGlobale || SORTABLE_TYPES.includes(type)),
  );
}

/** Null for an empty, unreadable or masked value. */
export function sort_value(row: Row, descriptor: FieldDescriptor): SortValue {
  return sort_value_reader(descriptor)(row);
}

/** Ascending, with empty values last. */
export function compare_rows_by_field(a: Row, b: Row, descriptor: FieldDescriptor): number {
  const read = sort_value_reader(descriptor);
  return compare_values(read(a), read(b));
}

/** Compares two rows. To sort a list, `sort_rows` gives the same order much faster. */
export function row_comparator(
  sorts: readonly SortSpec[],
  descriptors: readonly FieldDescriptor[],
): (a: Row, b: Row) => number {
  const levels = active_sorts(sorts, descriptors).map((sort) => ({
    ...sort,
    read: sort_value_reader(sort.descriptor),
  }));
  return (a, b) => {
    for (const { descriptor, desc, read } of levels) {
      const [left, right] = [read(a), read(b)];
      const order = compare_values(left, right);
      if (order === 0) continue;
      // A descending sort reverses the whole order, empty values included, so they come first.
      // This flag exempts them from the reversal.
      const keeps_empty_last = descriptor.videsEnDernier === true && (left === null || right === null);
      return desc && !keeps_empty_last ? -order : order;
    }
    return 0;
  };
}

/** A stable sort into a new list; the list itself when no sort applies. */
export function sort_rows<Item>(
  rows: readonly Item[],
  descriptors: readonly FieldDescriptor[],
  sorts: readonly SortSpec[],
  row_of: RowAccessor<Item> = same_row,
): readonly Item[] {
  // Each row is read once per sort here, not at each comparison.
  const levels = active_sorts(sorts, descriptors).map((sort) => numeric_keys(rows, sort, row_of));
  if (levels.length === 0) return rows;

  const entries = rows.map((item, index) => ({ item, index }));
  entries.sort((a, b) => {
    for (const keys of levels) {
      const left = keys[a.index] ?? 0;
      const right = keys[b.index] ?? 0;
      // Compared, not subtracted: empty values are infinite, and Infinity - Infinity would give
      // NaN.
      if (left !== right) return left < right ? -1 : 1;
    }
    return 0;
  });
  return entries.map((entry) => entry.item);
}

/** "Trié : Nom ↑ +2"; null when no sort names a field of the list. */
export function sort_summary_label(sorts: readonly SortSpec[], descriptors: readonly FieldDescriptor[]): string | null {
  // Counts known sorts, not active ones, so a sort whose delegated reader is still computing is
  // already announced.
  const [first, ...others] = known_sorts(sorts, descriptors);
  if (!first) return null;
  return translate('core.sort_model.sorted_by', {
    label: first.descriptor.label || first.descriptor.key,
    arrow: first.desc ? '↓' : '↑',
    extra: others.length > 0 ? ` +${others.length}` : '',
  });
}

function known_sorts(sorts: readonly SortSpec[], descriptors: readonly FieldDescriptor[]): ActiveSort[] {
  return sorts.flatMap(({ key, desc }) => {
    const descriptor = find_field(descriptors, key);
    return descriptor ? { descriptor, desc } : [];
  });
}

function active_sorts(sorts: readonly SortSpec[], descriptors: readonly FieldDescriptor[]): ActiveSort[] {
  return known_sorts(sorts, descriptors).filter(
    ({ descriptor: { sortable, lectureGlobale } }) =>
      sortable !== false && (!lectureGlobale || lectureGlobale.etat({ type: 'tri' }).statut === 'pret'),
  );
}

function sort_value_reader(descriptor: FieldDescriptor): (row: Row) => SortValue {
  const reader = descriptor.lectureGlobale;
  // A masked field skips its reader and goes through `compared_value` like the others.
  if (reader && !is_masked_field(descriptor)) return (row) => reader.cleDeTri(row) ?? null;

  const convert =
    descriptor.type === 'enum' || has_enum_values(descriptor)
      ? enum_label_reader(descriptor)
      : (SORT_VALUES_BY_TYPE[descriptor.type] ?? ((value: unknown) => stored_text(descriptor, value)));
  return (row) => {
    const held = compared_value(descriptor, row);
    // A field with several values sorts by its first one; an empty list counts as empty.
    const value = has_several_values(descriptor) && is_list(held) ? (held[0] ?? null) : held;
    const converted = value === null ? null : convert(value);
    return converted === '' ? null : converted;
  };
}

function compare_values(a: SortValue, b: SortValue): number {
  // With only `a` null this gives 1 and with only `b` null -1, so empty values go last; two nulls
  // are equal.
  if (a === null || b === null) return Number(a === null) - Number(b === null);
  return typeof a === 'number' && typeof b === 'number' ? a - b : compare_french(String(a), String(b));
}

/** One number per row, whose ascending order is the order that this sort asks for. */
function numeric_keys<Item>(
  rows: readonly Item[],
  { descriptor, desc }: ActiveSort,
  row_of: RowAccessor<Item>,
): Float64Array {
  const read = sort_value_reader(descriptor);
  const values = rows.map((item) => read(row_of(item)));
  // A single text among the values is enough to rank them all as text, so that the keys share one
  // scale.
  const ranks = values.some((value) => typeof value === 'string') ? text_ranks(rows, descriptor.key, values) : null;
  // Descending keys are negated, so 10, null, 9 becomes -10, -Infinity, -9 and sorts as null, 10,
  // 9. With `videsEnDernier` the empty key is Infinity and null goes last.
  const empty = desc && descriptor.videsEnDernier !== true ? -Infinity : Infinity;
  return new Float64Array(values.length).map((_, index) => {
    const value = values[index];
    // Tested before the ranks are read, because an empty value is ranked too, as an empty text.
    if (value === null) return empty;
    const key = Number(ranks ? ranks[index] : value);
    return desc ? -key : key;
  });
}

function text_ranks(rows: readonly unknown[], key: string, values: readonly SortValue[]): Uint32Array {
  const by_field = ranks_by_list.get(rows) ?? new Map<string, RankedValues>();
  const kept = by_field.get(key);
  // The values of one list can change: labels follow the language, and a delegated reader its latest answer.
  if (kept && values.every((value, index) => value === kept.values[index])) return kept.ranks;

  // Null is ranked as an empty text only to keep the indexes aligned with the rows.
  const ranks = french_ranks(values.map((value) => String(value ?? '')));
  // The ranks belong to this very list object: a new list with the same rows is ranked afresh, and
  // the entry can be collected along with its list.
  ranks_by_list.set(rows, by_field.set(key, { values, ranks }));
  return ranks;
}
