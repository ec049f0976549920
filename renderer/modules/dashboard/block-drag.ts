import { type PointerEvent as ReactPointerEvent, useEffect, useEffectEvent, useRef } from 'react';

export function is_dash_block_element(element: Element): element is HTMLElement {
  return element instanceof HTMLElement && element.dataset.dashBlock !== undefined;
}

/** Returns the pointer-down handler of the drag handles. `on_enter` runs when the pointer enters another block. */
export function useBlockDrag(enabled: boolean, on_enter: (dragged_id: string, target_id: string) => void) {
  const drag = useRef<{ id: string; over: string | undefined } | null>(null);

  const follow = useEffectEvent(({ clientX, clientY }: PointerEvent) => {
    const dragged = drag.current;
    if (!dragged) return;
    const over = document.elementsFromPoint(clientX, clientY).find(is_dash_block_element)?.dataset.dashBlock;
    // A large block may still be under the pointer after the move; the two must not swap at every pixel.
    if (over === dragged.over) return;
    dragged.over = over;
    if (over !== undefined && over !== dragged.id) on_enter(dragged.id, over);
  });

  // On the window, because a handle loses its pointer capture when its block is moved in the page.
  useEffect(() => {
    if (!enabled) return;
    const listening = new AbortController();
    const drop = () => {
      drag.current = null;
    };
    window.addEventListener('pointermove', (event) => follow(event), { signal: listening.signal });
    window.addEventListener('pointerup', drop, { signal: listening.signal });
    window.addEventListener('pointercancel', drop, { signal: listening.signal });
    return () => {
      listening.abort();
      drop();
    };
  }, [enabled]);

  return (id: string, event: ReactPointerEvent) => {
    if (event.button !== 0) return;
    drag.current = { id, over: id };
    event.currentTarget.setPointerCapture(event.pointerId);
  };
}
