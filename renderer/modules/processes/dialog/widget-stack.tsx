/*
 * Lays out widgets in resizable panels and lets some of them fold down to their header. The stack
 * renders one inner panel component per entry, with a handle after each but the last. That
 * component measures the header, turns it into a percentage, and declares the panel collapsible to
 * the library only once this size is known. The widget's control, the Enter key and the library's
 * own callbacks all report through one setter, and an effect then moves the real panel to match
 * the state.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { type ImperativePanelHandle, Panel, PanelGroup, PanelResizeHandle } from 'react-resizable-panels';
import { resize_handle_classes } from '#renderer/core/records/inspector/resize-handle.tsx';
import { measure_css_length } from '#renderer/core/records/inspector/split-sizes.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { WIDGET_CELL_CLASSES } from '#renderer/ui/widget.tsx';

type Direction = 'vertical' | 'horizontal';

/** For the widget's own collapse control. */
export type CollapseProps = {
  collapsible: boolean;
  collapsed: boolean;
  onCollapsedChange: (collapsed: boolean) => void;
};

export type StackPanel = {
  /**
   * Must be unique in the stack: it is both the React key and the end of the panel's id.
   */
  key: string;
  /** In percent of the stack, like `minSize`. */
  defaultSize: number;
  minSize: number;
  /** Only a vertical stack collapses its panels. */
  collapsible?: boolean;
  /** Given, the caller holds the state. */
  collapsed?: boolean;
  onCollapsedChange?: (collapsed: boolean) => void;
  slot?: string;
  /**
   * A function receives the collapse state and its setter to pass on to the widget; a plain node
   * is rendered as it is, without them.
   */
  children: ReactNode | ((collapse: CollapseProps) => ReactNode);
};

type WidgetStackProps = {
  direction?: Direction;
  panels: readonly StackPanel[];
  className?: string;
  /** The function receives the handle's position, counted from 1. */
  handleLabel?: string | ((position: number) => string | undefined);
};

/** Widgets in resizable panels. A collapsed panel keeps the height of its widget's header. */
export function WidgetStack({ direction = 'vertical', panels, className, handleLabel }: WidgetStackProps) {
  const t = useTranslate();
  const id = useId();
  // With `||`, an empty label falls back to the translated one just as a missing label does.
  const label_at = (position: number) =>
    (typeof handleLabel === 'function' ? handleLabel(position) : handleLabel) || t('core.widget_stack.resize');
  return (
    <PanelGroup
      id={id}
      direction={direction}
      data-slot="widget-stack"
      className={merge_classes('min-h-0 min-w-0', className)}
    >
      {panels.map((panel, index) => (
        <StackedPanel
          key={panel.key}
          id={`${id}-${panel.key}`}
          order={index + 1}
          panel={panel}
          direction={direction}
          handleLabel={index < panels.length - 1 ? label_at(index + 1) : undefined}
        />
      ))}
    </PanelGroup>
  );
}

type StackedPanelProps = { id: string; order: number; panel: StackPanel; direction: Direction; handleLabel?: string };

