/*
 * Drives the application's own `DataView` through the calls of `Grid`. Each call becomes a change
 * of properties that `show` merges into the module's `props` and renders into `root`. `open` has
 * to come first: before it there is no root, and changes are only remembered.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { DataView as View } from '#renderer/core/views/templates/data-view.tsx';
import type { DataViewProps } from '#renderer/core/views/templates/types.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { type BenchRow, COLUMN_WIDTHS, DESCRIPTORS, type Grid, ROWS } from './rows.ts';

let root: Root | undefined;
let props: DataViewProps<BenchRow> = {
  descriptors: DESCRIPTORS,
  data: ROWS,
  getRowId: (row) => row.id,
  columnSizing: COLUMN_WIDTHS,
  globalFilter: '',
  pageSize: 'all',
  onPageSizeChange() {},
  onPageIndexChange() {},
  // Only the edited row is copied; the others stay the same objects.
  onCommitCell: (row, key, value) =>
    show({ data: props.data?.map((other) => (other === row ? { ...row, [key]: value } : other)) }),
};

/** Renders at once, as React does after a click or a key. */
export function show(changes: Partial<DataViewProps<BenchRow>>): void {
  // A key given as undefined overwrites the old value, which is how the steps clear a filter or
  // grouping.
  props = { ...props, ...changes };
  const view = (
    <Tooltip.Provider>
      <View {...props} />
    </Tooltip.Provider>
  );
  // New data is left to React's schedule, so it may not be in the document yet when `show`
  // returns.
  if (changes.data) root?.render(view);
  else flushSync(() => root?.render(view));
}

export const GRID: Grid = {
  open(host) {
    root = createRoot(host);
    show({});
  },
  sort: (sort) => show({ sorts: [sort] }),
  search: (globalFilter) => show({ globalFilter }),
  scroller: () => document.querySelector('[data-slot="grid-scroll"]'),
  // `aria-rowindex` counts from 1 and the header takes the first, so position 0 is row 2. A row
  // that isn't in the document gives undefined.
  title_at: (index) => document.querySelector(`[aria-rowindex="${index + 2}"] [role="gridcell"]`)?.textContent,
};
