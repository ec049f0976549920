/*
 * Builds explorers for primary modules that declare no tables, and lets one of them, the host,
 * list and create the firm's own tables. The read of those tables feeds the host's tree and
 * creations, and the tree's create action sets the state that mounts the assistant. Once the
 * assistant reports a new or existing table, its entry is opened in a tab, the application
 * navigates to the owning module and the assistant closes.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedModule, ModulePage } from '#renderer/manifest/declared-modules.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { ModuleExplorersContext, module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import type { ExplorerMenuItem, ModuleExplorer } from '#renderer/shell/state/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { dashboard_entry, entity_table_entry } from './menu-entries.ts';
import { type ExplorerScreens, useExplorerScreens } from './screens.tsx';
import { type FirmTableEntry, resolve_table_target, type TableTarget, target_label } from './table-targets.ts';

type Declarations = {
  modules: readonly GeneratedModule[];
  manifeste: readonly ModuleManifestEntry[];
  vocabularies: ReadonlySet<string>;
  navigate: (path: string) => void;
};
type FirmTablesProps = Declarations & { pages: readonly ModulePage[]; children: ReactNode };
/**
 * What the drawing helpers need from the provider; open_create is present only for the host.
 */
type Drawing = { screens: ExplorerScreens; t: Translate; open_create?: () => void };

/** Stands for those that could not be read, or not yet. */
const NO_TABLES: readonly FirmTableEntry[] = [];

/** The explorers of the primary modules without tables. One of them lists the firm's own tables and creates them. */
export function FirmTablesExplorerProvider({ pages, children, ...declarations }: FirmTablesProps) {
  const t = useTranslate();
  const screens = useExplorerScreens();
  const incoming = useModuleExplorers();
  const [is_creating, set_creating] = useState(false);
  // The first page whose table creation is available becomes the host. With null there is no host:
  // no tree is built and the assistant cannot mount.
  const host_id = pages.find(({ create_table }) => create_table?.available)?.id ?? null;
  const { useFirmTables } = screens;
  // This hook comes from the context, so the screens must keep supplying the same one while the
  // provider is mounted, or the order of hooks would change.
  const read = useFirmTables(host_id);
  const is_error = read.isError;
  // An error hides data from an earlier read too. The shared constant keeps the memo below stable
  // and marks the absence of a result, which an empty array from a successful read does not.
  const tables = is_error ? NO_TABLES : (read.data ?? NO_TABLES);
  const { manifeste } = declarations;

  const explorers = useMemo(() => {
    const completed = new Map(incoming);
    for (const page of pages) {
      const is_host = page.id === host_id;
      const open_create = is_host ? () => set_creating(true) : undefined;
      const drawing = { screens, t, open_create };
      const module = manifeste.find(({ id }) => id === page.id);
      // For a page that is not the host the spread receives false and adds nothing, leaving tree
      // and creations undefined.
      completed.set(page.id, {
        landing: page.dashboard_tab_id,
        menu: [page_entry(page, module, is_host, drawing)],
        ...(is_host && firm_tables_lists(page.id, tables, is_error, drawing)),
      });
    }
    return completed;
  }, [incoming, pages, manifeste, host_id, tables, is_error, screens, t]);

  // The assistant gets the table from the result of refetch, because the tables of this render
  // predate its creation. The result is undefined if the read brings no table with that id.
  return (
    <ModuleExplorersContext value={explorers}>
      {children}
      {is_creating && host_id && (
        <TableCreationWizardHost
          {...declarations}
          moduleId={host_id}
          firmTables={tables}
          onClose={() => set_creating(false)}
          onCreated={async (table_id) => (await read.refetch()).data?.find(({ id }) => id === table_id)}
        />
      )}
    </ModuleExplorersContext>
  );
}

function page_entry(
  page: ModulePage,
  module: ModuleManifestEntry | undefined,
  hosts_tables: boolean,
  { screens, t, open_create }: Drawing,
): ExplorerMenuItem {
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const Page = screens.module_pages[page.id];
  const tabId = page.dashboard_tab_id;
  // Without a page component or a manifest entry, the module gets a dashboard entry around the
  // empty-module screen, which can offer creation when open_create is given.
  if (!Page || !module)
    return dashboard_entry(tabId, screens.empty_module({ module: page, hosts_tables, open_create }), t);
  return { tabId, label: localized(module.labels), icon: declared_icon(module.icone) ?? Icon.Table, content: <Page /> };
}

