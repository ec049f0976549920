import { memo, type ReactNode, Suspense, use, useCallback, useEffect, useMemo } from 'react';
import { EditedRecordContext } from '#renderer/core/views/cells/left-edits.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  type InspectorPanels,
  InspectorPanelsByTabContext,
  InspectorPanelsContext,
  InspectorTabPanelsContext,
} from '#renderer/shell/state/inspector-panels.ts';
import { RecordPanelTabContext, TabReopenedContext } from '#renderer/shell/state/tab-context.ts';
import { tab_element_id, tab_panel_element_id, tab_view_key } from '#renderer/shell/state/tab-ids.ts';
import type { PaneTabs, WorkspaceTab } from '#renderer/shell/state/types.ts';
import { DialogsShownContext } from '#renderer/ui/dialog.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { first_focusable } from '#renderer/ui/lost-focus.ts';
import { UnsavedPlaceContext } from '#renderer/ui/unsaved-input.ts';

/** Every tab of a pane stays mounted and keeps its state; only the active one is visible. */
export function TabPanels({ tabs, activeTabId }: PaneTabs) {
  return tabs.map((tab) => <MountedTab key={tab.id} tab={tab} active={tab.id === activeTabId} />);
}

const MountedTab = memo(function MountedTab({ tab, active }: { tab: WorkspaceTab; active: boolean }) {
  const { id: tab_id, title: label } = tab;
  const edited_record = useCallback(() => ({ label, tab_id }), [label, tab_id]);
  return (
    <div
      role="tabpanel"
      id={tab_panel_element_id(tab.id)}
      aria-labelledby={tab_element_id(tab.id)}
      hidden={!active}
      // Gets the focus when what had it leaves the screen.
      tabIndex={-1}
      data-slot="workspace-tab-panel"
      className="h-full shrink-0 -outline-offset-2"
    >
      <ScopedErrorBoundary portee="panel" resetKey={tab.content}>
        <TabPanel tabId={tab.id} active={active}>
          <div key={tab_view_key(tab)} className="relative flex h-full flex-col overflow-auto">
            <TabReopenedContext value={tab.reopened ?? 0}>
              <Suspense>
                <EditedRecordContext value={edited_record}>{tab.content ?? <UnavailableScreen />}</EditedRecordContext>
                <HandOverFocus panel_id={tab_panel_element_id(tab.id)} />
              </Suspense>
            </TabReopenedContext>
          </div>
        </TabPanel>
      </ScopedErrorBoundary>
    </div>
  );
});

/** The panel may have the focus before its screen is loaded: the screen's main part then takes it over. */
function HandOverFocus({ panel_id }: { panel_id: string }) {
  useEffect(() => {
    const panel = document.getElementById(panel_id);
    if (panel && panel === document.activeElement) first_focusable(panel)?.focus({ preventScroll: true });
  }, [panel_id]);
  return null;
}

/** For an explorer entry whose screen is not registered. */
function UnavailableScreen() {
  const t = useTranslate();
  return (
    <EmptyState
      headingLevel="h2"
      title={t('core.workspace_tabs.unavailable')}
      description={t('core.workspace_tabs.unavailable_description')}
      className="flex-1"
    />
  );
}

type TabPanelProps = { tabId: string; active: boolean; children?: ReactNode };

/** Tells the views inside which tab they are in, and keeps the inspector panels that they hand over under that tab. */
export function TabPanel({ tabId, active, children }: TabPanelProps) {
  const store = use(InspectorTabPanelsContext);
  const panels_by_tab = use(InspectorPanelsByTabContext);
  // Read only outside the frame: inside it, the enclosing host changes with every tab switch.
  const outer = store && panels_by_tab ? null : use(InspectorPanelsContext);

  const set_outer_panels = outer?.setPanels;
  const setPanels = useCallback(
    (next: InspectorPanels | null) => (store ? store.setPanelsForTab(tabId, next) : set_outer_panels?.(next)),
    [store, tabId, set_outer_panels],
  );

  const panels = (panels_by_tab ? panels_by_tab.get(tabId) : outer?.panels) ?? null;
  const host = useMemo(() => ({ panels, setPanels }), [panels, setPanels]);
  const tab = useMemo(() => ({ tabId, active }), [tabId, active]);
  return (
    <RecordPanelTabContext value={tab}>
      <InspectorPanelsContext value={host}>
        <UnsavedPlaceContext value={tabId}>
          <DialogsShownContext value={active}>{children}</DialogsShownContext>
        </UnsavedPlaceContext>
      </InspectorPanelsContext>
      <ForgetPanelsOnUnmount tabId={tabId} />
    </RecordPanelTabContext>
  );
}

/** Placed after the views, so that it is cleaned up after them: their own cleanup writes null into the entry. */
function ForgetPanelsOnUnmount({ tabId }: { tabId: string }) {
  const store = use(InspectorTabPanelsContext);
  useEffect(() => () => store?.removeTabPanels(tabId), [store, tabId]);
  return null;
}
