/*
 * Turns a stored value of unknown shape into a complete view configuration, and copies such
 * configurations. `parse_view_config` sends each key through a small reader; readers of list
 * entries return undefined for an entry to skip, which `read_entries` then removes. Grouping and
 * filters try their current key first and the older keys only if that gives nothing. The default
 * configuration is the result of parsing an empty record, so defaults are defined in the parser
 * alone.
 */
import { COLOR_RULE_SCOPES, COLOR_RULE_TONES, is_custom_color } from './color-rules.ts';
import { format_member, is_layout_block, MAX_STORED_COLUMNS } from './column-layout.ts';
import { exact_date_pattern } from './date-patterns.ts';
import { FIELD_FAMILY_ORDER, sanitize_family_sizing } from './field-families.ts';
import { FILTER_OPERATORS } from './filter-operators.ts';
import { clone_filter_tree, FILTER_TREE_MAX_NODES, filter_tree_from_flat } from './filter-tree.ts';
import { normalize_group_path } from './group-paths.ts';
import { MAX_GROUP_LEVELS } from './row-groups.ts';
import { MAX_SORTS } from './sorting.ts';
import { STAT_AGGREGATES } from './stat.ts';
import { read_filter_condition, read_operand, sanitize_filter_tree } from './stored-filters.ts';
import { VIEW_TEMPLATES } from './templates-and-pivots.ts';
import type {
  CalendarGrain,
  ColorRule,
  ColumnLayoutItem,
  FilterTree,
  GroupGrain,
  GroupSpec,
  SortSpec,
  ViewConfig,
} from './types.ts';
import { is_finite_number, is_list, is_one_of, is_record, is_text_list, text_or_null } from './unknown-values.ts';
import { sanitize_table_display, VIEW_DENSITIES } from './view-settings.ts';

/**
 * Values are unknown, so a reader must check each one before using it.
 */
type Stored = Readonly<Record<string, unknown>>;

/**
 * Must stay above `DEFAULT_VIEW_CONFIG`, as must the rule and family limits: that constant runs
 * the parser while the module loads, and reading a constant declared further down would throw.
 */
export const CALENDAR_GRAINS: readonly CalendarGrain[] = ['day', 'week', 'month', 'year'];
/**
 * Wider than the calendar's list: a stored `quarter` is kept for a group, but becomes `month` for
 * the calendar.
 */
export const GROUP_GRAINS: readonly GroupGrain[] = ['day', 'week', 'month', 'quarter', 'year', 'custom'];
/**
 * Applied after invalid rules are dropped, so they do not use up the limit.
 */
const MAX_COLOR_RULES = 100;

/** Also the limit of a column group's name. */
export const MAX_KEY_LENGTH = 200;
const MAX_CHART_MEASURES = 64;
const MAX_FAMILY_ENTRIES = 16;

/** Shared by every screen: spread it and replace keys. */
export const DEFAULT_VIEW_CONFIG: ViewConfig = Object.freeze(parse_view_config({}));

/**
 * Reads a stored configuration, which may come from another user or an older version. It never fails: each key falls
 * back to its default on its own, and lists are cut to their limits.
 */
