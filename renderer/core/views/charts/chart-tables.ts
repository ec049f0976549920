// The figures of each kind of chart as a table of texts, for those who cannot see the drawing.
import { group_by } from '#contract/kit/lists.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { own_entry } from '../model/unknown-values.ts';
import {
  type BarCategory,
  type BarSegment,
  type ChartTableModel,
  type HeatmapRow,
  type LineSeries,
  MISSING_VALUE_TEXT,
  type TreemapNode,
} from './types.ts';

export function series_name({ label, comparison }: Pick<LineSeries, 'label' | 'comparison'>): string {
  return comparison ? translate('core.chart_chrome.comparison_named', { name: label }) : label;
}

/**
 * Gives one row for each distinct x text and one column for each series. Two points of a series at
 * one x share a cell: 5 and 7 become "5 ; 7".
 */
export function line_chart_table_model(series: readonly LineSeries[], caption: string): ChartTableModel {
  const values = series.map(({ points }) => {
    // Two invoices of one day are two points.
    const by_x = [...group_by(points, ({ x }) => cell_text(x))];
    // `y ?? []` drops a null but keeps 0. When all are null the text is empty, which `||` below
    // turns into the missing mark.
    return new Map(by_x.map(([x, alike]) => [x, alike.flatMap(({ y }) => y ?? []).join(' ; ')]));
  });
  // Rows follow first appearance, one series after another: 01 and 03, then a second series with
  // 02, give 01, 03, 02.
  const xs = new Set(values.flatMap((by_x) => [...by_x.keys()]));
  return {
    caption,
    columns: ['', ...series.map(series_name)],
    rows: [...xs].map((x) => [x, ...values.map((by_x) => by_x.get(x) || MISSING_VALUE_TEXT)]),
  };
}

/**
 * Cells are found by segment id, so the order of the entries in `values` does not matter.
 */
export function bars_table_model(
  segments: readonly BarSegment[],
  categories: readonly BarCategory[],
  caption: string,
): ChartTableModel {
  return {
    caption,
    columns: ['', ...segments.map(({ label }) => label)],
    rows: categories.map(({ label, values }) => [label, ...segments.map(({ id }) => cell_text(own_entry(values, id)))]),
  };
}

/** The distinct columns of all rows, in order of first appearance. */
export function heatmap_columns(rows: readonly HeatmapRow[]): string[] {
  return [...new Set(rows.flatMap(({ cells }) => cells.map(({ column }) => column)))];
}

export function heatmap_table_model(rows: readonly HeatmapRow[], caption: string): ChartTableModel {
  const columns = heatmap_columns(rows);
  return {
    caption,
    columns: ['', ...columns],
    rows: rows.map(({ label, cells }) => {
      // When a row names a column twice, the last cell wins, as in the drawn heatmap.
      const values = new Map(cells.map(({ column, value }) => [column, value]));
      return [label, ...columns.map((column) => cell_text(values.get(column)))];
    }),
  };
}

/**
 * Only leaves get a row, named by their path from the root, such as "Tout › abc › x". A parent's
 * own value does not appear.
 */
export function treemap_table_model(root: TreemapNode, caption: string): ChartTableModel {
  function leaves({ value, children }: TreemapNode, path: string): string[][] {
    if (!children?.length) return [[path, cell_text(value)]];
    return children.flatMap((child) => leaves(child, `${path} › ${child.label}`));
  }
  return { caption, columns: ['', 'Valeur'], rows: leaves(root, root.label) };
}

/**
 * The ends are written as given, not sorted. Without a label the raw value fills the first cell
 * too.
 */
export function gauge_table_model(
  value: number | null | undefined,
  min: number,
  max: number,
  value_label: string | undefined,
  caption: string,
): ChartTableModel {
  return {
    caption,
    columns: ['', 'Valeur', 'Minimum', 'Maximum'],
    rows: [[value_label ?? value, value, min, max].map(cell_text)],
  };
}

/**
 * `??` replaces only null and undefined, so 0 and an empty text are kept.
 */
function cell_text(value: number | string | null | undefined): string {
  return String(value ?? MISSING_VALUE_TEXT);
}
