import { DismissableLayer } from 'radix-ui/internal';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';

/**
 * Radix keeps one list of all open layers, and Escape goes to the last of them. A toast is on it too: one that arrives
 * over a dialog would take the key from the dialog. This removes the toast from the list, by a second layer that holds
 * the same element for one render. The toast still closes on Escape while it has the focus.
 */
export function OutsideLayers({ element }: { element: HTMLElement }) {
  return (
    <DismissableLayer.Root asChild>
      <Holder element={element} />
    </DismissableLayer.Root>
  );
}

function Holder({ element, ref }: { element: HTMLElement; ref?: Ref<HTMLElement | null> }) {
  const [held, set_held] = useState<HTMLElement | null>(element);
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(ref, () => held, [held]);
  useEffect(() => set_held(null), []);
  return null;
}

type Opening = {
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  onEscapeKeyDown?: (event: KeyboardEvent) => void;
};

/** While the list is empty, every toast that is not on it hears Escape: only the one with the focus may close. */
export function useOwnEscape(
  { open, defaultOpen = true, onOpenChange, onEscapeKeyDown }: Opening,
  toast: Element | null,
) {
  const [own_open, set_own_open] = useState(defaultOpen);
  const is_elsewhere = useRef(false);
  return {
    open: open ?? own_open,
    onEscapeKeyDown(event: KeyboardEvent) {
      onEscapeKeyDown?.(event);
      is_elsewhere.current = !(event.target instanceof Node && toast?.contains(event.target));
      queueMicrotask(() => {
        is_elsewhere.current = false;
      });
    },
    onOpenChange(next: boolean) {
      if (is_elsewhere.current) return;
      set_own_open(next);
      onOpenChange?.(next);
    },
  };
}
