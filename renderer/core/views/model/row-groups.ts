/*
 * Splits rows into labelled groups by the value of a field, either as one flat list or as a tree
 * with one level per rule. A rule is first turned into a `Grouping` suited to the type of its
 * field; `grouper` then collects the rows under their keys, and asks for the order and the labels
 * once all keys of that list are known. The tree applies the same prepared groupers again to the
 * rows of each parent group.
 */
import { translate } from '#renderer/i18n/translate.ts';
import { on_local_clock } from './calendar-days.ts';
import { has_several_values } from './field-descriptor.ts';
import { compared_value, enum_label_reader, same_row, stored_text } from './field-text.ts';
import {
  boolean_group_key,
  type DayLabel,
  date_group_key,
  type GroupKey,
  number_group_key,
  relation_group_key,
} from './group-keys.ts';
import { intl_locales } from './locale-formats.ts';
import type { EnumOption, FieldDescriptor, GroupGrain, RowAccessor } from './types.ts';
import { is_list, value_text } from './unknown-values.ts';

/** A stored grouping rule with the descriptor of its field. */
export type GroupingSpec = { descriptor: FieldDescriptor; grain: GroupGrain; interval: number | null };

export type GroupingOptions = { dayLabel?: DayLabel };

/** A null key marks the rows without a value. */
export type FlatGroup<Item> = { key: string | null; label: string; rows: readonly Item[] };

export type RowGroup<Item> = FlatGroup<Item> & {
  depth: number;
  /** Unique in the tree and stable across changes of the rows: folded groups are remembered by it. */
  path: string;
  children: RowGroup<Item>[];
};

/** How one field groups: the keys of a value, then the order and labels of the keys that were met. */
type Grouping = {
  /**
   * An empty list of keys sends the row to the group without a value. This runs before `order` and
   * `label_of`, which may depend on what it has met.
   */
  keys_of: (value: unknown) => readonly string[];
  order: (keys: string[]) => string[];
  label_of: (key: string) => string;
};

export const MAX_GROUP_LEVELS = 3;
/**
 * The null character keeps this apart from an ordinary text key, so the group without a value does
 * not share its path with a group named "∅".
 */
export const NULL_GROUP_PATH_KEY = '\u0000∅';

const VALUE_TYPES = ['enum', 'role', 'provenance', 'statut', 'text'];

/** Rows keep their order inside every group, so sorted rows give sorted groups. */
export function build_row_groups<Item>(
  rows: readonly Item[],
  specs: readonly GroupingSpec[],
  row_of: RowAccessor<Item> = same_row,
  options: GroupingOptions = {},
): RowGroup<Item>[] {
  const levels = specs.slice(0, MAX_GROUP_LEVELS).map((spec) => grouper(spec, row_of, options));

  function level(items: readonly Item[], depth: number, parent_path: string): RowGroup<Item>[] {
    // Past the last level there is no grouper, and the empty list ends the recursion.
    return (levels[depth]?.(items) ?? []).map((group) => {
      // A slash in a key is escaped, or the group "a/b" would share its path with "b" under "a".
      const path = `${parent_path}/${group.key?.replaceAll('/', '\u0000/') ?? NULL_GROUP_PATH_KEY}`;
      return { ...group, depth, path, children: level(group.rows, depth + 1, path) };
    });
  }
  return level(rows, 0, '');
}

export function group_rows_by<Item>(
  rows: readonly Item[],
  spec: GroupingSpec,
  row_of: RowAccessor<Item> = same_row,
  options: GroupingOptions = {},
): FlatGroup<Item>[] {
  return grouper(spec, row_of, options)(rows);
}

/** Prepared once per level, because a lower level groups thousands of small lists. */
function grouper<Item>(
  spec: GroupingSpec,
  row_of: RowAccessor<Item>,
  options: GroupingOptions,
): (rows: readonly Item[]) => FlatGroup<Item>[] {
  const { descriptor } = spec;
  const grouping = field_grouping(spec, options);
  // A type that cannot be grouped gives a single group named after the field, even for an empty
  // list of rows.
  if (!grouping) return (rows) => [{ key: null, label: descriptor.label, rows }];
  const without_label = translate('core.view_rows.without', { name: descriptor.label.toLowerCase() });

  return (rows) => {
    const by_key = new Map<string, Item[]>();
    const without: Item[] = [];
    for (const item of rows) {
      const value = compared_value(descriptor, row_of(item));
      // The set keeps a row from joining a group twice: two days in March and one in January give
      // two month keys. Such a row still appears in several groups, so group sizes can add up to
      // more than the number of rows.
      const keys =
        has_several_values(descriptor) && is_list(value)
          ? [...new Set(value.flatMap(grouping.keys_of))]
          : grouping.keys_of(value);
      if (keys.length === 0) without.push(item);
      for (const key of keys) {
        const members = by_key.get(key);
        if (members) members.push(item);
        else by_key.set(key, [item]);
      }
    }
    // The map hands over its keys in the order they were first met, which a stable sort keeps
    // between equal keys.
    const groups: FlatGroup<Item>[] = grouping
      .order([...by_key.keys()])
      .map((key) => ({ key, label: grouping.label_of(key), rows: by_key.get(key) ?? [] }));
    // Added after the sort, so the rows without a value come last whatever the order of the keys.
    if (without.length > 0) groups.push({ key: null, label: without_label, rows: without });
    return groups;
  };
}