export function parse_view_config(value: unknown): ViewConfig {
  // Anything but a record is read as an empty one, which gives the default for each key.
  const stored = is_record(value) ? value : {};
  // Cut before the names are checked, so unknown names count towards the limit. The result is
  // filtered from `FIELD_FAMILY_ORDER`, which fixes its order and removes duplicates.
  const families = list_or_empty(stored.expandedFieldFamilies).slice(0, MAX_FAMILY_ENTRIES);
  const { column_layout, stickyColumnCount, chartMeasureKeys, tableDisplay } = stored;
  // Only the keys named here survive, so a new configuration key is lost on reading until it is
  // added. A `column_layout` that is not a list gives null, while a list without valid entries
  // gives an empty list.
  return {
    template: choice(VIEW_TEMPLATES, stored.template) ?? 'table',
    globalFilter: text_or_null(stored.globalFilter) ?? '',
    columnVisibility: read_map(stored.columnVisibility, (shown) => typeof shown === 'boolean'),
    columnSizing: read_map(stored.columnSizing, is_finite_number),
    expandedFieldFamilies: FIELD_FAMILY_ORDER.filter((family) => families.includes(family)),
    unmergedFieldKeys: read_keys(stored.unmergedFieldKeys),
    hiddenIconFieldKeys: read_keys(stored.hiddenIconFieldKeys),
    familyColumnSizing: sanitize_family_sizing(stored.familyColumnSizing),
    columnOrder: read_keys(stored.columnOrder),
    column_layout: is_list(column_layout)
      ? read_entries(column_layout.slice(0, MAX_STORED_COLUMNS), read_layout_item)
      : null,
    relation_mode: stored.relation_mode === 'relationship_type' ? 'relationship_type' : 'entity_type',
    pivotKey: text_or_null(stored.pivotKey),
    calendarGrain: choice(CALENDAR_GRAINS, stored.calendarGrain) ?? 'month',
    groupKeys: read_grouping(stored),
    stickyColumnCount: is_count(stickyColumnCount) ? stickyColumnCount : 1,
    filterTree: sanitize_filter_tree(stored.filterTree) ?? read_flat_filters(stored),
    dateDisplay: stored.dateDisplay === 'datetime' ? 'datetime' : 'date',
    dateFormat: exact_date_pattern(stored.dateFormat),
    density: choice(VIEW_DENSITIES, stored.density) ?? null,
    chartXKey: text_or_null(stored.chartXKey),
    chartCategoryKey: text_or_null(stored.chartCategoryKey),
    chartMeasureKeys: is_text_list(chartMeasureKeys) ? [...new Set(chartMeasureKeys)].slice(0, MAX_CHART_MEASURES) : [],
    chartSplitKey: text_or_null(stored.chartSplitKey),
    statMeasureKey: text_or_null(stored.statMeasureKey),
    statAggregate: choice(STAT_AGGREGATES, stored.statAggregate) ?? 'count',
    colorRules: read_entries(stored.colorRules, read_color_rule).slice(0, MAX_COLOR_RULES),
    sorts: first_of_each(read_entries(stored.sorts, read_sort), 'key').slice(0, MAX_SORTS),
    tableDisplay: is_record(tableDisplay) || is_list(tableDisplay) ? sanitize_table_display(tableDisplay) : null,
  };
}

/** A deep copy. The paging keys that a host keeps beside its configuration are left out. */
export function clone_view_config(state: ViewConfig & { pageSize?: unknown; pageIndex?: unknown }): ViewConfig {
  const { pageSize: _size, pageIndex: _index, ...config } = state;
  // The spread copies only the top level. A new key that holds a list or an object needs its own
  // line below, or the clone would share it with the original.
  return {
    ...config,
    columnVisibility: { ...config.columnVisibility },
    columnSizing: { ...config.columnSizing },
    expandedFieldFamilies: [...config.expandedFieldFamilies],
    unmergedFieldKeys: [...config.unmergedFieldKeys],
    hiddenIconFieldKeys: [...config.hiddenIconFieldKeys],
    familyColumnSizing: { ...config.familyColumnSizing },
    columnOrder: [...config.columnOrder],
    column_layout:
      config.column_layout?.map((item) =>
        is_layout_block(item) ? { ...item, columns: [...item.columns] } : { ...item },
      ) ?? null,
    relation_mode: config.relation_mode ?? 'entity_type',
    groupKeys: config.groupKeys.map((spec) => ({ ...spec })),
    filterTree: clone_filter_tree(config.filterTree),
    dateFormat: config.dateFormat ? { ...config.dateFormat } : null,
    chartMeasureKeys: [...config.chartMeasureKeys],
    colorRules: config.colorRules.map((rule) => ({
      ...rule,
      value: is_text_list(rule.value) ? [...rule.value] : rule.value,
    })),
    sorts: config.sorts.map((sort) => ({ ...sort })),
    tableDisplay: config.tableDisplay ? { ...config.tableDisplay } : null,
  };
}

/** The map itself when it is within the limit. */
export function cap_map_entries<Value>(map: Readonly<Record<string, Value>>): Readonly<Record<string, Value>> {
  // JavaScript lists integer-like keys first, in ascending order, so the entries kept are not
  // always those stored first.
  const entries = Object.entries(map);
  return entries.length <= MAX_STORED_COLUMNS ? map : Object.fromEntries(entries.slice(0, MAX_STORED_COLUMNS));
}

/** Older versions stored a single grouping key, and a separate one for the timeline. */
function read_grouping(stored: Stored): GroupSpec[] {
  // Duplicates go before the cut, so a repeated key does not take up a level.
  const levels = first_of_each(read_entries(stored.groupKeys, read_group_spec), 'key');
  // An empty or wholly invalid list falls through to the older keys.
  if (levels.length > 0) return levels.slice(0, MAX_GROUP_LEVELS);
  const key = text_or_null(stored.groupKey) ?? stored.timelineGroupKey;
  // The older values pass through the same reader as current ones; without a valid key the result
  // is an empty list.
  return read_entries([{ key, grain: stored.groupGrain, interval: stored.groupInterval }], read_group_spec);
}

