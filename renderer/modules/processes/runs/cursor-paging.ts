/*
 * Turns a cursor-based read into previous and next controls for a table. The caller takes `cursor`
 * from the hook, reads with it, then passes the result to `pagination`.
 */
import { useState } from 'react';
import {
  cursor_pages_current,
  cursor_pages_initial,
  cursor_pages_next,
  cursor_pages_previous,
} from '#renderer/core/records/sheet/provenance-history.ts';
import type { TableServerPagination } from '#renderer/core/views/table/types.ts';

export type Paging = Omit<TableServerPagination, 'orderLabel'>;
type PageRead = { data?: { next_cursor: string | null }; isError: boolean; isFetching: boolean };

/** The pages of a read that is followed by cursor. A new `subject` starts again at the first page. */
export function useCursorPages(pageSize: number, subject = '') {
  const [state, set_state] = useState({ subject, pages: cursor_pages_initial() });
  // The new subject gets its first page in this same render, so a cursor of the old subject is not
  // returned for it. Setting the state while rendering makes React render again at once.
  const pages = state.subject === subject ? state.pages : cursor_pages_initial();
  if (state.subject !== subject) set_state({ subject, pages });

  function pagination({ data, isError, isFetching }: PageRead): Paging {
    // A failed read offers no next page, even if earlier data still holds a cursor. Going back
    // stays possible.
    const next_cursor = isError ? null : (data?.next_cursor ?? null);
    return {
      pageIndex: pages.index,
      pageSize,
      hasPrevious: pages.index > 0,
      hasNext: next_cursor !== null,
      isFetching,
      // Both moves start from the pages of this render, so two quick clicks before the next render
      // ask for the same page.
      onPrevious: () => set_state({ subject, pages: cursor_pages_previous(pages) }),
      onNext: () => {
        if (next_cursor !== null) set_state({ subject, pages: cursor_pages_next(pages, next_cursor) });
      },
    };
  }
  const restart = () => set_state({ subject, pages: cursor_pages_initial() });
  return { cursor: cursor_pages_current(pages), pagination, restart };
}

/** A table's pagination that calls `leave` before it moves to another page. */
export function table_pagination(paging: Paging, orderLabel: string, leave?: () => void): TableServerPagination {
  // Leaving comes first, so that a caller can drop what belongs to the current page, such as a
  // selected row.
  const after_leaving = (move: () => void) => () => {
    leave?.();
    move();
  };
  return { ...paging, orderLabel, onPrevious: after_leaving(paging.onPrevious), onNext: after_leaving(paging.onNext) };
}
