import { type ReactNode, useRef } from 'react';
import { SlotItemBoundary } from '#renderer/core/records/slots/slot-widget-frame.tsx';
import { useInView } from '#renderer/core/views/host/use-in-view.ts';
import { DEFAULT_BLOCK_ROWS, move_block_before } from '#renderer/core/views/saved/dashboard-layout.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { WIDGET_CELL_CLASSES } from '#renderer/ui/widget.tsx';
import { AddBlockMenu } from './add-block-menu.tsx';
import { BlockControls } from './block-controls.tsx';
import { useBlockDrag } from './block-drag.ts';
import type { BlockModel } from './block-model.tsx';

/** The rows that a block's controls add to its height while editing. */
const BLOCK_CONTROLS_ROWS = 2;

export type DashboardGridProps = Omit<BlockModel, 'loading' | 'layout_refused'> & { editing: boolean; label: string };

/** Lays blocks out on 12 columns and, while editing, lets the user move, resize, remove and add them. */
export function DashboardGrid(props: DashboardGridProps) {
  const { layout, onLayoutChange, editing, catalog } = props;
  const grid = useRef<HTMLDivElement>(null);
  const start_drag = useBlockDrag(editing, (id, target_id) => {
    const moved = move_block_before(layout, id, target_id);
    if (moved !== layout) onLayoutChange(moved);
  });

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form fields
    <div
      ref={grid}
      role="group"
      tabIndex={-1}
      aria-label={props.label}
      data-slot="dashboard-grid"
      data-editing={editing ? '' : undefined}
      className="@container grid auto-rows-(--dashboard-row-unit) grid-cols-12 content-start gap-x-3 gap-y-(--dashboard-row-gap) outline-none"
    >
      {layout.blocks.map(({ id, span, rows: own_rows }) => {
        const rows = own_rows ?? catalog.find((entry) => entry.id === id)?.rows ?? DEFAULT_BLOCK_ROWS;
        const content = props.renderBlock(id, { span, rows });
        if (!content) return null;
        return (
          <div
            key={id}
            data-dash-block={id}
            data-span={span}
            data-rows={rows}
            style={{ gridColumn: `span ${span}`, gridRow: `span ${rows + (editing ? BLOCK_CONTROLS_ROWS : 0)}` }}
            className={merge_classes(
              // In a narrow pane a quarter of the width would break figures and titles, so the blocks are stacked.
              'flex min-h-0 min-w-0 flex-col rounded-md @max-[28rem]:col-span-full!',
              editing
                ? 'outline-dashed outline-1 outline-border-strong outline-offset-2'
                : 'has-[>[data-slot=dashboard-block-content]:empty]:hidden',
            )}
          >
            {editing && (
              <BlockControls
                block={{ id, span, rows }}
                name={props.blockLabel(id)}
                layout={layout}
                onLayoutChange={onLayoutChange}
                onDragStart={(event) => start_drag(id, event)}
                onRemoved={() => grid.current?.focus({ preventScroll: true })}
              />
            )}
            <BlockContent>{content}</BlockContent>
          </div>
        );
      })}
      {editing && (
        <AddBlockMenu
          layout={layout}
          catalog={catalog}
          pending={props.catalog_pending}
          onLayoutChange={onLayoutChange}
        />
      )}
    </div>
  );
}

/** A block is mounted, and starts its reads, only once it has been on screen. */
function BlockContent({ children }: { children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const was_seen = useInView(area);
  return (
    <div ref={area} data-slot="dashboard-block-content" className={merge_classes('flex-1', WIDGET_CELL_CLASSES)}>
      {was_seen ? <SlotItemBoundary>{children}</SlotItemBoundary> : <Skeleton />}
    </div>
  );
}
