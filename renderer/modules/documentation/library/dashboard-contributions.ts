import {
  SAVED_VIEW_MODULE_ID,
  type WidgetCatalogEntry,
  widget_id,
} from '#renderer/core/records/slots/widget-contribution.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import { parse_view_config } from '#renderer/core/views/model/view-config.ts';
import {
  BLOCK_ROWS,
  BLOCK_SPANS,
  type DashboardBlock,
  type DashboardLayout,
} from '#renderer/core/views/saved/dashboard-layout.ts';
import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { declared_key, describe_message, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { declared_view_widgets, resolve_widget_view } from '#renderer/modules/tables/columns/declared-system-views.ts';
import { DOCUMENTATION_MODULE_ID } from '../data/document-tables.ts';

export const PASSAGE_COUNT_BLOCK_ROWS = 5;
export const SAVED_VIEW_BLOCK_ROWS = 13;

/** Why a dashboard cannot draw one of its blocks. */
export const UNRESOLVED_BLOCK_DELETED = describe_message('core.dashboard_block_unresolved.deleted');
export const UNRESOLVED_BLOCK_MODULE_INACTIVE = describe_message('core.dashboard_block_unresolved.module_inactive');

export const unknown_block_label = () => translate('core.dashboard_block_unresolved.unknown');

/** The blocks that a module declares as system views of its tables, in declaration order. */
export function module_widget_catalog(module_id: string, manifest = MODULE_MANIFEST): WidgetCatalogEntry[] {
  return declared_view_widgets(module_id, manifest).map(({ id, former_ids, label_key, span, rows }) => ({
    id,
    ...(former_ids && { former_ids }),
    span,
    rows,
    get label() {
      return translate(declared_key(label_key));
    },
    get signature_vue() {
      const resolved = resolve_widget_view(module_id, id, manifest);
      return resolved ? { source: resolved.table.id, config: resolved.vue.config } : undefined;
    },
  }));
}

export const DOCUMENTATION_WIDGETS = module_widget_catalog(DOCUMENTATION_MODULE_ID);

export function documentation_widget(id: string): DashboardBlock {
  const { span, rows } = DOCUMENTATION_WIDGETS.find((widget) => widget.id === id) ?? {};
  if (is_one_of(BLOCK_SPANS, span) && is_one_of(BLOCK_ROWS, rows)) return { id, span, rows };
  throw new Error(`Widget Documentation non déclaré : ${id}`);
}

export function documentation_widget_label(id: string): string | undefined {
  return DOCUMENTATION_WIDGETS.find((widget) => widget.id === id)?.label;
}

export const DOCUMENTATION_DEFAULT_LAYOUT: DashboardLayout = {
  blocks: [
    ...['pending_count', 'processed_count', 'failed_count'].map(documentation_widget),
    { id: widget_id('settings', 'passage_count'), span: 3, rows: PASSAGE_COUNT_BLOCK_ROWS },
    ...['failed_documents', 'recent_documents', 'status_split', 'category_split'].map(documentation_widget),
  ],
};

export const DOCUMENTATION_OFFERED_BLOCKS = DOCUMENTATION_DEFAULT_LAYOUT.blocks.map(({ id }) => id);

/** A saved view of the documents table, as a dashboard offers it. */
export function saved_view_block_entry(view: SavedViewDescriptor) {
  return {
    id: widget_id(SAVED_VIEW_MODULE_ID, view.id),
    name: view.name,
    vue: { ...view, config: parse_view_config(view.config) },
  };
}

/** Narrows a view to the columns that a widget embeds, at their declared widths. */
export function apply_widget_columns(
  config: ViewConfig,
  { columns }: { columns: readonly { field: string; width: number }[] },
  column_keys: readonly string[],
): ViewConfig {
  const columnSizing = Object.fromEntries(columns.map(({ field, width }) => [field, width]));
  const columnVisibility = Object.fromEntries(column_keys.map((key) => [key, Object.hasOwn(columnSizing, key)]));
  return { ...config, columnVisibility, columnSizing };
}
