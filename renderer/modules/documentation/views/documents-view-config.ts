import { process_state_key } from '#renderer/core/processes/process-states.ts';
import { DOCUMENTS_TABLE_DECL } from '#renderer/core/processes/run-columns.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG, parse_view_config } from '#renderer/core/views/model/view-config.ts';
import { leaf_processes_for_table } from '#renderer/manifest/registries/processes.ts';
import type { DeclaredLayoutItem } from '#renderer/manifest/types/table.ts';

export const DOCUMENTS_TABLE_ID = DOCUMENTS_TABLE_DECL.id;
export const DOCUMENTS_DEFAULT_COLUMNS = DOCUMENTS_TABLE_DECL.vue_par_defaut?.colonnes ?? [];
export const DOCUMENTS_PROCESS_COLUMNS: readonly string[] =
  leaf_processes_for_table(DOCUMENTS_TABLE_ID).map(process_state_key);

/** The process columns stand right after the later of these. */
const ANCHOR_COLUMNS = ['categories_primary', 'tags'];

export const INGESTION_IN_PROGRESS_LAYOUT = DOCUMENTS_TABLE_DECL.disposition_colonnes?.variants.find(
  ({ id }) => id === 'ingestion_in_progress',
);
const INGESTION_ITEMS = INGESTION_IN_PROGRESS_LAYOUT?.layout ?? [];

export const INGESTION_IN_PROGRESS_COLUMNS: readonly string[] = [...new Set(INGESTION_ITEMS.flatMap(item_columns))];
export const INGESTION_IN_PROGRESS_UNMERGED_COLUMNS: readonly string[] = INGESTION_ITEMS.filter(
  (item) => 'group' in item && item.merged === false,
).flatMap(item_columns);

export const DOCUMENTS_TABLE_DEFAULT_VIEW: ViewConfig = {
  ...DEFAULT_VIEW_CONFIG,
  columnOrder: insert_process_columns(DOCUMENTS_DEFAULT_COLUMNS),
  columnVisibility: Object.fromEntries(
    DOCUMENTS_TABLE_DECL.champs_sql.map(({ key, hidden }) => [key, !hidden && DOCUMENTS_DEFAULT_COLUMNS.includes(key)]),
  ),
};

/** Every configuration of the documents table passes through this, so that each has the process columns. */
export function documents_view_config(stored: unknown): ViewConfig {
  const config = parse_view_config(stored);
  return { ...config, columnOrder: insert_process_columns(config.columnOrder) };
}

/** Adds the process columns that an order lacks; those that the user has placed stay where they are. */
export function insert_process_columns(column_order: readonly string[]): string[] {
  const order = [...(column_order.length > 0 ? column_order : DOCUMENTS_DEFAULT_COLUMNS)];
  const missing = DOCUMENTS_PROCESS_COLUMNS.filter((key) => !order.includes(key));
  if (missing.length === 0) return order;

  if (!order.some(is_anchor)) {
    const fields = DOCUMENTS_TABLE_DECL.champs_sql.map(({ key }) => key);
    order.push(...fields.filter((key) => !order.includes(key) && !missing.includes(key)));
  }
  const anchor = order.findLastIndex(is_anchor);
  order.splice(anchor === -1 ? order.length : anchor + 1, 0, ...missing);
  return order;
}

function is_anchor(key: string): boolean {
  return ANCHOR_COLUMNS.includes(key);
}

function item_columns(item: DeclaredLayoutItem): readonly string[] {
  if ('column' in item) return [item.column];
  return item.source === 'declared_processes' ? [...item.columns, ...DOCUMENTS_PROCESS_COLUMNS] : item.columns;
}
