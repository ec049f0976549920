import { type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef } from 'react';

/**
 * A ref for a panel that is mounted only while open. The callback runs on mount, before the panel takes focus. The
 * caller's own ref is set too.
 */
export function useOpenPanel(
  caller_ref: Ref<HTMLDivElement> | undefined,
  on_open: (panel: HTMLElement) => void,
): RefObject<HTMLDivElement | null> {
  const panel = useRef<HTMLDivElement>(null);
  useImperativeHandle<HTMLDivElement | null, HTMLDivElement | null>(caller_ref, () => panel.current);
  useLayoutEffect(() => {
    if (panel.current) on_open(panel.current);
  }, [on_open]);
  return panel;
}

/**
 * Labels a menu or popover by its trigger, unless it already has a name. Radix does this only for menus, and fails when
 * the trigger has its own id.
 */
export function name_after_trigger(panel: HTMLElement): void {
  const named_by = panel.getAttribute('aria-labelledby');
  if (panel.hasAttribute('aria-label') || (named_by && document.getElementById(named_by))) return;

  const trigger = document.querySelector(`[aria-controls="${CSS.escape(panel.id)}"]`);
  if (!trigger) return;
  trigger.id ||= `${panel.id}-trigger`;
  panel.setAttribute('aria-labelledby', trigger.id);
}
