import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type ImperativePanelHandle, Panel, PanelGroup } from 'react-resizable-panels';
import { Inspector } from '#renderer/core/records/inspector/inspector.tsx';
import { drawer_policy, useLayoutBreakpoints } from '#renderer/core/records/inspector/layout-breakpoints.ts';
import { ResizeHandle } from '#renderer/core/records/inspector/resize-handle.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { INSPECTOR_PLACE } from '#renderer/shell/state/edited-tabs.ts';
import { usePanels } from '#renderer/shell/state/shell-accessors.ts';
import { Explorer } from '#renderer/shell/workspace/explorer.tsx';
import { NavigationJournal } from '#renderer/shell/workspace/navigation-journal.tsx';
import { WorkspaceTabs } from '#renderer/shell/workspace/workspace-tabs.tsx';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { UnsavedPlaceContext } from '#renderer/ui/unsaved-input.ts';
import { LandingTabOpener } from './landing-tab.tsx';
import { layout_key, PANEL_LAYOUT_STORAGE, SHELL_LAYOUT_ID_PREFIX } from './panel-layout.ts';

/** In percent of the group. The workspace takes the rest. */
const EXPLORER_SIZES = { defaultSize: 20, minSize: 12 };
const INSPECTOR_SIZES = { defaultSize: 24, minSize: 14 };
const WORKSPACE_MIN_SIZE = 30;

// Constant elements: React skips them when a panel is toggled or a drawer opens.
export const EXPLORER = (
  <ScopedErrorBoundary portee="panel">
    <Explorer />
  </ScopedErrorBoundary>
);
export const INSPECTOR = (
  <ScopedErrorBoundary portee="panel">
    <UnsavedPlaceContext value={INSPECTOR_PLACE}>
      <Inspector />
    </UnsavedPlaceContext>
  </ScopedErrorBoundary>
);
const WORKSPACE = (
  <ScopedErrorBoundary portee="panel">
    <LandingTabOpener />
    <NavigationJournal />
    <WorkspaceTabs />
  </ScopedErrorBoundary>
);

/** The workspace between the docked side panels. */
export function ShellPanels() {
  const t = useTranslate();
  const { explorerVisible, inspectorVisible, setExplorerVisible, setInspectorVisible } = usePanels();
  const breakpoints = useLayoutBreakpoints();
  const { explorerAsDrawer, inspectorAsDrawer } = drawer_policy(breakpoints);
  const layout = layout_key(breakpoints);
  const explorer = useDockedPanel(explorerVisible, setExplorerVisible, layout, EXPLORER_SIZES);
  const inspector = useDockedPanel(inspectorVisible, setInspectorVisible, layout, INSPECTOR_SIZES);
  const handle_label = t('core.app_shell.resize_panels');

  // The group and the workspace stay mounted across layouts, so that the tabs keep their state. The side panels are
  // keyed by the layout instead: the group only reads stored sizes when one of its panels mounts.
  return (
    <PanelGroup
      direction={breakpoints.orientation === 'portrait' ? 'vertical' : 'horizontal'}
      autoSaveId={SHELL_LAYOUT_ID_PREFIX + layout}
      storage={PANEL_LAYOUT_STORAGE}
      className="min-w-0 flex-1"
    >
      {!explorerAsDrawer && (
        <>
          <Panel key={layout} id="explorer" order={1} {...explorer.panel}>
            {EXPLORER}
          </Panel>
          <ResizeHandle label={handle_label} onDragging={explorer.onDragging} />
        </>
      )}
      <Panel id="workspace-panel" order={2} minSize={WORKSPACE_MIN_SIZE}>
        {WORKSPACE}
      </Panel>
      {!inspectorAsDrawer && (
        <>
          <ResizeHandle label={handle_label} onDragging={inspector.onDragging} />
          <Panel key={layout} id="inspector" order={3} {...inspector.panel}>
            {INSPECTOR}
          </Panel>
        </>
      )}
    </PanelGroup>
  );
}

/** Keeps a collapsible panel and its flag in step, in both directions. At the start the stored sizes decide. */
function useDockedPanel(
  visible: boolean,
  set_visible: (visible: boolean) => void,
  layout: string,
  sizes: typeof EXPLORER_SIZES,
) {
  const ref = useRef<ImperativePanelHandle>(null);
  const known_visible = useRef(visible);
  /** Null while the library restores the sizes of a new layout: what it reports then is not the user's doing. */
  const settled_layout = useRef<string | null>(layout);
  /** The library only remembers the size of a panel that was collapsed by a call, not by a drag. */
  const size_before_drag = useRef(0);

  function report(is_expanded: boolean) {
    if (settled_layout.current !== layout || known_visible.current === is_expanded) return;
    known_visible.current = is_expanded;
    set_visible(is_expanded);
  }

  const apply_flag = useEffectEvent(() => {
    const panel = ref.current;
    try {
      if (!panel || panel.isExpanded() === visible) return;
      if (!visible) panel.collapse();
      else if (size_before_drag.current > 0) panel.resize(size_before_drag.current);
      else panel.expand();
      size_before_drag.current = 0;
    } catch {
      // The library throws while it has no layout yet. The flag is applied again at its next change.
    }
  });

  useLayoutEffect(() => {
    if (known_visible.current === visible) return;
    known_visible.current = visible;
    apply_flag();
  }, [visible]);

  useLayoutEffect(() => {
    if (settled_layout.current === layout) return;
    settled_layout.current = null;
    size_before_drag.current = 0;
    // The library may take a second render to settle; the next animation frame still comes before the paint.
    const frame = requestAnimationFrame(() => {
      apply_flag();
      settled_layout.current = layout;
    });
    return () => cancelAnimationFrame(frame);
  }, [layout]);

  return {
    panel: {
      ref,
      ...sizes,
      collapsible: true,
      inert: !visible,
      onCollapse: () => report(false),
      onExpand: () => report(true),
    },
    onDragging: (has_started: boolean) => {
      if (has_started && ref.current?.isExpanded()) size_before_drag.current = ref.current.getSize();
    },
  };
}
