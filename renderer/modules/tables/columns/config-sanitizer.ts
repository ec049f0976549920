import { filter_known_keys } from '#renderer/core/views/model/family-columns.ts';
import { strip_unmaskable_visibility } from '#renderer/core/views/model/field-descriptor.ts';
import {
  active_families,
  clamp_family_widths,
  FIELD_FAMILIES,
  family_field_keys,
} from '#renderer/core/views/model/field-families.ts';
import { FILTER_TREE_MAX_DEPTH, is_filter_group } from '#renderer/core/views/model/filter-tree.ts';
import type {
  FieldDescriptor,
  FilterCondition,
  FilterGroup,
  ViewConfig,
  ViewTemplate,
} from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

export type ViewConfigContext = {
  descripteurs: readonly FieldDescriptor[];
  /** The attribute that the table shows as "designation": what a view says of it moves to that column. */
  designation_source?: string | null;
  /** The relation columns are still being read, so every relation key counts as known. */
  relationsEnAttente?: boolean;
  templatesCables: readonly ViewTemplate[];
  templateParDefaut: ViewTemplate;
};

export type ViewConfigReport = {
  removed_keys: string[];
  replaced_template: boolean;
  /** The fields of the conditions that stay in the filter but cannot take effect. */
  neutralized_conditions: string[];
};

const DESIGNATION = 'designation';
const MASTER_KEYS = Object.values(FIELD_FAMILIES).map(({ masterKey }) => masterKey);

/** Fits a stored view to the fields that the table has today, and reports what it had to change. */
export function sanitize_view_config(
  config: ViewConfig,
  context: ViewConfigContext,
): { config: ViewConfig; rapport: ViewConfigReport } {
  const { descripteurs, designation_source, relationsEnAttente = false, templatesCables, templateParDefaut } = context;
  const fields = new Map(descripteurs.map((descriptor) => [descriptor.key, descriptor]));
  const removed = new Set<string>();
  const neutralized = new Set<string>();

  const is_pending = (key: string) => relationsEnAttente && key.startsWith('relation_');
  const moved = (key: string) => (key === designation_source && fields.has(DESIGNATION) ? DESIGNATION : key);
  const keeps = (key: string) => {
    if (fields.has(key) || is_pending(key)) return true;
    removed.add(key);
    return false;
  };
  const column_map = <Value>(map: Readonly<Record<string, Value>>) =>
    Object.fromEntries(
      Object.entries(map)
        .filter(([key]) => moved(key) === key || !Object.hasOwn(map, DESIGNATION))
        .map(([key, value]) => [moved(key), value] as const)
        .filter(([key]) => MASTER_KEYS.includes(key) || key.startsWith('__group_') || keeps(key)),
    );
  const inspect = (condition: FilterCondition) => {
    const field = moved(condition.field);
    const is_filterable = fields.has(field) && fields.get(field)?.filterable !== false;
    if (!is_filterable && !is_pending(field)) neutralized.add(field);
    return field === condition.field ? condition : { ...condition, field };
  };

  const order = config.columnOrder.map(moved);
  const family_fields = relationsEnAttente ? [...descripteurs, pending_relations_field()] : descripteurs;
  const icon_keys = config.hiddenIconFieldKeys.filter((key) => MASTER_KEYS.includes(key) || keeps(key));
  const replaced_template = !templatesCables.includes(config.template);
  const sanitized: ViewConfig = {
    ...config,
    template: replaced_template ? templateParDefaut : config.template,
    columnVisibility: strip_unmaskable_visibility(descripteurs, column_map(config.columnVisibility)),
    columnSizing: column_map(config.columnSizing),
    columnOrder: order.filter((key, index) => keeps(key) && (key !== DESIGNATION || order.indexOf(key) === index)),
    sorts: config.sorts.map((sort) => ({ ...sort, key: moved(sort.key) })).filter(({ key }) => keeps(key)),
    groupKeys: config.groupKeys.filter(({ key }) => keeps(key)),
    colorRules: config.colorRules.filter(({ fieldKey }) => keeps(fieldKey)),
    filterTree: inspect_conditions(config.filterTree, inspect),
    expandedFieldFamilies: active_families(config.expandedFieldFamilies, family_fields),
    unmergedFieldKeys: family_field_keys(config.unmergedFieldKeys.filter(keeps), family_fields, is_pending),
    hiddenIconFieldKeys: filter_known_keys(icon_keys, family_fields, is_pending),
    familyColumnSizing: clamp_family_widths(config.familyColumnSizing, family_fields),
  };
  return {
    config: with_unchanged_members(config, sanitized),
    rapport: { removed_keys: [...removed].sort(), replaced_template, neutralized_conditions: [...neutralized].sort() },
  };
}

/** Keeps the identity of what did not change: the data view sorts and filters all rows again for a new list. */
function with_unchanged_members(before: ViewConfig, after: ViewConfig): ViewConfig {
  const unchanged = Object.entries(before).filter(
    ([key, value]) => JSON.stringify(value) === JSON.stringify(Reflect.get(after, key)),
  );
  return { ...after, ...Object.fromEntries(unchanged) };
}

/** A group is copied only when one of its children changed. */
function inspect_conditions(
  group: FilterGroup,
  inspect: (condition: FilterCondition) => FilterCondition,
  depth = 0,
): FilterGroup {
  if (depth >= FILTER_TREE_MAX_DEPTH) return group;
  const children = group.children.map((child) =>
    is_filter_group(child) ? inspect_conditions(child, inspect, depth + 1) : inspect(child),
  );
  return children.every((child, index) => child === group.children[index]) ? group : { ...group, children };
}

/** Keeps the relations family present while its columns load. */
function pending_relations_field(): FieldDescriptor {
  const label = translate('core.field_groups.relations');
  return { key: 'relation_en_attente', label, type: 'text_array', group: 'relations' };
}

export function view_config_report_is_clean(report: ViewConfigReport): boolean {
  return report.removed_keys.length === 0 && report.neutralized_conditions.length === 0 && !report.replaced_template;
}

/** One sentence on what was changed; null when nothing was. */
export function view_config_drift_notice(report: ViewConfigReport): string | null {
  if (view_config_report_is_clean(report)) return null;
  const details = [
    ...keys_detail(report.removed_keys, 'core.view_config.removed_one', 'core.view_config.removed_many'),
    ...keys_detail(report.neutralized_conditions, 'core.view_config.inactive_one', 'core.view_config.inactive_many'),
    ...(report.replaced_template ? [translate('core.view_config.template_fallback')] : []),
  ];
  return translate('core.view_config.result', { details: details.join(' · ') });
}

function keys_detail(keys: readonly string[], one: TextKey, many: TextKey): string[] {
  return keys.length === 0 ? [] : [translate(keys.length === 1 ? one : many, { keys: keys.join(', ') })];
}
