/*
 * Works out which rows a page holds and turns that into the texts shown and announced under a
 * table. When all rows are at hand, `client_page` first brings the requested index into range, and
 * `client_counters` words its result. When the server pages, no total is known, so
 * `server_counters` relies on the row count of the current page and on `hasNext`.
 */
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { PageSize, TableServerPagination } from './types.ts';

/**
 * Any text but '50' and '100' means all rows, an unknown one too.
 */
export function parse_page_size(text: string): PageSize {
  if (text === '50') return 50;
  return text === '100' ? 100 : 'all';
}

/** `index` counts from 0; the page holds the rows from `start` up to, without, `end`. */
export type ClientPage = { index: number; pages: number; start: number; end: number; total: number };

/** The page that is shown for a requested index, which may lie outside the list. */
export function client_page(total: number, size: PageSize, requested: number): ClientPage {
  // At least 1, since an empty list shown whole would otherwise divide 0 by 0.
  const per_page = size === 'all' ? Math.max(total, 1) : size;
  const pages = Math.max(Math.ceil(total / per_page), 1);
  // NaN becomes 0 and a negative index too; of 120 rows by 50, index 9 becomes 2.
  const index = Math.min(Math.max(Math.trunc(requested) || 0, 0), pages - 1);
  return { index, pages, start: index * per_page, end: Math.min((index + 1) * per_page, total), total };
}

/** `loaded` is the number of rows before the quick search. */
export function client_counters(t: Translate, page: ClientPage, loaded: number, selected: number) {
  const { total, pages } = page;
  const range = { from: page.start + 1, to: page.end, total, loaded, count: selected, page: page.index + 1, pages };
  // Zero comes first: an empty page would read "1–0". Each pair holds the text without a
  // selection, then the one with it.
  const keys =
    total === 0
      ? (['core.table_view.zero_rows', 'core.table_view.zero_rows_selected'] as const)
      : total < loaded
        ? (['core.table_view.range_loaded', 'core.table_view.range_loaded_selected'] as const)
        : (['core.table_view.range', 'core.table_view.range_selected'] as const);
  const counter = t(keys[selected > 0 ? 1 : 0], range);
  const page_text = t('core.table_view.page_of', { page: range.page, total: pages });
  const short_key = pages > 1 ? 'core.table_view.short_range_page' : 'core.table_view.short_range';
  return {
    counter,
    page_text,
    short: t(total === 0 ? 'core.table_view.zero_rows' : short_key, range),
    announcement: t('core.table_view.counter_and_page', { counter, page: page_text }),
  };
}

export function server_order(t: Translate, paging: TableServerPagination): string {
  return paging.orderLabel.trim() || t('core.table_view.server_order');
}

/**
 * Page index 1 of size 20 with 5 rows gives 21 to 25; `rows` must be the count of this page alone.
 */
export function server_range({ pageIndex, pageSize }: TableServerPagination, rows: number) {
  return { from: pageIndex * pageSize + 1, to: pageIndex * pageSize + rows, page: pageIndex + 1 };
}

export function server_counters(t: Translate, paging: TableServerPagination, rows: number) {
  const range = server_range(paging, rows);
  // An empty first page is an empty list; an empty later one still has to name its page.
  const is_past_the_end = rows === 0 && paging.pageIndex > 0;
  let counter = t(paging.hasNext ? 'core.table_view.server_range' : 'core.table_view.server_range_last', range);
  let short = t('core.table_view.server_short_range', range);
  if (rows === 0) {
    counter = t(is_past_the_end ? 'core.table_view.server_zero_page' : 'core.table_view.zero_rows', range);
    short = t(is_past_the_end ? 'core.table_view.server_short_zero' : 'core.table_view.zero_rows', range);
  }
  const order = server_order(t, paging);
  // A last page with rows has its own key above, so only the empty one gets the ending here.
  const suffix = is_past_the_end && !paging.hasNext ? t('core.table_view.server_last_suffix') : '';
  const announcement = t(
    paging.isFetching ? 'core.table_view.server_announcement_loading' : 'core.table_view.server_announcement',
    { counter: counter + suffix, order },
  );
  return { counter, short, order, announcement };
}
