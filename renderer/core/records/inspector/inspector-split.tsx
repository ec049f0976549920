/*
 * Puts two inspector panes next to each other with a draggable handle between them. The container
 * is measured first, the measure is turned into sizes and limits for the panel group, and the left
 * panel then mounts again to take its default size.
 */
import { type ReactNode, useRef } from 'react';
import { Panel, PanelGroup } from 'react-resizable-panels';
import { InspectorPane } from './inspector-pane.tsx';
import { ResizeHandle } from './resize-handle.tsx';
import { type SplitSizeVariables, split_pane_sizes, useMeasuredSizes } from './split-sizes.ts';

/**
 * Both minimums read the same variable, so neither side can be squeezed further than the other.
 */
const INSPECTOR_SPLIT_SIZE_VARS: SplitSizeVariables = {
  width: '--inspector-pane-width',
  min: '--inspector-pane-min-width',
  rest_min: '--inspector-pane-min-width',
};

type InspectorSplitProps = {
  left: ReactNode;
  right: ReactNode;
  leftLabel: string;
  rightLabel: string;
  handleLabel: string;
};

/** Two inspector panels side by side. */
export function InspectorSplit({ left, right, leftLabel, rightLabel, handleLabel }: InspectorSplitProps) {
  const container = useRef<HTMLDivElement>(null);
  const measure = useMeasuredSizes(container, INSPECTOR_SPLIT_SIZE_VARS);
  // Undefined sizes go to the panels as they are until there is a measure, hence the optional
  // access below.
  const sizes = split_pane_sizes(measure);
  return (
    <div ref={container} data-slot="inspector-split" className="relative h-full min-h-0">
      <PanelGroup direction="horizontal">
        {/* A panel only reads its default size when it mounts, so it mounts again with the first measure. */}
        <Panel
          key={measure ? 'measured' : 'unmeasured'}
          id="inspector-split-left"
          order={1}
          defaultSize={sizes?.defaultSize}
          minSize={sizes?.minSize}
          maxSize={sizes?.maxSize}
        >
          <Side label={leftLabel}>{left}</Side>
        </Panel>
        <ResizeHandle label={handleLabel} />
        <Panel id="inspector-split-right" order={2} minSize={sizes?.restMinSize}>
          <Side label={rightLabel}>{right}</Side>
        </Panel>
      </PanelGroup>
    </div>
  );
}

/**
 * The labelled section is already a region; `region={false}` keeps the pane's body from announcing
 * a second one under the same name.
 */
function Side({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section aria-label={label} className="h-full">
      <InspectorPane titre={label} region={false}>
        {children}
      </InspectorPane>
    </section>
  );
}
