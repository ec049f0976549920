import { type ReactNode, useMemo, useState } from 'react';
import {
  type InspectorPanels,
  InspectorPanelsByTabContext,
  InspectorPanelsContext,
  type InspectorTabPanels,
  InspectorTabPanelsContext,
} from '#renderer/shell/state/inspector-panels.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';

/** Keeps the inspector panels of every tab, and gives the inspector those of the focused pane's active tab. */
export function TabPanelsProvider({ children }: { children: ReactNode }) {
  const { activeTabId } = useWorkspaceTabs();
  const [by_tab, set_by_tab] = useState<ReadonlyMap<string, InspectorPanels | null>>(new Map());
  const [fallback, setPanels] = useState<InspectorPanels | null>(null);

  const store = useMemo<InspectorTabPanels>(
    () => ({
      setPanelsForTab: (tab_id, panels) =>
        set_by_tab((last) => (last.get(tab_id) === panels ? last : new Map(last).set(tab_id, panels))),
      removeTabPanels: (tab_id) =>
        set_by_tab((last) => (last.has(tab_id) ? new Map([...last].filter(([id]) => id !== tab_id)) : last)),
    }),
    [],
  );

  // An entry that holds null means that the tab shows nothing, not that it has no entry.
  const of_active_tab = activeTabId === null ? undefined : by_tab.get(activeTabId);
  const panels = of_active_tab === undefined ? fallback : of_active_tab;
  const host = useMemo(() => ({ panels, setPanels }), [panels]);

  return (
    <InspectorTabPanelsContext value={store}>
      <InspectorPanelsByTabContext value={by_tab}>
        <InspectorPanelsContext value={host}>{children}</InspectorPanelsContext>
      </InspectorPanelsByTabContext>
    </InspectorTabPanelsContext>
  );
}