function firm_tables_lists(
  module_id: string,
  tables: readonly FirmTableEntry[],
  is_error: boolean,
  { screens, t, open_create }: Drawing,
): Pick<ModuleExplorer, 'creations' | 'tree'> {
  const listed = tables.filter(({ type }) => type === 'simple');
  // Compares identity, not length. A firm with no tables yields another empty array and gets the
  // "no tables" text, while a pending read gets an empty label.
  const is_awaited = tables === NO_TABLES && !is_error;
  return {
    creations: Object.fromEntries(
      listed.map((table) => {
        // The creation shares tab id and label with the tree entry and differs only in its
        // content, drawn with creating set to true.
        const { tabId, label, content } = firm_table_entry(module_id, table, screens, true);
        return [table.id, { kind: 'tab', tabId, label, content }];
      }),
    ),
    tree: {
      title: t('generated.navigation.tables'),
      entries: listed.map((table) => firm_table_entry(module_id, table, screens)),
      createLabel: t('generated.navigation.new_table'),
      onOpenCreate: open_create,
      emptyLabel: is_awaited
        ? ''
        : t(is_error ? 'generated.navigation.tables_unreadable' : 'generated.navigation.no_tables'),
    },
  };
}

function firm_table_entry(module_id: string, table: FirmTableEntry, screens: ExplorerScreens, creating = false) {
  const content = screens.firm_table(table, { creating });
  // Table t1 of the notebook module gets the tab id "notebook:firm-table:t1".
  return { tabId: `${module_id}:firm-table:${table.id}`, label: table.name, icon: Icon.Table, content };
}

type WizardHostProps = Declarations & {
  moduleId: string;
  firmTables: readonly FirmTableEntry[];
  onClose: () => void;
  /** Reads the firm's tables again and returns the new one. */
  onCreated: (table_id: string) => Promise<FirmTableEntry | undefined>;
};

/** The assistant that creates a table, and the ways out of it: to the new table, or to one that exists already. */
export function TableCreationWizardHost(props: WizardHostProps) {
  const { moduleId, firmTables, modules, manifeste, vocabularies, navigate, onClose, onCreated } = props;
  const screens = useExplorerScreens();
  const { openTabInPlace } = useShellActions();
  // Shared by canOpenExisting and open_existing, so what is offered as openable and what opens
  // follow the same lookup.
  const resolve = (target: TableTarget) => resolve_table_target(target, firmTables, modules);

  // Each way out ends here. A module that the manifest does not list leads to the root path.
  function open(entry: ExplorerMenuItem, module_id: string) {
    openTabInPlace(module_menu_tab(entry, module_id));
    navigate(manifeste.find(({ id }) => id === module_id)?.path ?? '/');
    onClose();
  }

  function open_existing(target: TableTarget) {
    const found = resolve(target);
    if (found?.kind === 'firm') open(firm_table_entry(moduleId, found.table, screens), moduleId);
    // Stops for a target that was not found and for the firm table opened just above; what remains
    // is a generated table, opened under its own module and not under the host.
    if (found?.kind !== 'generated') return;
    const { table, module } = found;
    open(entity_table_entry(table, screens.generated_table({ table, vocabularies })), module.id);
  }

  async function open_created(table_id: string) {
    const table = await onCreated(table_id);
    // Without a table nothing opens and onClose is not called, so the assistant stays on screen.
    if (table) open(firm_table_entry(moduleId, table, screens), moduleId);
  }

  return (
    <LazyBoundary fallback={null}>
      {screens.table_assistant({
        moduleId,
        onClose,
        onCreated: open_created,
        resolveExistingLabel: (target) => target_label(target, firmTables, manifeste),
        canOpenExisting: (target) => resolve(target) !== null,
        onOpenExisting: open_existing,
      })}
    </LazyBoundary>
  );
}
