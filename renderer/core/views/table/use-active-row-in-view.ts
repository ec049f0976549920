import { type RefObject, useEffect, useRef } from 'react';
import type { Row } from '../model/types.ts';
import type { DisplayList } from './table-rows.ts';
import type { InteractiveTableProps } from './types.ts';

type ShownRows = {
  area: RefObject<HTMLElement | null>;
  active_id: string | null;
  /** Of all pages, in display order. */
  matching: readonly Row[];
  page: { pages: number; start: number; end: number };
  list: DisplayList;
  row_height: number;
};

/** Brings the active row into view when something outside the table has chosen it, such as a button "next". */
export function useActiveRowInView(
  { getRowId, pageSize = 50, onPageIndexChange }: InteractiveTableProps,
  { area, active_id, matching, page, list, row_height }: ShownRows,
): void {
  const followed_id = useRef(active_id);
  useEffect(() => {
    if (followed_id.current === active_id) return;
    const position = matching.findIndex((row) => getRowId(row) === active_id);
    const is_chosen_here = area.current?.contains(document.activeElement);
    const is_on_other_page = page.pages > 1 && (position < page.start || position >= page.end);
    if (position >= 0 && !is_chosen_here && is_on_other_page && pageSize !== 'all') {
      onPageIndexChange?.(Math.floor(position / pageSize));
      return;
    }
    followed_id.current = active_id;
    if (position < 0 || is_chosen_here) return;

    const find_row = () => area.current?.querySelector('[data-slot="data-row"][aria-current]');
    if (!find_row()) {
      const lines = Array.from({ length: list.count }, (_, index) => list.item_at(index));
      const line = lines.findIndex((item) => item?.kind === 'row' && getRowId(item.row) === active_id);
      if (line >= 0) area.current?.scrollTo({ top: line * row_height });
    }
    // The lines around a new scroll position are drawn within the frame.
    requestAnimationFrame(() => requestAnimationFrame(() => find_row()?.scrollIntoView({ block: 'nearest' })));
  });
}
