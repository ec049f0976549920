import { useLayoutEffect, useRef } from 'react';
import { type ImperativePanelGroupHandle, Panel, PanelGroup } from 'react-resizable-panels';
import { Outlet, useLocation } from 'react-router';
import { ResizeHandle } from '#renderer/core/records/inspector/resize-handle.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { PANE_BODY_CLASSES, usePaneFocus } from './pane.ts';
import { SecondaryPane } from './secondary-pane.tsx';
import { TabPanels } from './tab-panels.tsx';

/** The id of the main landmark, where the skip link leads. */
export const WORKSPACE_ELEMENT_ID = 'workspace';

const HALF = 50;
const PANE_MIN_SIZE = 20;

/** The central area of the frame: one pane, or two resizable ones. */
export function WorkspaceTabs() {
  const t = useTranslate();
  const { split } = useWorkspaceSplit();
  const group = useRef<ImperativePanelGroupHandle>(null);

  // The group is never remounted, because that would discard the state of every open tab.
  useLayoutEffect(() => {
    if (split && group.current?.getLayout().length === 2) group.current.setLayout([HALF, HALF]);
  }, [split]);

  return (
    <div data-slot="workspace" data-split={split ?? undefined} className="h-full bg-surface-core">
      <PanelGroup ref={group} direction={split === 'horizontal' ? 'vertical' : 'horizontal'}>
        <Panel id="pane-primary" order={1} minSize={PANE_MIN_SIZE}>
          <PrimaryPane />
        </Panel>
        {split && (
          <>
            <ResizeHandle label={t('core.workspace_tabs.resize_panes')} />
            <Panel id="pane-secondary" order={2} defaultSize={HALF} minSize={PANE_MIN_SIZE}>
              <SecondaryPane />
            </Panel>
          </>
        )}
      </PanelGroup>
    </div>
  );
}

function PrimaryPane() {
  const { primary } = useWorkspaceSplit();
  const { pathname } = useLocation();
  return (
    <main
      id={WORKSPACE_ELEMENT_ID}
      tabIndex={-1}
      data-slot="workspace-content"
      {...usePaneFocus('primary')}
      className={`h-full -outline-offset-2 ${PANE_BODY_CLASSES}`}
    >
      <TabPanels tabs={primary.tabs} activeTabId={primary.activeTabId} />
      <ScopedErrorBoundary portee="panel" resetKey={pathname}>
        <Outlet />
      </ScopedErrorBoundary>
    </main>
  );
}