/** Older versions stored a flat list of conditions. */
function read_flat_filters(stored: Stored): FilterTree {
  const conditions = first_of_each(read_entries(stored.filters, read_filter_condition), 'id');
  // Without conditions the conjunction stays `and`, as in the default tree.
  const conjunction = conditions.length > 0 && stored.filterConjunction === 'or' ? 'or' : 'and';
  return filter_tree_from_flat(conditions.slice(0, FILTER_TREE_MAX_NODES), conjunction);
}

function read_group_spec({ key, grain, interval }: Stored): GroupSpec | undefined {
  // `is_key` accepts an empty text, so that case is refused here.
  if (!is_key(key) || key === '') return undefined;
  return {
    key,
    grain: choice(GROUP_GRAINS, grain) ?? 'month',
    interval: is_finite_number(interval) && interval > 0 ? interval : null,
  };
}

function read_sort({ key, desc }: Stored): SortSpec | undefined {
  // A missing direction is not guessed: `{ key: 'b' }` is dropped.
  return is_key(key) && typeof desc === 'boolean' ? { key, desc } : undefined;
}

function read_color_rule({ fieldKey, op, value: stored_value, tone, color, scope }: Stored): ColorRule | undefined {
  const value = read_operand(stored_value);
  // Null is a valid operand; only undefined marks one that cannot be read.
  if (!is_key(fieldKey) || !is_one_of(FILTER_OPERATORS, op) || value === undefined) return undefined;
  if (!is_one_of(COLOR_RULE_TONES, tone)) return undefined;
  const rule: ColorRule = { fieldKey, op, value, tone };
  // Optional members are set only when valid, so a bad color costs the rule its color and not its
  // place.
  if (is_custom_color(color)) rule.color = color;
  if (is_one_of(COLOR_RULE_SCOPES, scope)) rule.scope = scope;
  return rule;
}

function read_layout_item({ column, group, label, columns, format }: Stored): ColumnLayoutItem | undefined {
  // An entry with both a valid `column` and a `group` is read as a single column.
  if (is_key(column)) return { column, ...format_member(format) };
  if (!is_key(group) || !is_key(label) || !is_list(columns)) return undefined;
  // Invalid names are dropped one by one, after the cut: `['b', 2]` gives `['b']`.
  const keys = columns.slice(0, MAX_STORED_COLUMNS).filter(is_key);
  return { group: normalize_group_path(group), label, columns: keys, ...format_member(format) };
}

/** Invalid entries are skipped one by one. */
function read_entries<Entry>(list: unknown, read: (entry: Stored) => Entry | undefined): Entry[] {
  return list_or_empty(list)
    .filter(is_record)
    .map(read)
    .filter((entry) => entry !== undefined);
}

/** One invalid key empties the list. */
function read_keys(list: unknown): string[] {
  // Duplicates go before the cut, and the first position counts: a, b, a gives a, b.
  return is_list(list) && list.every(is_key) ? [...new Set(list)].slice(0, MAX_STORED_COLUMNS) : [];
}

/** One invalid value empties the map. */
function read_map<Value>(map: unknown, is_valid: (value: unknown) => value is Value): Readonly<Record<string, Value>> {
  const entries = is_record(map) ? Object.entries(map) : [];
  // True for an empty list as well, so a value that is not a record gives an empty map.
  const valid = entries.every((entry): entry is [string, Value] => is_valid(entry[1]));
  // `Object.fromEntries` keeps a key named `__proto__` as plain data, where an assignment would go
  // to the prototype.
  return valid ? cap_map_entries(Object.fromEntries(entries)) : {};
}

function first_of_each<Entry>(entries: readonly Entry[], member: keyof Entry): Entry[] {
  const kept = new Map<unknown, Entry>();
  // Without the `has` check a later duplicate would replace the first entry's value.
  for (const entry of entries) if (!kept.has(entry[member])) kept.set(entry[member], entry);
  return [...kept.values()];
}

/**
 * Undefined on no match lets callers add their default with `??`.
 */
function choice<Choice>(choices: readonly Choice[], value: unknown): Choice | undefined {
  return choices.find((candidate) => candidate === value);
}

function list_or_empty(value: unknown): readonly unknown[] {
  return is_list(value) ? value : [];
}

/**
 * The empty text passes; 200 UTF-16 units are accepted and 201 refused.
 */
function is_key(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_KEY_LENGTH;
}

/**
 * Zero passes; 1.5 and -1 do not.
 */
function is_count(value: unknown): value is number {
  return is_finite_number(value) && Number.isInteger(value) && value >= 0;
}
