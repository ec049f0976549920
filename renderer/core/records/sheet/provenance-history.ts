/*
 * Pages through cell provenance that is read with cursors. An answer gives only the cursor of the
 * page after it, so the visited cursors are kept in a list and pure functions move an index along
 * it, which is what makes going back possible. The hook puts the current cursor in the query key,
 * and the `next_cursor` of the answer is what `onNext` appends.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import type { z } from 'zod';
import type { CellProvenanceRequest } from '#contract/workspace/cell-provenance.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { cell_provenance_read } from '#renderer/app/clients/cell-provenance.ts';

/** The cursor of each page visited so far (null for the first), and the index of the current page. */
export type CursorPages<Cursor = string> = { curseurs: readonly (Cursor | null)[]; index: number };

export function cursor_pages_initial<Cursor = string>(): CursorPages<Cursor> {
  return { curseurs: [null], index: 0 };
}

export function cursor_pages_current<Cursor>({ curseurs, index }: CursorPages<Cursor>): Cursor | null {
  // Null stands for the first page, which has no cursor.
  return curseurs[index] ?? null;
}

export function cursor_pages_next<Cursor>(
  { curseurs, index }: CursorPages<Cursor>,
  cursor: Cursor,
): CursorPages<Cursor> {
  // Cursors beyond the current page are cut before the new one is added: from `[null, 'a', 'b']`
  // at index 1, going on with 'c' gives `[null, 'a', 'c']` at index 2.
  return { curseurs: [...curseurs.slice(0, index + 1), cursor], index: index + 1 };
}

export function cursor_pages_previous<Cursor>({ curseurs, index }: CursorPages<Cursor>): CursorPages<Cursor> {
  // The later cursors stay in the list until the next step forward replaces them. The index stops
  // at 0.
  return { curseurs, index: Math.max(0, index - 1) };
}

export type PagedProvenanceRequest = Exclude<
  z.input<typeof CellProvenanceRequest>,
  { mode: 'current' | 'records_latest' }
>;

// The back end's page sizes for a request without a limit.
const RUN_PAGE_SIZE = 50;
const PAGE_SIZE = 20;

/** Reads a history page by page. A new request keeps the current page: remount the caller to start again. */
export function useCellProvenanceHistory(request: PagedProvenanceRequest, scope: string) {
  const [pages, set_pages] = useState<CursorPages>(cursor_pages_initial);
  const cursor = cursor_pages_current(pages);
  const query = useQuery({
    queryKey: [...useQueryKeys().cellProvenance.root, scope, request, cursor],
    // The first page is requested without a `cursor` member, not with a null one.
    queryFn: ({ signal }) => cell_provenance_read(cursor === null ? request : { ...request, cursor }, { signal }),
    staleTime: QUERY_FRESHNESS.temps_reel,
  });
  // A failed refetch can leave the previous answer in `query.data`. Dropping it also clears
  // `next_cursor`, so paging on is not offered from an outdated page.
  const data = query.isError ? undefined : query.data;
  const next_cursor = data?.next_cursor ?? null;
  const pageSize = request.limit ?? (request.mode === 'run' ? RUN_PAGE_SIZE : PAGE_SIZE);

  const pagination = useMemo(
    () => ({
      pageIndex: pages.index,
      pageSize,
      hasPrevious: pages.index > 0,
      hasNext: next_cursor !== null,
      isFetching: query.isFetching,
      onPrevious: () => set_pages(cursor_pages_previous(pages)),
      onNext: () => {
        // While a page loads or after an error there is no next cursor, and the call leaves the
        // position as it is.
        if (next_cursor !== null) set_pages(cursor_pages_next(pages, next_cursor));
      },
    }),
    [pages, pageSize, next_cursor, query.isFetching],
  );
  return { query, data, pagination };
}
