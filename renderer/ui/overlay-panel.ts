import { type Ref, type RefObject, useImperativeHandle, useLayoutEffect, useRef } from 'react';

/**
 * The reference of a panel that is mounted only while it is open, and what happens to it then, before it takes the
 * focus. The caller's own reference is filled as well.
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
 * Calls a menu or popover by the button that opened it, unless it has a name already. The primitive does so for menus
 * only, and loses a button that has an id of its own.
 */
export function name_after_trigger(panel: HTMLElement): void {
  const named_by = panel.getAttribute('aria-labelledby');
  if (panel.hasAttribute('aria-label') || (named_by && document.getElementById(named_by))) return;

  const trigger = document.querySelector(`[aria-controls="${CSS.escape(panel.id)}"]`);
  if (!trigger) return;
  trigger.id ||= `${panel.id}-trigger`;
  panel.setAttribute('aria-labelledby', trigger.id);
}
