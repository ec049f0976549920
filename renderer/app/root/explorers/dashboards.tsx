/*
 * Adds the explorers of the two coded dashboards, the transverse one and the directory's. Each
 * provider reads the explorers from the context above, copies the map, sets its own module in the
 * copy and publishes the result to its children, so their nesting decides what each one sees.
 */
import { type ReactNode, useMemo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  DASHBOARD_MODULE_ID,
  DIRECTORY_DASHBOARD_TAB_ID,
  TRANSVERSE_DASHBOARD_TAB,
} from '#renderer/modules/dashboard/dashboard-tabs.ts';
import { ModuleExplorersContext, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { dashboard_entry } from './menu-entries.ts';
import { useExplorerScreens } from './screens.tsx';

export function DashboardExplorerProvider({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const incoming = useModuleExplorers();
  const content = useExplorerScreens().transverse_dashboard;
  const explorers = useMemo(() => {
    const { id, title } = TRANSVERSE_DASHBOARD_TAB;
    // The label comes after the spread, so the tab's own title replaces the one from
    // dashboard_entry.
    const menu = [{ ...dashboard_entry(id, content, t), label: title }];
    return new Map(incoming).set(DASHBOARD_MODULE_ID, { menu, landing: id });
  }, [incoming, content, t]);
  return <ModuleExplorersContext value={explorers}>{children}</ModuleExplorersContext>;
}

/** Gives the directory its own dashboard; its tables are added by `GeneratedModulesExplorerProvider`. */
export function DirectoryExplorerProvider({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const incoming = useModuleExplorers();
  const content = useExplorerScreens().directory_dashboard;
  const explorers = useMemo(() => {
    const menu = [dashboard_entry(DIRECTORY_DASHBOARD_TAB_ID, content, t)];
    // Works on a copy, because the incoming map is shared with the providers above and a changed
    // map needs a new identity to reach consumers.
    return new Map(incoming).set('annuaire', { menu, landing: DIRECTORY_DASHBOARD_TAB_ID });
  }, [incoming, content, t]);
  return <ModuleExplorersContext value={explorers}>{children}</ModuleExplorersContext>;
}
