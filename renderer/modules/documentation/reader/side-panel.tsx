import { type ReactNode, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

/** `user_closed` keeps a panel closed when its container widens. */
export type SidePanelState = { open: boolean; user_closed: boolean; reset_key: string };

export const close_side_panel = (state: SidePanelState) => ({ ...state, open: false });
export const close_side_panel_by_user = (state: SidePanelState) => ({ ...state, open: false, user_closed: true });
export const toggle_side_panel = (state: SidePanelState) => ({ ...state, open: !state.open, user_closed: state.open });

type SidePanelOptions = {
  default_open_when_wide?: boolean;
  /** Names the content; another one starts afresh. */
  reset_key?: string;
  panel_id: string;
  trigger_ref: RefObject<HTMLElement | null>;
};

export function useAdaptiveSidePanel({
  default_open_when_wide = false,
  reset_key = '',
  panel_id,
  trigger_ref,
}: SidePanelOptions) {
  const container_ref = useRef<HTMLDivElement>(null);
  const [narrow, set_narrow] = useState(true);
  const [state, set_state] = useState<SidePanelState>({ open: false, user_closed: false, reset_key });
  if (state.reset_key !== reset_key)
    set_state({ open: default_open_when_wide && !narrow, user_closed: false, reset_key });

  const adapt = useEffectEvent((is_narrow: boolean) => {
    if (is_narrow === narrow) return;
    if (is_narrow && document.getElementById(panel_id)?.contains(document.activeElement)) trigger_ref.current?.focus();
    set_narrow(is_narrow);
    set_state((current) => ({ ...current, open: !is_narrow && default_open_when_wide && !current.user_closed }));
  });

  useLayoutEffect(() => {
    const container = container_ref.current;
    if (!container) return;
    const breakpoint = Number.parseFloat(getComputedStyle(container).getPropertyValue('--side-panel-breakpoint'));
    if (Number.isNaN(breakpoint)) return;
    const measure = () => adapt(container.getBoundingClientRect().width <= breakpoint);
    const observer = new ResizeObserver(measure);
    observer.observe(container);
    measure();
    return () => observer.disconnect();
  }, []);

  return {
    container_ref,
    narrow,
    open: state.open,
    toggle: () => set_state(toggle_side_panel),
    close_user: () => set_state(close_side_panel_by_user),
    close_navigation: () => set_state(close_side_panel),
  };
}

export type AdaptiveSidePanelProps = Pick<SidePanelOptions, 'panel_id' | 'trigger_ref'> & {
  container_ref: RefObject<HTMLDivElement | null>;
  narrow: boolean;
  open: boolean;
  on_close: () => void;
  panel_label: string;
  panel: ReactNode;
  children: ReactNode;
  panel_slot?: string;
  /** Tried in order when the overlay opens; its first button is the fallback. */
  initial_focus_selectors?: readonly string[];
};

/** A panel left of some content: a column when there is room, else an overlay. */
export function AdaptiveSidePanel(props: AdaptiveSidePanelProps) {
  const { narrow, open, panel_slot = 'adaptive-side-panel-panel', initial_focus_selectors = [] } = props;
  const panel = useRef<HTMLElement>(null);
  const is_overlay = open && narrow;

  function dismiss() {
    props.on_close();
    props.trigger_ref.current?.focus();
  }
  const on_key = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    dismiss();
  });
  const preferred_target = useEffectEvent(() =>
    initial_focus_selectors.map((selector) => panel.current?.querySelector<HTMLElement>(selector)).find(Boolean),
  );

  useEffect(() => {
    const element = panel.current;
    if (!is_overlay || !element) return;
    // The entries may arrive after the panel has opened.
    const observer = new MutationObserver(() => {
      const late_target = element.contains(document.activeElement) ? preferred_target() : undefined;
      late_target?.focus();
      if (late_target) observer.disconnect();
    });
    const target = preferred_target();
    (target ?? element.querySelector('button'))?.focus();
    if (!target) observer.observe(element, { childList: true, subtree: true });
    const listener = (event: KeyboardEvent) => on_key(event);
    document.addEventListener('keydown', listener);
    return () => {
      observer.disconnect();
      document.removeEventListener('keydown', listener);
    };
  }, [is_overlay]);

  return (
    <div
      ref={props.container_ref}
      data-slot="adaptive-side-panel"
      data-layout={narrow ? 'overlay' : 'column'}
      className="relative isolate flex min-h-0 flex-1"
    >
      <section
        ref={panel}
        id={props.panel_id}
        data-slot={panel_slot}
        aria-label={props.panel_label}
        hidden={!open}
        className={merge_classes(
          'flex shrink-0 flex-col border-border-subtle border-e bg-surface-sidebar',
          narrow
            ? 'absolute inset-y-0 start-0 z-20 w-(--side-panel-overlay-width) max-w-(--side-panel-overlay-max-width) shadow-md'
            : 'w-(--side-panel-column-width)',
        )}
      >
        {props.panel}
      </section>
      {is_overlay && (
        <button
          type="button"
          data-slot="adaptive-side-panel-backdrop"
          aria-hidden="true"
          tabIndex={-1}
          className="absolute inset-0 z-10 cursor-default bg-(--side-panel-scrim)"
          onClick={dismiss}
        />
      )}
      <div
        data-slot="adaptive-side-panel-content"
        className="flex min-w-0 flex-1 flex-col"
        onClickCapture={is_overlay ? dismiss : undefined}
      >
        {props.children}
      </div>
    </div>
  );
}
