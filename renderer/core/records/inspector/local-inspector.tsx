/*
 * Gives a screen its own inspector beside it. The host keeps the panels in state and provides the
 * setter through context; a screen inside publishes its panels, and the chosen layout then renders
 * an inspector that reads them from the same context. One layout has a fixed width, the other a
 * handle and a memory of the user's width in pixels.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { type ImperativePanelHandle, Panel, PanelGroup } from 'react-resizable-panels';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  type InspectorPanels,
  InspectorPanelsContext,
  LocalInspectorContext,
} from '#renderer/shell/state/inspector-panels.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Inspector } from './inspector.tsx';
import type { InspectorSplitKeys } from './inspector-tabs.tsx';
import { useLayoutBreakpoints } from './layout-breakpoints.ts';
import { ResizeHandle } from './resize-handle.tsx';
import { percent_of, type SplitSizeVariables, split_pane_sizes, useMeasuredSizes } from './split-sizes.ts';

const LOCAL_INSPECTOR_SIZE_VARS: SplitSizeVariables = {
  width: '--local-inspector-width',
  min: '--local-inspector-min-width',
  max: '--local-inspector-max-width',
  rest_min: '--local-inspector-main-min-width',
};

type LocalInspectorHostProps = { children: ReactNode; resizable?: boolean; split?: InspectorSplitKeys };

/** Shows the panels of the screen inside it next to that screen, instead of in the frame's inspector. */
export function LocalInspectorHost({ children, resizable = false, split }: LocalInspectorHostProps) {
  // Null means that no screen has published anything, and both layouts then leave out the
  // inspector.
  const [panels, setPanels] = useState<InspectorPanels | null>(null);
  // Changes with the panels alone, so a rerender of the host by itself doesn't reach the context's
  // consumers.
  const host = useMemo(() => ({ panels, setPanels }), [panels]);
  // The two layouts are different component types, so switching `resizable` mounts the screen
  // again and loses its state.
  const Layout = resizable ? ResizableLocalInspector : FixedLocalInspector;
  return (
    <LocalInspectorContext value={true}>
      <InspectorPanelsContext value={host}>
        <Layout panels={panels} split={split}>
          {children}
        </Layout>
      </InspectorPanelsContext>
    </LocalInspectorContext>
  );
}

type LayoutProps = { children: ReactNode; panels: InspectorPanels | null; split?: InspectorSplitKeys };

function FixedLocalInspector({ children, panels, split }: LayoutProps) {
  // In a compact window the inspector lies over the screen's right edge instead of taking room
  // from it.
  const { isCompact } = useLayoutBreakpoints();
  return (
    <div data-slot="local-inspector-host" className="relative flex h-full min-h-0 min-w-0 flex-1">
      <div className="flex min-h-0 min-w-0 flex-1 flex-col">{children}</div>
      {panels && (
        <div
          data-slot="local-inspector"
          className={merge_classes(
            'w-(--row-panel-width) max-w-full shrink-0 border-border-subtle border-l',
            isCompact && 'absolute inset-y-0 right-0 z-drawer shadow-lg',
          )}
        >
          <Inspector conversation={false} split={split} />
        </div>
      )}
    </div>
  );
}

/** Reopens the inspector at the width that the user left it. */
export function ResizableLocalInspector({ children, panels, split }: LayoutProps) {
  const t = useTranslate();
  const container = useRef<HTMLDivElement>(null);
  const inspector = useRef<ImperativePanelHandle>(null);
  // In pixels, 0 until the user resizes. It lives here rather than in the panel because the panel
  // unmounts when there are no panels. Being a ref, it changes without a render.
  const remembered_width = useRef(0);
  const measure = useMeasuredSizes(container, LOCAL_INSPECTOR_SIZE_VARS);
  // Read again on each render, so a reopened inspector mounts with the remembered width as its
  // default size.
  const sizes = split_pane_sizes(measure, remembered_width.current);

  // The group keeps percentages; when the container changes, the inspector keeps its width in pixels instead.
  useEffect(() => {
    // Depends on the measure alone: it corrects the size after the container changes and doesn't
    // interfere while the user drags. Before the first measure there is no size to apply.
    const size = split_pane_sizes(measure, remembered_width.current)?.defaultSize;
    if (size !== undefined) inspector.current?.resize(size);
  }, [measure]);

  // Only what the user does is remembered: a width forced by a narrow container must not outlast it.
  function remember_width() {
    // The panel reports a percentage, which is turned into pixels: 50 percent of a container of
    // 1200 is remembered as 600. In a container of 1100 the inspector then comes back at 600, not
    // at 550.
    if (measure && inspector.current) remembered_width.current = percent_of(inspector.current.getSize(), measure.total);
  }

  return (
    <div ref={container} data-slot="local-inspector-host" className="relative h-full min-h-0 min-w-0 flex-1">
      <PanelGroup direction="horizontal">
        <Panel
          id="local-inspector-main"
          order={1}
          minSize={panels ? sizes?.restMinSize : undefined}
          className="flex flex-col"
        >
          {children}
        </Panel>
        {panels && (
          <>
            <ResizeHandle
              data-slot="local-inspector-handle"
              label={t('core.inspector.resize_panel')}
              onDragging={remember_width}
              onKeyUp={remember_width}
            />
            <Panel
              key={measure ? 'measured' : 'unmeasured'}
              ref={inspector}
              id="local-inspector-panel"
              order={2}
              defaultSize={sizes?.defaultSize}
              minSize={sizes?.minSize}
              maxSize={sizes?.maxSize}
            >
              <Inspector conversation={false} split={split} />
            </Panel>
          </>
        )}
      </PanelGroup>
    </div>
  );
}
