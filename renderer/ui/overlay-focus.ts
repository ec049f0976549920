import { useEffect, useRef } from 'react';

/**
 * Restores focus to the element that had it when the overlay opened. Radix only restores it to its own trigger, and
 * most dialogs are opened by state instead. Use it in a component that is mounted only while the overlay is open.
 */
export function useFocusReturn(on_close?: (event: Event) => void): {
  return_focus: (event: Event) => void;
  forget_opener: () => void;
} {
  const opener = useRef<HTMLElement | null>(undefined);
  if (opener.current === undefined) opener.current = lasting_element(document.activeElement);
  return {
    return_focus: (event) => {
      on_close?.(event);
      if (event.defaultPrevented || !opener.current?.isConnected) return;
      event.preventDefault();
      // A focus that was placed elsewhere meanwhile stays there.
      if (document.activeElement === document.body) opener.current.focus();
    },
    forget_opener: () => {
      opener.current = null;
    },
  };
}

const focus_before_menu = new WeakMap<Element, Element | null>();

/** For context menus, which have no trigger button. */
export function remember_focus(menu: Element): void {
  focus_before_menu.set(menu, document.activeElement);
}

const focus_before_toasts = new WeakMap<Element, Element | null>();

/** For the list of toasts: one that opens a dialog may be gone when that closes. */
export function remember_focus_outside(toasts: HTMLElement | null) {
  const region = toasts?.parentElement;
  const remember = ({ relatedTarget }: FocusEvent) => {
    const is_inside = relatedTarget instanceof Element && region?.contains(relatedTarget);
    if (toasts && !is_inside) focus_before_toasts.set(toasts, relatedTarget instanceof Element ? relatedTarget : null);
  };
  region?.addEventListener('focusin', remember);
  return () => region?.removeEventListener('focusin', remember);
}

/** A menu item no longer exists when the overlay that it opened closes, so its menu's trigger is used instead. */
function lasting_element(element: Element | null): HTMLElement | null {
  const menu = element?.closest('[data-radix-menu-content]');
  const menu_opener =
    menu && (focus_before_menu.get(menu) ?? document.getElementById(menu.getAttribute('aria-labelledby') ?? ''));
  if (menu_opener) return lasting_element(menu_opener);
  const toasts = element?.closest('[data-slot="viewport"]');
  if (toasts && focus_before_toasts.has(toasts)) return lasting_element(focus_before_toasts.get(toasts) ?? null);
  return element instanceof HTMLElement && element !== document.body ? element : null;
}

/** The dialog or popover that was opened last. */
export function top_overlay(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('[role="dialog"][data-state="open"]')].at(-1);
}

/** Disabling the focused button during its action drops focus out of the dialog; this makes Tab bring it back. */
export function useFocusRecovery(): void {
  useEffect(() => {
    function recover(event: KeyboardEvent) {
      if (event.key !== 'Tab' || document.activeElement !== document.body) return;
      top_overlay()?.focus();
    }
    document.addEventListener('keydown', recover);
    return () => document.removeEventListener('keydown', recover);
  }, []);
}
