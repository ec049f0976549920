/*
 * Builds the default view of the documents table and brings stored views into line with it. A
 * stored value is parsed, its former column keys are renamed, its filters on matter ids become
 * filters on labels where possible, and the missing process columns are inserted. The default view
 * and the ingestion view are computed once, while the module loads, from the table's declaration.
 */
import { process_state_key } from '#renderer/core/processes/process-states.ts';
import { map_filter_conditions } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterCondition, ViewConfig } from '#renderer/core/views/model/types.ts';
import { is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { DEFAULT_VIEW_CONFIG, parse_view_config } from '#renderer/core/views/model/view-config.ts';
import { leaf_processes_for_table } from '#renderer/manifest/registries/processes.ts';
import { column_variant_config } from '#renderer/modules/tables/columns/declared-system-views.ts';
import { DOSSIER_IDS_FIELD } from '../data/document-fields.ts';
import { DOCUMENTS_SQL_TABLE, DOCUMENTS_TABLE_ID, MATTERS_RELATION_KEY } from '../data/document-tables.ts';
import type { Matter } from '../data/matters.ts';

export const DOCUMENTS_DEFAULT_COLUMNS = DOCUMENTS_SQL_TABLE.vue_par_defaut?.colonnes ?? [];
export const DOCUMENTS_PROCESS_COLUMNS: readonly string[] =
  leaf_processes_for_table(DOCUMENTS_TABLE_ID).map(process_state_key);

/** The process columns stand right after the later of these. */
const ANCHOR_COLUMNS = ['categories_primary', 'tags'];

export const INGESTION_IN_PROGRESS_LAYOUT = DOCUMENTS_SQL_TABLE.disposition_colonnes?.variants.find(
  ({ id }) => id === 'ingestion_in_progress',
);

/**
 * Computed during the load, so the constants that `insert_process_columns` reads, `ANCHOR_COLUMNS`
 * among them, must be declared above this line. A declared field is visible only if it is a
 * default column and not marked hidden.
 */
export const DOCUMENTS_TABLE_DEFAULT_VIEW: ViewConfig = {
  ...DEFAULT_VIEW_CONFIG,
  columnOrder: insert_process_columns(DOCUMENTS_DEFAULT_COLUMNS),
  columnVisibility: Object.fromEntries(
    DOCUMENTS_SQL_TABLE.champs_sql.map(({ key, hidden }) => [key, !hidden && DOCUMENTS_DEFAULT_COLUMNS.includes(key)]),
  ),
  columnSizing: { ...DOCUMENTS_SQL_TABLE.vue_par_defaut?.largeurs },
};

/**
 * Undefined when the table declares no such layout; the two lists below are then empty.
 */
const INGESTION_VIEW =
  INGESTION_IN_PROGRESS_LAYOUT &&
  column_variant_config(DOCUMENTS_SQL_TABLE, INGESTION_IN_PROGRESS_LAYOUT.id, DOCUMENTS_TABLE_DEFAULT_VIEW);

export const INGESTION_IN_PROGRESS_COLUMNS: readonly string[] = INGESTION_VIEW?.columnOrder ?? [];
export const INGESTION_IN_PROGRESS_UNMERGED_COLUMNS: readonly string[] = INGESTION_VIEW?.unmergedFieldKeys ?? [];

/** Every configuration of the documents table passes through this, so that each has the process columns. */
export function documents_view_config(stored: unknown, matters: readonly Matter[] = []): ViewConfig {
  const config = remap_dossier_field(parse_view_config(stored));
  const filterTree = map_filter_conditions(config.filterTree, (condition) => named_matters(condition, matters));
  return { ...config, filterTree, columnOrder: insert_process_columns(config.columnOrder) };
}

/** Older views, saved in a matter's tab, hold ids. A filter panel can only show the column, whose values are labels. */
function named_matters(condition: FilterCondition, matters: readonly Matter[]): FilterCondition {
  const { field, value } = condition;
  if (field !== DOSSIER_IDS_FIELD.key || !is_text_list(value)) return condition;
  // An unknown id yields no label, so the lengths differ and the condition is kept as it was. With
  // only `m1` known, `['m1', 'm2']` gives one label for two ids: converting it would silently drop
  // `m2` from the filter.
  const labels = value.flatMap((id) => matters.find((matter) => matter.id === id)?.label ?? []);
  return labels.length === value.length ? { ...condition, field: MATTERS_RELATION_KEY, value: labels } : condition;
}

/** Adds the process columns that an order lacks; those that the user has placed stay where they are. */
export function insert_process_columns(column_order: readonly string[]): string[] {
  // A copy, since `push` and `splice` below change it in place. An empty order stands for the
  // default columns.
  const order = [...(column_order.length > 0 ? column_order : DOCUMENTS_DEFAULT_COLUMNS)];
  const missing = DOCUMENTS_PROCESS_COLUMNS.filter((key) => !order.includes(key));
  if (missing.length === 0) return order;

  // Without an anchor, the other declared fields are appended to supply one. The missing process
  // columns are left out here, or the `splice` would add them twice.
  if (!order.some(is_anchor)) {
    const fields = DOCUMENTS_SQL_TABLE.champs_sql.map(({ key }) => key);
    order.push(...fields.filter((key) => !order.includes(key) && !missing.includes(key)));
  }
  // For `['tags', 'title', 'categories_primary', 'status']` the last anchor is at 2, so the
  // columns go in at 3, before `status`. If the declared fields hold no anchor either, they go at
  // the end.
  const anchor = order.findLastIndex(is_anchor);
  order.splice(anchor === -1 ? order.length : anchor + 1, 0, ...missing);
  return order;
}

/** The keys under which older views saved the matters column. */
const FORMER_MATTERS_KEYS = ['dossiers', 'relation_piece_du_dossier'];

export function remap_dossier_field(config: ViewConfig): ViewConfig {
  // Several keys can become the same one. In `columnOrder` the `Set` keeps the first position; in
  // the keyed records `Object.fromEntries` keeps the last entry, which is why `rename_keys` sorts
  // before it renames.
  const rename = (key: string) => (FORMER_MATTERS_KEYS.includes(key) ? MATTERS_RELATION_KEY : key);
  // The oldest key goes first, so that an entry under a later one wins.
  const rename_keys = <Value>(entries: Readonly<Record<string, Value>>) =>
    Object.fromEntries(
      Object.entries(entries)
        .sort(([a], [b]) => Number(b === 'dossiers') - Number(a === 'dossiers'))
        .map(([key, value]) => [rename(key), value]),
    );
  return {
    ...config,
    filterTree: map_filter_conditions(config.filterTree, (rule) => ({ ...rule, field: rename(rule.field) })),
    sorts: config.sorts.map((sort) => ({ ...sort, key: rename(sort.key) })),
    groupKeys: config.groupKeys.map((group) => ({ ...group, key: rename(group.key) })),
    colorRules: config.colorRules.map((rule) => ({ ...rule, fieldKey: rename(rule.fieldKey) })),
    columnOrder: [...new Set(config.columnOrder.map(rename))],
    columnVisibility: rename_keys(config.columnVisibility),
    columnSizing: rename_keys(config.columnSizing),
    pivotKey: config.pivotKey === null ? null : rename(config.pivotKey),
  };
}

/**
 * Must stay a function declaration: the default view reaches it during the load, before this point
 * is executed.
 */
function is_anchor(key: string): boolean {
  return ANCHOR_COLUMNS.includes(key);
}