function StackedPanel({ id, order, panel, direction, handleLabel }: StackedPanelProps) {
  const { children, minSize } = panel;
  const host = useRef<HTMLDivElement>(null);
  const resizable = useRef<ImperativePanelHandle>(null);
  const [own_collapsed, set_own_collapsed] = useState(false);
  const [measured_size, set_measured_size] = useState<number>();
  // The collapsed size is a height, so it means nothing in a horizontal stack.
  const collapsible = panel.collapsible === true && direction === 'vertical';
  // The caller's value wins even when it is false; the panel's own state counts only when the
  // caller gives none.
  const collapsed = collapsible && (panel.collapsed ?? own_collapsed);
  const collapsed_size = collapsible ? measured_size : undefined;
  // False until the first usable measure. Until then the library is given no collapsed size and
  // the effect below orders no move.
  const can_collapse = collapsed_size !== undefined;

  function set_collapsed(next: boolean) {
    // Moving the panel makes the library report back through `onCollapse` or `onExpand`. The state
    // already holds that value by then, so this stops the caller from being told twice.
    if (next === collapsed) return;
    set_own_collapsed(next);
    panel.onCollapsedChange?.(next);
  }

  // Observing an element triggers a first callback, which gives the initial measure. Both the
  // group and the header are watched because the percentage depends on both: the same header is a
  // larger share of a shorter stack.
  useLayoutEffect(() => {
    const element = host.current;
    const group = element?.closest<HTMLElement>('[data-panel-group]');
    if (!collapsible || !element || !group) return;
    const observer = new ResizeObserver(() => set_measured_size(collapsed_percent(group, element)));
    for (const observed of [group, element.querySelector(HEADER)]) if (observed) observer.observe(observed);
    return () => observer.disconnect();
  }, [collapsible]);

  // Brings the library's panel in line with the state. It depends on `can_collapse` as well, so a
  // panel that the caller wants collapsed from the start is folded as soon as its header has been
  // measured.
  useEffect(() => {
    if (!can_collapse || resizable.current?.isCollapsed() === collapsed) return;
    if (collapsed) resizable.current?.collapse();
    else resizable.current?.expand();
  }, [collapsed, can_collapse]);

  /** In the capture phase: the library's own handler then sees the key as handled, and does not toggle it back. */
  function toggle_on_enter(event: KeyboardEvent<keyof HTMLElementTagNameMap>) {
    // A handle acts on the panel rendered just before it. Other keys, and panels that cannot
    // collapse yet, are left to the library.
    if (event.key !== 'Enter' || !can_collapse) return;
    event.preventDefault();
    set_collapsed(!collapsed);
  }

  // The minimum has to stay above the collapsed size, or an open panel could be no larger than a
  // folded one. With a `minSize` of 15, a header worth 7 percent leaves 15, while one worth 18
  // percent raises the minimum to 33.
  return (
    <>
      <Panel
        ref={resizable}
        id={id}
        order={order}
        defaultSize={panel.defaultSize}
        minSize={can_collapse && collapsed_size >= minSize ? collapsed_size + minSize : minSize}
        collapsible={can_collapse}
        collapsedSize={collapsed_size}
        onCollapse={() => set_collapsed(true)}
        onExpand={() => set_collapsed(false)}
      >
        <div
          ref={host}
          data-widget-host=""
          data-slot={panel.slot}
          data-collapsed={collapsible ? collapsed : undefined}
          className={merge_classes('h-full', WIDGET_CELL_CLASSES)}
        >
          {typeof children === 'function'
            ? children({ collapsible, collapsed, onCollapsedChange: set_collapsed })
            : children}
        </div>
      </Panel>
      {handleLabel && (
        <PanelResizeHandle
          data-slot="widget-stack-handle"
          data-variant="gutter"
          aria-label={handleLabel}
          title={handleLabel}
          className={resize_handle_classes(direction)}
          onKeyDownCapture={toggle_on_enter}
        />
      )}
    </>
  );
}

const HEADER = '[data-slot="widget-header"]';

/** The height of the widget's header and borders, in percent of what the panels share. */
function collapsed_percent(group: HTMLElement, host: HTMLElement): number | undefined {
  // Layout heights, because the bounding boxes of an opening dialog are scaled by its animation.
  const handles = [...group.querySelectorAll<HTMLElement>(':scope > [data-slot="widget-stack-handle"]')];
  // Handles take room that no panel can have: a group of 600 pixels with one handle of 8 leaves
  // 592 to share.
  const available = handles.reduce((height, handle) => height - handle.offsetHeight, group.offsetHeight);
  // When the header is missing or has no height, the length of `--frame` stands in for it.
  const header = host.querySelector<HTMLElement>(HEADER)?.offsetHeight || measure_css_length(group, '--frame');
  // A group without height, for instance while hidden, gives no percentage. The panel then cannot
  // collapse until a later measure succeeds.
  if (available <= 0 || header <= 0) return undefined;
  const widget = host.querySelector<HTMLElement>('[data-slot="widget"]');
  const borders = widget ? widget.offsetHeight - widget.clientHeight : 0;
  // With a header of 40 pixels, borders of 2 and 592 available, this gives about 7.1 percent.
  return ((header + borders) / available) * 100;
}
