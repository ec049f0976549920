import { type ComponentType, createContext, type ReactNode, useContext } from 'react';
import type { SavedViewDescriptor } from '#renderer/core/views/saved/saved-views.ts';
import type { GeneratedModule, GeneratedTable, ModulePage } from '#renderer/manifest/declared-modules.ts';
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

/** What the entries of the explorers open. An entry whose screen is not listed opens an empty tab. */
export type ExplorerScreens = {
  transverse_dashboard?: ReactNode;
  directory_dashboard?: ReactNode;
  module_dashboard?: (module: GeneratedModule) => ReactNode;
  generated_table?: (opening: GeneratedTableOpening) => ReactNode;
  module_pages: Readonly<Partial<Record<string, ComponentType>>>;
  /** The page of a module that has neither tables nor a page of its own. */
  empty_module?: (page: { module: ModulePage; hosts_tables: boolean; open_create?: () => void }) => ReactNode;
  /** Without it the explorer has no list of the firm's own tables. */
  useFirmTables?: (module_id: string | null) => FirmTablesRead;
  firm_table?: (table: FirmTableEntry, options: { creating: boolean }) => ReactNode;
  /** Without it no table can be created from the explorer. */
  table_assistant?: (props: TableAssistantProps) => ReactNode;
};

/** By module id: the page that a primary module without tables shows in place of the generic one. */
export const MODULE_PAGE_REGISTRY: ExplorerScreens['module_pages'] = {};

/** Import each component with `lazy_component`, so that its code is only fetched when it is opened. */
const EXPLORER_SCREENS: ExplorerScreens = { module_pages: MODULE_PAGE_REGISTRY };

export const ExplorerScreensContext = createContext(EXPLORER_SCREENS);

export function useExplorerScreens(): ExplorerScreens {
  return useContext(ExplorerScreensContext);
}
