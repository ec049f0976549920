/*
 * Completes the explorers of coded modules with the tables, creations and dashboards that the
 * manifest declares. The completed map goes into the context first; below it, one provider per
 * table adds that table's pinned views, and the provider of the firm's tables comes innermost.
 * Each level passes on a new map or the incoming one, so the children see the sum of all levels.
 */
import { type ReactNode, useMemo } from 'react';
import { useSavedViews } from '#renderer/core/views/saved/use-saved-views.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  type GeneratedModule,
  type GeneratedTable,
  generated_modules,
  primary_modules_without_tables,
  ui_action_capabilities,
} from '#renderer/manifest/declared-modules.ts';
import { vocabulary_tables_of_modules } from '#renderer/manifest/module-lookups.ts';
import { VERB_REGISTRY } from '#renderer/manifest/registries/verbs/verb-registry.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { ModuleExplorersContext, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import type { ModuleExplorer } from '#renderer/shell/state/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FirmTablesExplorerProvider } from './firm-tables.tsx';
import { dashboard_entry, entity_table_entry, pick_landing_tab } from './menu-entries.ts';
import { type ExplorerScreens, useExplorerScreens } from './screens.tsx';

export const UI_CAPABILITIES: ReadonlySet<string> = ui_action_capabilities(VERB_REGISTRY);

type GeneratedModulesProps = {
  manifeste: readonly ModuleManifestEntry[];
  navigate: (path: string) => void;
  children: ReactNode;
};

/** Completes the explorers with what the manifest declares. Mount it inside the providers of the coded modules. */
export function GeneratedModulesExplorerProvider({ manifeste, navigate, children }: GeneratedModulesProps) {
  const t = useTranslate();
  const screens = useExplorerScreens();
  const incoming = useModuleExplorers();
  const modules = useMemo(() => generated_modules(manifeste), [manifeste]);
  const vocabularies = useMemo(() => vocabulary_referentials(manifeste), [manifeste]);
  // A module that a provider above already serves is left out, since the generated page would
  // otherwise replace its explorer.
  const pages = useMemo(
    () => primary_modules_without_tables(manifeste, UI_CAPABILITIES).filter(({ id }) => !incoming.has(id)),
    [manifeste, incoming],
  );
  const explorers = useMemo(() => {
    const completed = new Map(incoming);
    for (const module of modules) {
      // The map starts as a copy, so modules that are not generated pass through unchanged, and
      // the declared explorer is read from the untouched incoming map.
      completed.set(module.id, module_explorer(module, incoming.get(module.id), { screens, vocabularies, t }));
    }
    return completed;
  }, [incoming, modules, screens, vocabularies, t]);

  const innermost = (
    <FirmTablesExplorerProvider {...{ pages, modules, manifeste, vocabularies, navigate }}>
      {children}
    </FirmTablesExplorerProvider>
  );
  // Saved views are read by a hook, which cannot run in a loop over tables, hence one component
  // per table. Folding from the right makes the first table the outermost: with tables A and B, A
  // wraps B, and the favourites of A come before those of B.
  const nested = modules
    .flatMap(({ id, tables }) => tables.map((table) => ({ module_id: id, table })))
    .reduceRight(
      (inner, { module_id, table }) => (
        <PinnedViewsExplorerProvider key={table.id} module_id={module_id} table={table} vocabularies={vocabularies}>
          {inner}
        </PinnedViewsExplorerProvider>
      ),
      innermost,
    );
  return <ModuleExplorersContext value={explorers}>{nested}</ModuleExplorersContext>;
}

export function vocabulary_referentials(manifest: readonly ModuleManifestEntry[]): ReadonlySet<string> {
  // The set also merges tables that share a referentiel.
  return new Set(vocabulary_tables_of_modules(manifest).map(({ referentiel }) => referentiel));
}

function module_explorer(
  module: GeneratedModule,
  declared: ModuleExplorer | undefined,
  { screens, vocabularies, t }: { screens: ExplorerScreens; vocabularies: ReadonlySet<string>; t: Translate },
): ModuleExplorer {
  const { dashboard_tab_id, tables } = module;
  // An empty menu counts as none: its length of 0 is falsy, so the module then gets a generated
  // dashboard entry.
  const first_entries = declared?.menu.length
    ? declared.menu
    : [dashboard_entry(dashboard_tab_id, screens.module_dashboard(module), t)];
  const menu = [
    ...first_entries,
    ...tables.map((table) => entity_table_entry(table, screens.generated_table({ table, vocabularies }))),
  ];
  // A copy, because the loop below writes into it and the declared object belongs to the provider
  // above.
  const creations = { ...declared?.creations };
  // Only tables with a creation action can be created from the explorer. A declared creation under
  // the same table id is replaced.
  for (const table of tables.filter(({ creation_action }) => creation_action)) {
    creations[table.id] = { kind: 'tab', content: screens.generated_table({ table, vocabularies, creating: true }) };
  }
  // The spread keeps what the coded module declared besides these, such as its tree or favourites.
  // The landing tab is chosen last because it depends on the finished menu.
  return { ...declared, menu, creations, landing: pick_landing_tab(declared?.landing, menu, dashboard_tab_id) };
}

type PinnedViewsProps = {
  module_id: string;
  table: GeneratedTable;
  vocabularies: ReadonlySet<string>;
  children: ReactNode;
};

/** Appends the views that the user pinned on one table to the favourites of its module. */
export function PinnedViewsExplorerProvider({ module_id, table, vocabularies, children }: PinnedViewsProps) {
  const { generated_table } = useExplorerScreens();
  const incoming = useModuleExplorers();
  const { savedDescriptors, togglePin } = useSavedViews(table.id);
  const explorers = useMemo(() => {
    const pinned = savedDescriptors
      .filter((view) => view.pinned)
      .map((view) => ({
        tabId: `${table.onglet_id}:view:${view.id}`,
        label: view.name,
        icon: Icon.Table,
        content: generated_table({ table, vocabularies, view }),
        // Toggling amounts to unpinning here, as only pinned views reach this list.
        onUnpin: () => togglePin(view.id),
      }));
    const explorer = incoming.get(module_id);
    // Most tables have no pin: their reads then redraw nothing.
    if (explorer?.favorites && pinned.length === 0) return incoming;
    // Reached without pins only when the module has no favourites yet; it then gets an empty list,
    // and its later tables can return the incoming map as it is.
    const favorites = [...(explorer?.favorites ?? []), ...pinned];
    // The empty menu stands before the spread, so it applies only when the module has no explorer.
    return new Map(incoming).set(module_id, { menu: [], ...explorer, favorites });
  }, [incoming, module_id, table, vocabularies, generated_table, savedDescriptors, togglePin]);
  return <ModuleExplorersContext value={explorers}>{children}</ModuleExplorersContext>;
}
