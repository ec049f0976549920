import { measureElement, useVirtualizer } from '@tanstack/react-virtual';
import { type Ref, type RefObject, useCallback, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Row } from '../model/types.ts';
import { type DisplayList, item_key } from './table-rows.ts';

const ASSUMED_RECT = { width: 1024, height: 768 };

/** The lines from `first` up to, without, `end`. */
export type LineWindow = {
  first: number;
  end: number;
  /** The height in px of all lines before this index. */
  top_of: (index: number) => number;
  measure?: Ref<HTMLDivElement>;
};

export type WindowOptions = {
  enabled: boolean;
  area: RefObject<HTMLDivElement | null>;
  list: DisplayList;
  row_height: number;
  overscan: number;
};

/** For lines of one height the window is plain arithmetic, whatever the length of the list. */
export function useFixedWindow({ enabled, area, list: { count }, row_height, overscan }: WindowOptions): LineWindow {
  // No line is drawn before the area is measured, which happens before the first paint.
  const [view, set_view] = useState({ top: 0, height: 0 });

  useLayoutEffect(() => {
    const element = area.current;
    if (!enabled || !element) return;
    const read = () => {
      const { scrollTop: top, clientHeight: height } = element;
      // A hidden table keeps its lines.
      set_view((before) => {
        if (height === 0) return before.height === 0 ? { top, height: ASSUMED_RECT.height } : before;
        return top === before.top && height === before.height ? before : { top, height };
      });
    };
    // Within the frame, or a jump of the scroll bar would show an empty grid for a moment.
    const read_now = () => flushSync(read);
    read();
    const observer = new ResizeObserver(read);
    observer.observe(element);
    element.addEventListener('scroll', read_now, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', read_now);
    };
  }, [enabled, area]);

  // The header covers one line of the area. A list that just got shorter has not been scrolled back yet.
  const height = Math.max(0, view.height - row_height);
  const top = Math.max(0, Math.min(view.top, count * row_height - height));
  const first = Math.max(0, Math.floor(top / row_height) - overscan);
  const end = Math.min(count, Math.ceil((top + height) / row_height) + overscan);
  return { first, end, top_of: (index) => index * row_height };
}

/** For lines that take the height of their content: each is measured once it is drawn. */
export function useMeasuredWindow(options: WindowOptions, row_id: (row: Row) => string): LineWindow {
  const { enabled, area, list, row_height, overscan } = options;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new function lays out all lines again, as a new height must; an id depends on the row alone
  const key_at = useCallback(
    (index: number) => {
      const item = list.item_at(index);
      return item ? item_key(item, row_id) : index;
    },
    [list, row_height],
  );

  const virtualizer = useVirtualizer<HTMLDivElement, HTMLDivElement>({
    enabled,
    count: enabled ? list.count : 0,
    getScrollElement: () => area.current,
    estimateSize: () => row_height,
    getItemKey: key_at,
    measureElement: (...measure) => Math.max(measureElement(...measure), 0) || row_height,
    initialRect: ASSUMED_RECT,
    // Rendering inside its size observer would change sizes again within one frame, which the browser reports as an error.
    useFlushSync: false,
    overscan,
    // The header row.
    scrollMargin: row_height,
  });

  const lines = virtualizer.getVirtualItems();
  const first = lines[0]?.index ?? 0;
  return {
    first,
    end: first + lines.length,
    top_of: (index) => (virtualizer.measurementsCache[index - 1]?.end ?? row_height) - row_height,
    measure: virtualizer.measureElement,
  };
}