function field_grouping({ descriptor, grain, interval }: GroupingSpec, { dayLabel }: GroupingOptions): Grouping | null {
  const { type } = descriptor;
  if (VALUE_TYPES.includes(type)) return group_by_value(descriptor);
  if (type === 'text_array') return group_by_each_item(descriptor);
  if (type === 'boolean') return group_by_key(boolean_group_key);
  if (type === 'relation') return group_by_key(relation_group_key);
  if (type === 'number') return group_by_key((value) => number_group_key(value, interval));
  if (type !== 'date' && type !== 'timestamp') return null;
  // A timestamp is moved to the local clock first, so it falls in the day that the user sees; a
  // plain date is used as it is.
  return group_by_key((value) =>
    date_group_key(type === 'timestamp' ? on_local_clock(value) : value, grain, interval, dayLabel),
  );
}

/** Declared values first, then the others as they occur. */
function group_by_value(descriptor: FieldDescriptor): Grouping {
  return {
    keys_of: (value) => {
      const text = stored_text(descriptor, value);
      // Blank text counts as no value, but other text is not trimmed: "a" and " a" make two
      // groups.
      return text.trim() === '' ? [] : [text];
    },
    order: declared_first(descriptor.enumValues, () => 0),
    label_of: enum_label_reader(descriptor),
  };
}

/** A row joins the group of each of its items. */
function group_by_each_item({ dynamicOptions = [], enumValues = [] }: FieldDescriptor): Grouping {
  // The last entry written to a map wins. Reversing the list therefore lets a dynamic option
  // prevail over a declared one with the same value, and the first of two duplicates over the
  // second.
  const options = new Map([...dynamicOptions, ...enumValues].toReversed().map((option) => [option.value, option]));
  return {
    keys_of: (value) => {
      // A value that is not a list gives no item, so its row goes to the group without a value.
      const items = is_list(value) ? value.map((item) => value_text(item)) : [];
      return items.filter((item, index) => item.trim() !== '' && items.indexOf(item) === index);
    },
    order: declared_first(dynamicOptions, new Intl.Collator(intl_locales(), { sensitivity: 'base' }).compare),
    label_of: (key) => options.get(key)?.label ?? key,
  };
}

function group_by_key(key_of: (value: unknown) => GroupKey | null): Grouping {
  // Filled by `keys_of` and read by the two others. It outlives a single list of rows, so a key
  // met again under another parent reuses its label.
  const met = new Map<string, { label: string; sort: number }>();
  const sort_of = (key: string) => met.get(key)?.sort ?? 0;
  return {
    keys_of: (value) => {
      const found = key_of(value);
      if (!found) return [];
      if (!met.has(found.key)) met.set(found.key, { label: found.label(), sort: found.sort });
      return [found.key];
    },
    order: (keys) => keys.sort((a, b) => sort_of(a) - sort_of(b)),
    label_of: (key) => met.get(key)?.label ?? key,
  };
}

function declared_first(
  options: readonly EnumOption[] | undefined,
  compare_others: (a: string, b: string) => number,
): Grouping['order'] {
  // Duplicates are removed so that the positions run without gaps and `positions.size` lies past
  // the last one.
  const declared = [...new Set(options?.map((option) => option.value))];
  const positions = new Map(declared.map((value, index) => [value, index]));
  const position = (key: string) => positions.get(key) ?? positions.size;
  // Undeclared keys share one position and are left to the second comparison. With a, b and c
  // declared, the keys z, b, y, a get positions 3, 1, 3, 0; if that comparison returns 0, the
  // order is a, b, z, y.
  return (keys) => keys.sort((a, b) => position(a) - position(b) || compare_others(a, b));
}
