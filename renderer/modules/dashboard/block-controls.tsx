/*
 * Draws the toolbar of one block in an edited grid: drag handle, name, width and height choices,
 * and removal. The handlers here derive a new layout from the `layout` prop and pass it to
 * `onLayoutChange`, so the toolbar shows a change only after the caller renders it again. Pointer
 * dragging is left to `onDragStart`, while the arrow keys are handled here.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import type { BlockSize } from '#renderer/core/records/slots/widget-contribution.ts';
import {
  BLOCK_ROWS,
  BLOCK_ROWS_LABELS,
  BLOCK_ROWS_SIZES,
  BLOCK_SPAN_FRACTIONS,
  BLOCK_SPAN_LABELS,
  BLOCK_SPANS,
  type DashboardLayout,
  move_block_by,
  remove_block,
  set_block_rows,
  set_block_span,
} from '#renderer/core/views/saved/dashboard-layout.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

/**
 * Offsets count places in the block order, not grid cells: ArrowUp goes back one block, just like
 * ArrowLeft, even when a row holds several blocks.
 */
const MOVE_OFFSETS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

type BlockControlsProps = {
  /**
   * The id must be the one used in `layout`, since the layout functions look the block up by it.
   */
  block: BlockSize & { id: string };
  name: string;
  layout: DashboardLayout;
  onLayoutChange: (layout: DashboardLayout) => void;
  onDragStart: (event: PointerEvent) => void;
  onRemoved: () => void;
};

export function BlockControls({ block, name, layout, onLayoutChange, onDragStart, onRemoved }: BlockControlsProps) {
  const t = useTranslate();

  function move_by_key(event: KeyboardEvent<HTMLButtonElement>) {
    const offset = MOVE_OFFSETS[event.key];
    // Other keys leave before `preventDefault`, so Tab and Enter keep their normal effect; for
    // arrows it stops the page from scrolling.
    if (offset === undefined) return;
    event.preventDefault();
    const moved = move_block_by(layout, block.id, offset);
    // An impossible move is recognised by getting the very same object back, so this check depends
    // on `move_block_by` not copying an unchanged layout.
    if (moved === layout) return;
    onLayoutChange(moved);
    // Read now, because React clears `currentTarget` once the handler has returned, before the
    // frame callback runs.
    const handle = event.currentTarget;
    // Waits a frame so that the moved block can be in its new position; `nearest` does not scroll
    // when the handle is already in view.
    requestAnimationFrame(() => handle.scrollIntoView({ block: 'nearest' }));
  }

  return (
    <div
      data-slot="dashboard-block-controls"
      className="flex shrink-0 select-none flex-wrap items-center gap-x-2 gap-y-1 p-1"
    >
      <div className="flex w-full min-w-0 items-center gap-1">
        <Button
          variant="icon"
          data-slot="dashboard-drag-handle"
          aria-label={t('core.dashboard_grid.move_named', { name })}
          title={t('core.dashboard_grid.move_hint')}
          onPointerDown={onDragStart}
          onKeyDown={move_by_key}
          className="cursor-grab touch-none active:cursor-grabbing"
        >
          <Icon.GripVertical />
        </Button>
        <span className="truncate text-small text-text-secondary">{name}</span>
      </div>
      <SizeGroup
        slot="dashboard-block-span"
        label={t('core.dashboard_grid.width_group_named', { name })}
        choices={BLOCK_SPANS.map((span) => ({
          text: BLOCK_SPAN_FRACTIONS[span],
          title: t(BLOCK_SPAN_LABELS[span]),
          label: t('core.dashboard_grid.width_named', { name, width: t(BLOCK_SPAN_LABELS[span]) }),
          pressed: span === block.span,
          choose: () => onLayoutChange(set_block_span(layout, block.id, span)),
        }))}
      />
      <SizeGroup
        slot="dashboard-block-rows"
        label={t('core.dashboard_grid.height_group_named', { name })}
        choices={BLOCK_ROWS.map((rows) => ({
          text: BLOCK_ROWS_SIZES[rows],
          title: t(BLOCK_ROWS_LABELS[rows]),
          label: t('core.dashboard_grid.height_named', { name, height: t(BLOCK_ROWS_LABELS[rows]) }),
          pressed: rows === block.rows,
          // When `block.rows` is undefined, no height is shown as pressed, until a choice stores
          // one.
          choose: () => onLayoutChange(set_block_rows(layout, block.id, rows)),
        }))}
      />
      <Button
        variant="icon"
        data-slot="dashboard-block-remove"
        aria-label={t('core.dashboard_grid.remove_named', { name })}
        title={t('core.dashboard_grid.remove')}
        onClick={() => {
          // The layout change is sent first, so `onRemoved` runs after the caller has been given
          // the layout without this block.
          onLayoutChange(remove_block(layout, block.id));
          onRemoved();
        }}
        className={merge_classes(icon_button_classes({ sm: true, destructive: true }), 'ms-auto')}
      >
        <Icon.Trash />
      </Button>
    </div>
  );
}

/**
 * `text` is also the React key of the button, so it must be unique within a group.
 */
type SizeChoice = { text: string; title: string; label: string; pressed: boolean; choose: () => void };

function SizeGroup({ slot, label, choices }: { slot: string; label: string; choices: readonly SizeChoice[] }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for form fields
    <div role="group" data-slot={slot} aria-label={label} className="flex">
      {choices.map((choice) => (
        <button
          key={choice.text}
          type="button"
          title={choice.title}
          aria-label={choice.label}
          aria-pressed={choice.pressed}
          onClick={choice.choose}
          className={merge_classes(
            icon_button_classes({ sm: true, label: true, active: choice.pressed }),
            'min-w-5 px-1 before:hidden',
          )}
        >
          {choice.text}
        </button>
      ))}
    </div>
  );
}
