import { type ComponentType, createContext, type ReactNode, useContext } from 'react';
import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import type { GeneratedModule, GeneratedTable, ModulePage } from '#renderer/manifest/declared-modules.ts';
import { LazyProcessPage } from '#renderer/modules/processes/runs/process-tab-resolver.tsx';
import { useFirmTables } from '#renderer/modules/tables/firm/firm-tables.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { EntityTable } from './entity-table.tsx';
import type { FirmTableEntry, TableTarget } from './table-targets.ts';

export type GeneratedTableOpening = {
  table: GeneratedTable;
  /** The codes of the value lists that the modules declare. */
  vocabularies: ReadonlySet<string>;
  /** The pinned view to start on. */
  view?: SavedViewDescriptor;
  /** Starts with the creation form open. */
  creating?: boolean;
};

export type FirmTablesRead = {
  data?: readonly FirmTableEntry[];
  isError: boolean;
  refetch: () => Promise<{ data?: readonly FirmTableEntry[] }>;
};

export type TableAssistantProps = {
  moduleId: string;
  onClose: () => void;
  onCreated: (table_id: string) => Promise<void>;
  resolveExistingLabel: (target: TableTarget) => string | undefined;
  canOpenExisting: (target: TableTarget) => boolean;
  onOpenExisting: (target: TableTarget) => void;
};

/** What the entries of the explorers open. */
export type ExplorerScreens = {
  transverse_dashboard: ReactNode;
  documentation_dashboard: ReactNode;
  directory_dashboard: ReactNode;
  module_dashboard: (module: GeneratedModule) => ReactNode;
  generated_table: (opening: GeneratedTableOpening) => ReactNode;
  module_pages: Readonly<Partial<Record<string, ComponentType>>>;
  /** The page of a module that has neither tables nor a page of its own. */
  empty_module: (page: { module: ModulePage; hosts_tables: boolean; open_create?: () => void }) => ReactNode;
  useFirmTables: (module_id: string | null) => FirmTablesRead;
  firm_table: (table: FirmTableEntry, options: { creating: boolean }) => ReactNode;
  table_assistant: (props: TableAssistantProps) => ReactNode;
};

const ApprovalsPage = lazy_component(
  async () => (await import('#renderer/core/records/approvals/approvals-page.tsx')).ApprovalsPage,
);
const EmptyModulePage = lazy_component(
  async () => (await import('#renderer/modules/tables/firm/empty-module-page.tsx')).EmptyModulePage,
);
const FirmTableView = lazy_component(
  async () => (await import('#renderer/modules/tables/firm/firm-table-view.tsx')).FirmTableView,
);
const NotebookAssistant = lazy_component(
  async () => (await import('#renderer/modules/tables/firm/notebook-assistant.tsx')).NotebookAssistant,
);

const load_dashboards = () => import('#renderer/modules/dashboard/dashboards.tsx');
const TransverseDashboard = lazy_component(async () => (await load_dashboards()).TransverseDashboard);
const DocumentationDashboard = lazy_component(async () => (await load_dashboards()).DocumentationDashboard);
const DirectoryDashboard = lazy_component(async () => (await load_dashboards()).DirectoryDashboard);
const GeneratedModuleDashboard = lazy_component(async () => (await load_dashboards()).GeneratedModuleDashboard);

/** By module id: the page that a primary module without tables shows in place of the generic one. */
export const MODULE_PAGE_REGISTRY: ExplorerScreens['module_pages'] = {
  approvals: ApprovalsPage,
  process: LazyProcessPage,
};

/** Import each component with `lazy_component`, so that its code is only fetched when it is opened. */
export const EXPLORER_SCREENS: ExplorerScreens = {
  transverse_dashboard: <TransverseDashboard />,
  documentation_dashboard: <DocumentationDashboard />,
  directory_dashboard: <DirectoryDashboard />,
  module_dashboard: (module) => <GeneratedModuleDashboard module={module} />,
  module_pages: MODULE_PAGE_REGISTRY,
  generated_table: (opening) => <EntityTable {...opening} />,
  empty_module: (page) => <EmptyModulePage {...page} />,
  useFirmTables,
  firm_table: (table, { creating }) => <FirmTableView table={table} initial_creation_open={creating} />,
  table_assistant: (props) => <NotebookAssistant {...props} />,
};

export const ExplorerScreensContext = createContext(EXPLORER_SCREENS);

export function useExplorerScreens(): ExplorerScreens {
  return useContext(ExplorerScreensContext);
}
