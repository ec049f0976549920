import { type KeyboardEvent, type UIEvent, useState } from 'react';
import type { GridTrack } from './table-columns.ts';

/** A shorter list is always drawn whole. */
export const LONG_LIST_LINES = 500;

/** Drawn beyond the right edge, so that scrolling sideways does not uncover empty cells. */
const MARGIN_PX = 160;

/**
 * In a long list, the columns beyond the right edge are left out until the user scrolls towards them or walks through
 * the grid with Tab. A drawn column stays drawn, so an open editor is never taken away.
 */
export function useDrawnColumns(tracks: readonly GridTrack[], area_width: number | undefined, line_count: number) {
  const [reached, set_reached] = useState(0);
  // Kept because more columns come into view without any scrolling when the area widens or a column narrows.
  const [furthest_scroll, set_furthest_scroll] = useState(0);

  function columns_up_to(scroll_left: number): number {
    let left = scroll_left + (area_width ?? window.innerWidth) + MARGIN_PX;
    let count = 0;
    for (const { width } of tracks) {
      if (left <= 0) break;
      left -= width;
      count += 1;
    }
    return count;
  }

  const is_long = line_count > LONG_LIST_LINES;
  const needed = columns_up_to(furthest_scroll);
  if (is_long && furthest_scroll > 0 && needed > reached) set_reached(needed);
  const count = is_long ? Math.max(reached, needed) : tracks.length;
  const area_events = {
    onScroll({ currentTarget: { scrollLeft } }: UIEvent) {
      if (scrollLeft > furthest_scroll) set_furthest_scroll(Math.ceil(scrollLeft / MARGIN_PX) * MARGIN_PX);
    },
    onKeyDown: ({ key }: KeyboardEvent) => key === 'Tab' && set_reached(tracks.length),
  };
  return { count, area_events };
}
