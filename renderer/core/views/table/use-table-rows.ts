/*
 * Takes the caller's rows through sorting, search, paging and grouping to the list of lines that
 * the table displays. Each step is a memo fed by the one before, so a change reruns only what
 * follows it. Rows kept for an open edit are put back after paging and before grouping, so they
 * appear in their group too. Two effects report outwards: one corrects a page index that does not
 * fit, the other tells which rows are displayed.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { is_uuid } from '#contract/kit/uuid-form.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { format_date_pattern, is_default_date_pattern } from '../model/date-patterns.ts';
import { quick_search_rows, table_search_rule } from '../model/quick-search.ts';
import { build_row_groups, type GroupingSpec, MAX_GROUP_LEVELS } from '../model/row-groups.ts';
import { sort_rows } from '../model/sorting.ts';
import type { DatePattern, FieldDescriptor, Row, SortSpec } from '../model/types.ts';
import { client_page } from './page-counters.ts';
import { flat_display, group_sizes, grouped_display, toggled } from './table-rows.ts';
import { usable_sorts } from './table-sorts.ts';
import type { InteractiveTableProps } from './types.ts';
import { type RowHolds, useRowsInPlace } from './use-held-rows.ts';

/**
 * One shared array, so that a table without sorts does not sort again at each render.
 */
const NO_SORTS: readonly SortSpec[] = [];

/** The caller's sorts when it gives some, else the table's own. */
export function useTableSorts({ sorts: given, onSortsChange, descriptors, serverPagination }: InteractiveTableProps) {
  const [own, set_own] = useState(NO_SORTS);
  // With server paging no sort is applied here, whatever the caller or the user's state holds, and
  // the rows keep the order they came in.
  const source = serverPagination ? NO_SORTS : (given ?? own);
  const sorts = useMemo(() => usable_sorts(source, descriptors), [source, descriptors]);
  // The caller's handler takes over only together with its sorts; without given sorts the table
  // keeps its own state.
  const set_sorts: (next: SortSpec[]) => void = given && onSortsChange ? onSortsChange : set_own;
  return { sorts, set_sorts };
}

type RowInputs = {
  visible: readonly FieldDescriptor[];
  sorts: readonly SortSpec[];
  query: string;
  date_pattern: DatePattern;
  holds: RowHolds;
};

/** Sorts, searches, pages and groups the rows. Each step runs again only when its own inputs change. */
export function useTableRows(props: InteractiveTableProps, { visible, sorts, query, date_pattern, holds }: RowInputs) {
  const { data, descriptors, getRowId, pageSize = 50, pageIndex = 0, onPageIndexChange } = props;

  // Sorting comes first, so that typing never sorts again.
  const sorted = useMemo(() => sort_rows(data, descriptors, sorts), [data, descriptors, sorts]);
  const search_rule = useMemo(() => table_search_rule(date_pattern), [date_pattern]);
  const matching = useMemo(
    () => quick_search_rows(sorted, visible, query, undefined, search_rule),
    [sorted, visible, query, search_rule],
  );

  // Paging here needs both handlers, for the size and for the index, and gives way to server
  // paging.
  const is_paged = !props.serverPagination && Boolean(props.onPageSizeChange && onPageIndexChange);
  // A table grouped by a descriptor is not cut into pages, so its groups stay whole. The count is
  // taken after the search, so the number of pages follows the query.
  const page = client_page(matching.length, is_paged && !props.groupDescriptor ? pageSize : 'all', pageIndex);
  useEffect(() => {
    // The index in use can differ from the one asked for, for instance when a search leaves fewer
    // pages. The caller is then told, while this render already shows the index in use.
    if (is_paged && page.index !== pageIndex) onPageIndexChange?.(page.index);
  }, [is_paged, page.index, pageIndex, onPageIndexChange]);
  // A single page passes the same array on, not a copy, so later steps see no change.
  const on_page = useMemo(
    () => (page.pages === 1 ? matching : matching.slice(page.start, page.end)),
    [matching, page.pages, page.start, page.end],
  );
  // An import moves rows to the next page, and an edit elsewhere takes them out of the search.
  const arrangement = JSON.stringify([sorts, query, pageSize, pageIndex]);
  // A row that no longer matches the search is still found in the full data, so it shows its
  // present values there. With such rows a page can be longer than its size.
  const page_rows = useRowsInPlace(on_page, { holds, getRowId, arrangement, source: data });

  // Kept as a function because it runs twice: on the rows of the page for the lines, and on all
  // matching rows for the counts.
  const group_rows = useRowGrouping(props, date_pattern);
  const groups = useMemo(() => group_rows?.(page_rows), [group_rows, page_rows]);
  // A heading counts its group, whose other rows may stand on other pages.
  const sizes = useMemo(
    () => (group_rows && page.pages > 1 ? group_sizes(group_rows(matching)) : undefined),
    [group_rows, matching, page.pages],
  );
  // Holds paths of groups, not rows, so a new sort or page does not reset it.
  const [collapsed, set_collapsed] = useState<ReadonlySet<string>>(new Set());
  const list = useMemo(
    () => (groups ? grouped_display(groups, collapsed, sizes) : flat_display(page_rows)),
    [groups, collapsed, sizes, page_rows],
  );
  useDisplayedRowsReport(props, list.rows);

  const toggle_group = (path: string) => set_collapsed((paths) => toggled(paths, path));
  return { matching, page, is_paged, list, toggle_group };
}

