import { useLayoutEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { module_by_path } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { module_landing_entry, module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { new_blank_tab } from '#renderer/shell/workspace/new-tab-page.tsx';

const ROOT_PATH = '/';

/** Opens the first tab of the window, once. At a module's path it waits until that module has published its explorer. */
export function LandingTabOpener() {
  const { pathname } = useLocation();
  const { isActive } = useModules();
  const explorers = useModuleExplorers();
  const { primary, secondary } = useWorkspaceSplit();
  const { openTab } = useShellActions();
  const has_tabs = primary.tabs.length + secondary.tabs.length > 0;
  const has_decided = useRef(false);

  useLayoutEffect(() => {
    if (has_tabs) has_decided.current = true;
    if (has_decided.current) return;

    const module = module_by_path(pathname);
    // The path of a module that is switched off is about to be redirected.
    const entry = module && isActive(module.id) ? module_landing_entry(explorers.get(module.id)) : undefined;
    const tab = pathname === ROOT_PATH ? new_blank_tab() : module && entry && module_menu_tab(entry, module.id);
    if (!tab) return;
    has_decided.current = true;
    openTab(tab);
  }, [has_tabs, pathname, explorers, isActive, openTab]);

  return null;
}
