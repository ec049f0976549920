import { clone_filter_tree, filter_tree_from_flat } from '#renderer/core/views/model/filter-tree.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { type SavedViewDescriptor, system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { system_view_id } from '#renderer/core/views/saved/view-pins.ts';
import { declared_key, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type {
  DeclaredLayoutItem,
  LayoutGroup,
  SqlTableDeclaration,
  SystemViewDeclaration,
  TableDeclaration,
} from '#renderer/manifest/types/table.ts';
import { group_source_columns } from './layout-groups.ts';

type Manifest = readonly ModuleManifestEntry[];
type WidgetDeclaration = NonNullable<ModuleManifestEntry['widgets']>[number];

export type ViewWidgetDeclaration = WidgetDeclaration &
  Record<'source' | 'view' | 'label_key', string> &
  Record<'span' | 'rows', number>;

export type ResolvedWidgetView = {
  widget: ViewWidgetDeclaration;
  table: SqlTableDeclaration;
  /** The widget's own view, one of `vues`. */
  vue: SavedViewDescriptor;
  vues: SavedViewDescriptor[];
};

/** The table's default columns. Without a declared list, every field shows unless it is hidden by default. */
export function table_default_config({ vue_par_defaut, champs_sql = [] }: TableDeclaration): ViewConfig {
  const columns = vue_par_defaut?.colonnes;
  const visibility = champs_sql.map(({ key, hidden, default_hidden }) => [
    key,
    !hidden && (columns ? columns.includes(key) : !default_hidden),
  ]);
  return {
    ...DEFAULT_VIEW_CONFIG,
    template: 'table',
    columnOrder: [...(columns ?? [])],
    columnVisibility: Object.fromEntries(visibility),
    columnSizing: { ...vue_par_defaut?.largeurs },
  };
}

/** The names follow the current language. */
export function declared_system_views(table: TableDeclaration, base: ViewConfig): SavedViewDescriptor[] {
  const views = (table.system_views ?? []).map((view) => ({
    slug: view.slug,
    get name() {
      return translate(declared_key(view.label_key));
    },
    config: system_view_config(table, view, base),
  }));
  return system_view_descriptors(table.id, views);
}

export function table_system_views(table: TableDeclaration): SavedViewDescriptor[] {
  return declared_system_views(table, table_default_config(table));
}

export function system_view_config(table: TableDeclaration, view: SystemViewDeclaration, base: ViewConfig): ViewConfig {
  const { columns, filters, sorts } = view;
  const start = columns === undefined ? DEFAULT_VIEW_CONFIG : base;
  return {
    ...start,
    ...(typeof columns === 'object' && column_variant_config(table, columns.variant, base)),
    template: view.template ?? start.template,
    pivotKey: view.pivot_field ?? start.pivotKey,
    calendarGrain: view.calendar_grain ?? start.calendarGrain,
    chartCategoryKey: view.chart_category_field ?? start.chartCategoryKey,
    filterTree: clone_filter_tree(filters ? filter_tree_from_flat(filters, 'and') : start.filterTree),
    sorts: sorts?.map(({ field, desc }) => ({ key: field, desc })) ?? start.sorts,
  };
}

export function column_variant_config(
  table: TableDeclaration,
  variant_id: string,
  base: ViewConfig,
): Pick<ViewConfig, 'columnOrder' | 'columnVisibility' | 'unmergedFieldKeys'> {
  const variant = table.disposition_colonnes?.variants.find(({ id }) => id === variant_id);
  if (!variant) throw new Error(`Variante de disposition inconnue : ${variant_id}`);

  const columns_of = (item: DeclaredLayoutItem) =>
    'group' in item ? [...item.columns, ...group_source_columns(item.source, table.id, [])] : [item.column];
  const group_columns = (holds: (group: LayoutGroup) => boolean) =>
    variant.layout.filter((item) => 'group' in item && holds(item)).flatMap(columns_of);
  const process_columns = group_columns(({ source }) => source === 'declared_processes');
  return {
    columnOrder: [...new Set(variant.layout.flatMap(columns_of))],
    columnVisibility: { ...base.columnVisibility, ...Object.fromEntries(process_columns.map((key) => [key, true])) },
    unmergedFieldKeys: group_columns(({ merged }) => merged === false),
  };
}

/** The dashboard widgets of a module that show a system view. */
export function declared_view_widgets(
  module_id: string,
  manifest: Manifest = MODULE_MANIFEST,
): ViewWidgetDeclaration[] {
  return (manifest.find(({ id }) => id === module_id)?.widgets ?? []).filter(is_declared_widget);
}

function is_declared_widget(widget: WidgetDeclaration): widget is ViewWidgetDeclaration {
  const has = (kind: 'string' | 'number') => (name: string) => typeof Reflect.get(widget, name) === kind;
  return (
    widget.type === 'view' &&
    ['id', 'source', 'view', 'label_key'].every(has('string')) &&
    ['span', 'rows'].every(has('number'))
  );
}

/** `source` is "<module>.<table>". */
export function declared_sql_table(manifest: Manifest, source: string): SqlTableDeclaration | null {
  for (const module of manifest) {
    const table = module.tables?.find(({ id }) => `${module.id}.${id}` === source);
    if (table?.colonnes === 'sql') return table;
  }
  return null;
}

export function resolve_widget_view(
  module_id: string,
  widget_id: string,
  manifest: Manifest = MODULE_MANIFEST,
): ResolvedWidgetView | null {
  const widget = declared_view_widgets(module_id, manifest).find(({ id }) => id === widget_id);
  const table = widget && declared_sql_table(manifest, widget.source);
  if (!widget || !table) return null;
  const vues = table_system_views(table);
  const vue = vues.find(({ id }) => id === system_view_id(table.id, widget.view));
  return vue ? { widget, table, vue, vues } : null;
}
