import { type RefObject, useCallback, useEffect, useRef } from 'react';

/**
 * Tells on which row the present press began, or the first press of a double click. The pointer may be over another row
 * since: a press also ends the open edit, after which the list may be sorted again. Without an area any row or card counts.
 */
export function usePressedRow(area?: RefObject<HTMLElement | null>): () => string | undefined {
  const pressed_id = useRef<string>(undefined);
  useEffect(() => {
    const on_press = ({ detail, target }: MouseEvent) => {
      if (detail > 1 || !(target instanceof Element)) return;
      const is_here = !area || area.current?.contains(target);
      const row = is_here ? target.closest<HTMLElement>('[data-row-id]') : null;
      pressed_id.current = row?.dataset.rowId;
    };
    window.addEventListener('mousedown', on_press, true);
    return () => window.removeEventListener('mousedown', on_press, true);
  }, [area]);
  return useCallback(() => pressed_id.current, []);
}
