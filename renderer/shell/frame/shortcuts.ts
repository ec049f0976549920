import { useEffect, useEffectEvent } from 'react';

export type ShellShortcuts = { onActionsPalette: () => void; onQuickOpen: () => void; onSearch: () => void };

/** Ctrl+Shift+P, Ctrl+P and Ctrl+K, with Cmd as an alternative to Ctrl. Only the search works inside a text field. */
export function useShellShortcuts(handlers: ShellShortcuts): void {
  const handle = useEffectEvent((event: KeyboardEvent) => {
    if (event.isComposing || event.altKey || !(event.ctrlKey || event.metaKey)) return;
    const shortcut = shortcut_of(event);
    if (!shortcut) return;
    // A key that is held down acts once; its repeats must not reach the browser, which would print the page.
    if (event.repeat) return event.preventDefault();
    if (shortcut !== 'onSearch' && is_text_field(event.target)) return;
    event.preventDefault();
    handlers[shortcut]();
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => handle(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);
}

function shortcut_of({ key, shiftKey }: KeyboardEvent): keyof ShellShortcuts | undefined {
  if (key.toLowerCase() === 'p') return shiftKey ? 'onActionsPalette' : 'onQuickOpen';
  return key.toLowerCase() === 'k' && !shiftKey ? 'onSearch' : undefined;
}

export function is_text_field(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    target.closest('input, textarea, [contenteditable]:not([contenteditable="false"])') !== null
  );
}
