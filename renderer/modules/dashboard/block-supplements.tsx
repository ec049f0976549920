/*
 * Supplies the blocks that show views of tables: generated tables, whose views have to be read,
 * and SQL tables, whose automatic views are computed from the manifest. Ids are matched to a
 * module and table first; that match decides which tables are read, what is rendered and what is
 * still pending. Editing widens the reading to the tables of every module in scope and builds the
 * catalogue.
 */
import { useMemo } from 'react';
import { useSqlSources } from '#renderer/core/records/slots/sql-sources.ts';
import { type WidgetCatalogEntry, widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { DashboardCatalogEntry } from '#renderer/core/records/slots/widget-registry.ts';
import { find_view, type SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { module_label } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { table_auto_widgets } from '#renderer/modules/tables/generated/auto-widgets.ts';
import { table_id_from_tab, table_tab_id } from '#renderer/modules/tables/generated/table-view-blocks.ts';
import { generated_system_views } from '#renderer/modules/tables/generated/use-generated-table.ts';
import type { BlockSupplements } from './block-model.tsx';
import { find_block_table, GENERATED_MODULES, LIST_SIZE, recent_table_entry, TILE_SIZE } from './catalogues.ts';
import { GeneratedModuleBlock } from './module-blocks.tsx';
import { useGeneratedTablesWidgetViews } from './table-widget-views.ts';
import { SqlTableViewBlock } from './view-blocks.tsx';

/** Blocks show active rows only, where these fields are always empty. */
const EMPTY_SQL_KEYS = ['deleted_at'];

type SupplementOptions = {
  /** Without one, every active module contributes and ids carry their module's prefix. */
  owner?: string;
  editing: boolean;
  /** The ids of the layout's blocks. Outside editing only their tables are read. */
  ids: readonly string[];
  /** Also offers each table's block of recent rows. */
  include_tables?: boolean;
};

/** The blocks that show one view of a table: an automatic count, split or timeline, or a saved view. */
export function useBlockSupplements(options: SupplementOptions): Required<BlockSupplements> {
  const { owner, editing, ids, include_tables = false } = options;
  const { isActive, isLoading } = useModules();
  // Nothing is in scope while the modules are loading, so no table is read and no entry is offered
  // before their state is known.
  const in_scope = (module_id: string) => !isLoading && isActive(module_id) && (!owner || module_id === owner);
  const modules = GENERATED_MODULES.filter(({ id }) => in_scope(id));
  const sql_items = useSqlTableItems().filter(({ module_id }) => in_scope(module_id));

  // With an owner, ids are already local. Without one, the module's prefix is removed, and an id
  // that lacks it comes back empty.
  function local_id(id: string, module_id: string): string {
    if (owner) return id;
    const prefix = widget_id(module_id, '');
    return id.startsWith(prefix) ? id.slice(prefix.length) : '';
  }

  function find_supplement_table(id: string) {
    for (const module of modules) {
      const local = local_id(id, module.id);
      const found = find_block_table(module, local);
      // A recent rows block has a null `view_id` and counts only with `include_tables`; otherwise
      // the search goes on.
      if (found && (found.view_id !== null || include_tables)) return { ...found, module, local };
    }
    return undefined;
  }

  // Tables are compared by reference, which works because both sides take them from `modules`. An
  // id without a table adds undefined, which matches none.
  const placed = new Set(ids.map((id) => find_supplement_table(id)?.table));
  const views = useGeneratedTablesWidgetViews(
    modules.flatMap(({ tables }) => tables).filter((table) => editing || placed.has(table)),
  );

  function offered(module_id: string, entry: WidgetCatalogEntry): DashboardCatalogEntry {
    const group = module_label(module_id);
    // Spread after the entry, so the qualified id and the label with the module's name replace the
    // local ones; `menu_label` keeps the short name.
    const qualified = owner ? {} : { id: widget_id(module_id, entry.id), label: `${group} — ${entry.label}` };
    return { ...entry, ...qualified, group, group_id: module_id, menu_label: entry.label };
  }

  // A function rather than a value, so that the full list is built only while editing.
  const all_entries = () => [
    ...modules.flatMap(({ id, tables }) =>
      tables
        .flatMap((table) => [
          ...(include_tables ? [recent_table_entry(table)] : []),
          ...table_view_entries(table.id, views.get(table.id)?.vues ?? []),
        ])
        .map((entry) => offered(id, entry)),
    ),
    ...sql_items.flatMap(({ module_id, table, vues }) =>
      table_view_entries(table.id, vues).map((entry) => offered(module_id, entry)),
    ),
  ];
  const entries = editing ? all_entries() : [];

  function render(id: string) {
    const found = find_supplement_table(id);
    if (found) {
      const { table, view_id, module, local } = found;
      const read = views.get(table.id);
      // A view counts as deleted only when its table was read without error and neither the system
      // views nor the read ones contain it. After a failed read the block is still rendered.
      const is_deleted =
        view_id !== null &&
        read &&
        !read.error &&
        !find_view([...generated_system_views(table), ...read.vues], view_id);
      return is_deleted ? null : <GeneratedModuleBlock module={module} id={local} />;
    }
    for (const { module_id, table, vues } of sql_items) {
      // Here `table_id_from_tab` yields the view part of the id; its null becomes undefined for
      // `find_view`.
      const view = find_view(vues, table_id_from_tab(local_id(id, module_id), table.id) ?? undefined);
      if (view) return <SqlTableViewBlock table={table} view={view} exportable={false} />;
    }
    return null;
  }

  return {
    entries,
    render,
    label: (id) => entries.find((entry) => entry.id === id)?.label ?? '',
    // Only generated tables can be pending, as the SQL views are computed, not read.
    pending: (id) => views.get(find_supplement_table(id)?.table.id ?? '')?.pending ?? false,
  };
}

/** The SQL tables that have a reader, with their automatic views. */
function useSqlTableItems() {
  const t = useTranslate();
  const locale = useLocale();
  const sources = useSqlSources();
  // Recomputed when the sources or the language change, since the view names are made with `t`.
  // Settings tables and tables without a source are left out.
  return useMemo(
    () =>
      MODULE_MANIFEST.flatMap(({ id: module_id, tables = [] }) =>
        tables
          .filter(({ id, colonnes, regime }) => colonnes === 'sql' && regime !== 'settings' && sources.has(id))
          .map((table) => ({ module_id, table, vues: table_auto_widgets(table, EMPTY_SQL_KEYS, t, locale) })),
      ),
    [sources, t, locale],
  );
}

/**
 * The signature lets the catalogue drop a declared widget that shows the same view. A `stat` view
 * gets the 3 by 5 tile, any other template the 6 by 13 list size.
 */
function table_view_entries(table_id: string, views: readonly SavedViewDescriptor[]): WidgetCatalogEntry[] {
  return views.map(({ id, name, config }) => ({
    id: table_tab_id(table_id, id),
    label: name,
    signature_vue: { source: table_id, config },
    ...(config.template === 'stat' ? TILE_SIZE : LIST_SIZE),
  }));
}