/** Returns the function that groups rows as the table does, if it does. */
function useRowGrouping(props: InteractiveTableProps, pattern: DatePattern) {
  const { groupSpecs, groupDescriptor, groupGrain = 'month', groupInterval = null } = props;
  const server_paged = props.serverPagination !== undefined;
  const locale = useLocale();
  // biome-ignore lint/correctness/useExhaustiveDependencies: group labels follow the locale
  return useMemo(() => {
    // A descriptor that does not say counts as groupable.
    const groupable = ({ descriptor }: GroupingSpec) => descriptor.groupable !== false;
    const single = groupDescriptor ? [{ descriptor: groupDescriptor, grain: groupGrain, interval: groupInterval }] : [];
    // The specs win as soon as one of them is groupable; else the single descriptor is tried.
    // Specs A and B with B not groupable give one level, A. If neither is, the single descriptor
    // decides. Levels beyond the maximum are dropped from the end.
    const levels = (groupSpecs?.some(groupable) ? groupSpecs : single).filter(groupable).slice(0, MAX_GROUP_LEVELS);
    if (server_paged || levels.length === 0) return undefined;

    // Relative wording is switched off for these labels, whatever the pattern says.
    const day_label = (instant: number) =>
      format_date_pattern(new Date(instant).toISOString(), { ...pattern, relative: false }, false);
    // For the default pattern no label function is passed, which leaves the labels to the grouping
    // itself.
    const options = is_default_date_pattern(pattern) ? {} : { dayLabel: day_label };
    return (rows: readonly Row[]) => build_row_groups(rows, levels, undefined, options);
  }, [server_paged, groupSpecs, groupDescriptor, groupGrain, groupInterval, pattern, locale]);
}

/** The caller starts reads on this report, so it is sent only when an id or a status differs. */
function useDisplayedRowsReport({ onPageRowsChange, getRowId }: InteractiveTableProps, displayed: readonly Row[]) {
  // What the last comparison saw, in a ref because changing it must not render again.
  const last = useRef<{ displayed: readonly Row[]; ids: string[]; rows: Row[] }>(undefined);
  useEffect(() => {
    const before = last.current;
    // Without a handler nothing is remembered, so a handler that arrives later still gets its
    // first report.
    if (!onPageRowsChange || before?.displayed === displayed) return;
    // Rows whose id is not a UUID are neither compared nor reported.
    const rows = displayed.filter((row) => is_uuid(getRowId(row)));
    const ids = rows.map((row) => getRowId(row));
    last.current = { displayed, ids, rows };
    // On the first run there is nothing to compare with, so even an empty list is reported. Order
    // counts: ids a, b turning into b, a are a change, while a new value in a field other than the
    // status is not.
    const is_same =
      before?.ids.length === ids.length &&
      ids.every((id, index) => id === before.ids[index] && rows[index]?.status === before.rows[index]?.status);
    // Copies go out, so a caller that sorts or empties them does not disturb the next comparison.
    if (!is_same) onPageRowsChange([...ids], [...rows]);
  }, [displayed, onPageRowsChange, getRowId]);
}
