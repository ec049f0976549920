import { createContext, useContext } from 'react';
import { icon_name } from './icon-names.ts';
import type { ExplorerMenuItem, ModuleExplorer, WorkspaceTab } from './types.ts';

/** By module id, in the order in which the modules were added. */
export type ModuleExplorers = ReadonlyMap<string, ModuleExplorer>;

/** Each explorer provider copies the map that it receives, adds its own modules and provides the copy. */
export const ModuleExplorersContext = createContext<ModuleExplorers>(new Map());

export function useModuleExplorers(): ModuleExplorers {
  return useContext(ModuleExplorersContext);
}

/** The entry that opens when the user goes to the module. */
export function module_landing_entry(explorer: ModuleExplorer | undefined): ExplorerMenuItem | undefined {
  return explorer?.menu.find((entry) => entry.tabId === explorer.landing) ?? explorer?.menu[0];
}

export function module_menu_tab(entry: ExplorerMenuItem, moduleId: string): WorkspaceTab {
  return { id: entry.tabId, title: entry.label, icon: icon_name(entry.icon), content: entry.content, moduleId };
}
