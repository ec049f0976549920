import { useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { type ModuleEntry, module_by_path } from '#renderer/manifest/runtime/module-entries.ts';
import { module_landing_entry, module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useReadWorkspaceSplit, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { find_tab_to_activate, tab_element } from '#renderer/shell/state/tab-ids.ts';

/** Returns the id of the tab that it activated or opened, which gets the keyboard focus on the next frame. */
export type GoToModule = (module: ModuleEntry) => string | undefined;

/**
 * Combines a route change with the activation or opening of the module's landing tab. Callers can
 * pass the returned id to `remember_tab`, so that a closing menu leaves the focus on that tab.
 */
export function useGoToModule(): GoToModule {
  const navigate = useNavigate();
  const { activateTab, openTab } = useShellActions();
  const read_panes = useReadWorkspaceSplit();
  const current = { pathname: useLocation().pathname, explorers: useModuleExplorers() };
  const latest = useRef(current);
  // The ref gives the callback the latest path and explorers without changing its identity each
  // time they change.
  useLayoutEffect(() => {
    latest.current = current;
  });
  const focus_frame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(focus_frame.current), []);

  return useCallback(
    (module) => {
      const { pathname, explorers } = latest.current;
      cancelAnimationFrame(focus_frame.current);
      // Utility modules only change the route; no tab is touched, so there is no id to return.
      if (module.group === 'utility') {
        void navigate(module.path);
        return undefined;
      }

      // Skipped when the path already belongs to the module, which keeps the current place within
      // it.
      if (module_by_path(pathname)?.id !== module.id) void navigate(module.path);
      const entry = module_landing_entry(explorers.get(module.id));
      if (!entry) return undefined;

      const panes = read_panes();
      const found = find_tab_to_activate(panes, panes.focusedPane, entry.tabId);
      if (found?.action === 'activate') activateTab(found.id);
      else openTab(module_menu_tab(entry, module.id));

      const tab_id = found?.id ?? entry.tabId;
      // A tab that was just opened has no element until React renders it, hence the wait. A later
      // call or an unmount cancels the pending focus.
      focus_frame.current = requestAnimationFrame(() => tab_element(tab_id)?.focus());
      return tab_id;
    },
    [navigate, activateTab, openTab, read_panes],
  );
}

/** For a menu or dialog whose choice may open a tab: the focus then stays on that tab instead of going back to the opener. */
export function useFocusStaysOnTab() {
  const tab_id = useRef<string>(undefined);
  return {
    remember_tab: (id: string | undefined) => {
      tab_id.current = id;
    },
    onCloseAutoFocus: (event: Event) => {
      // The default return of focus is stopped only if the tab's element exists; otherwise the
      // focus would be left nowhere. The id is then cleared so that it counts for one closing
      // only.
      if (tab_id.current !== undefined && tab_element(tab_id.current)) event.preventDefault();
      tab_id.current = undefined;
    },
  };
}
