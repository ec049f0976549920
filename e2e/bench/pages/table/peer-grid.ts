/*
 * Drives AG Grid through the calls of `Grid`, with the rows, widths and descriptors that our own
 * table gets. `column` turns each descriptor into a column definition, and `open` creates the grid
 * and keeps its handle in `api` for sorting and searching. Until then those two calls do nothing.
 */
import { AllCommunityModule, type ColDef, createGrid, type GridApi, ModuleRegistry } from 'ag-grid-community';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type BenchRow, COLUMN_WIDTHS, DESCRIPTORS, type Grid, ROWS } from './rows.ts';

// Has to happen before `createGrid`, which works with registered modules only.
ModuleRegistry.registerModules([AllCommunityModule]);

/**
 * The same collation as in the benchmark's expected order; with another one the sorted rows would
 * not match it.
 */
const FRENCH = new Intl.Collator('fr', { sensitivity: 'base', numeric: true });
const NUMBERS = new Intl.NumberFormat('fr');

function chips(labels: readonly string[]): HTMLElement {
  const list = document.createElement('span');
  for (const label of labels) {
    const chip = list.appendChild(document.createElement('span'));
    chip.textContent = label;
    chip.style.cssText = 'margin-right:4px;padding:0 6px;border:1px solid #c4d0dd;border-radius:4px;background:#ebf0f5';
  }
  return list;
}

/** Shows, sorts and searches the same things as our table. */
function column({ key, label, type, enumValues }: FieldDescriptor): ColDef {
  // `cellDataType: false` stops the grid from inferring types from the data, so that only the
  // settings below decide.
  const common: ColDef = {
    field: key,
    headerName: label,
    width: COLUMN_WIDTHS[key],
    editable: true,
    cellDataType: false,
  };
  if (type === 'text') return { ...common, comparator: FRENCH.compare, pinned: key === 'title' };
  // Formats the display alone; sorting still compares the numbers.
  if (type === 'number') return { ...common, valueFormatter: ({ value }) => NUMBERS.format(value) };
  if (type === 'text_array') {
    return { ...common, cellRenderer: ({ value }: { value: string[] }) => chips(value) };
  }
  // Dates end here and are shown as their ISO text, which sorts by time as it stands.
  if (!enumValues) return common;
  // Used for the cell and for the search, so "Traité" is found although the row holds "done". An
  // unknown value gives an empty label.
  const label_of = ({ value }: { value: string }) => enumValues.find((option) => option.value === value)?.label ?? '';
  return {
    ...common,
    cellRenderer: (cell: { value: string }) => chips([label_of(cell)]),
    getQuickFilterText: label_of,
  };
}

let api: GridApi<BenchRow> | undefined;

export const GRID: Grid = {
  open(host) {
    api = createGrid<BenchRow>(host, {
      rowData: ROWS,
      columnDefs: DESCRIPTORS.map(column),
      // Rows are identified by their own id rather than by their position.
      getRowId: ({ data }) => data.id,
      rowSelection: { mode: 'multiRow' },
      rowHeight: 24,
      headerHeight: 24,
      animateRows: false,
      cacheQuickFilter: true,
    });
  },
  // The default state clears the sort of the other columns: after title and then amount, only
  // amount counts.
  sort: ({ key, desc }) =>
    api?.applyColumnState({ state: [{ colId: key, sort: desc ? 'desc' : 'asc' }], defaultState: { sort: null } }),
  search: (query) => api?.setGridOption('quickFilterText', query),
  // Accepts either class name and takes the first match in the document.
  scroller: () => document.querySelector('.ag-grid-viewport, .ag-body-viewport'),
  // `row-index` counts data rows from 0, so the position needs no shift.
  title_at: (index) => document.querySelector(`[row-index="${index}"] [col-id="title"]`)?.textContent,
};
