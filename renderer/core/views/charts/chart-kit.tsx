// What surrounds every chart. Screens import this file, never a drawing: the chart library is fetched on first use.
import { memo, type ReactNode, useId } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { band_row_classes, band_text_classes } from '#renderer/ui/band-classes.ts';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { series_name } from './chart-tables.ts';
import { series_color } from './series-colors.ts';
import type { BarSegment, ChartTableModel, LegendItem, LineSeries } from './types.ts';

/**
 * The import sits inside the function, so the module is fetched when the loader runs. A static
 * import of a drawing here would load the chart library with every screen that uses a legend or a
 * table.
 */
export const LazyLineChart = lazy_component(async () => (await import('./line-chart.tsx')).LineChart);
export const LazyStackedBarChart = lazy_component(
  async () => (await import('./stacked-bar-chart.tsx')).StackedBarChart,
);
export const LazyHeatmapChart = lazy_component(async () => (await import('./heatmap-chart.tsx')).HeatmapChart);
export const LazyTreemapChart = lazy_component(async () => (await import('./treemap-chart.tsx')).TreemapChart);
export const LazyGaugeChart = lazy_component(async () => (await import('./gauge-chart.tsx')).GaugeChart);

/** With `fill` the box takes the remaining height of its column. */
type BoxProps = { height: number | string; fill?: boolean };

/**
 * The caption becomes the accessible name of the image; with `isGauge` it is not used.
 */
export type ChartCanvasProps = BoxProps & { isGauge?: boolean; caption: string; children?: ReactNode };

/**
 * With `fill` the outer box takes its share of the column and the inner one is positioned
 * absolutely over it. The drawing then cannot stretch the box that it takes its size from. Without
 * `fill`, `height` only sizes the placeholder and the drawing sets its own height.
 */
export function ChartCanvas({ isGauge = false, caption, height, fill = false, children }: ChartCanvasProps) {
  const t = useTranslate();
  // A gauge writes its figures as text, which the image role would hide from screen readers.
  const image = isGauge ? undefined : { role: 'img', 'aria-label': caption };
  return (
    <div
      data-slot="chart-canvas"
      className={fill ? 'relative min-h-0 min-w-0 flex-[1_1_var(--chart-body-h)]' : 'min-w-0'}
    >
      <div className={fill ? 'absolute inset-0' : undefined}>
        <LazyBoundary
          fallback={<Skeleton className="w-full" style={{ height: fill ? '100%' : height }} />}
          errorMessage={t('core.chart_chrome.load_failed')}
        >
          {/* Inside the boundary: within an image, the failure and its button would be hidden too. */}
          <div {...image} className={fill ? 'h-full' : undefined}>
            {children}
          </div>
        </LazyBoundary>
      </div>
    </div>
  );
}

const HEADER_CLASSES = `sticky top-0 px-2 text-end ${band_row_classes('piste')} ${band_text_classes('colonne')}`;

/**
 * The first text of each row becomes its header cell, so the first column title stands above those
 * headers and a row needs as many texts as there are columns. `memo` compares props by identity:
 * it spares a long table from being drawn again only if the caller passes the same `model` object.
 */
export const ChartDataTable = memo(function ChartDataTable(props: BoxProps & { model: ChartTableModel }) {
  const { model, height, fill = false } = props;
  return (
    <div
      data-slot="chart-data-table"
      className={merge_classes('overflow-auto', fill && 'min-h-0 flex-1')}
      style={{ height }}
    >
      <table className="w-full text-small tabular-nums">
        <caption className="sr-only">{model.caption}</caption>
        <thead>
          <tr>
            {model.columns.map((title, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: titles may repeat
              <th key={column} scope="col" className={HEADER_CLASSES}>
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {model.rows.map(([title, ...cells], row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: titles may repeat
            <tr key={row} className="h-(--row-h) border-border-subtle border-b">
              <th scope="row" className="px-2 text-start font-medium">
                {title}
              </th>
              {cells.map((text, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a cell is known by its column
                <td key={column} className="px-2 text-end">
                  {text}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
});

/**
 * Give either `series` or `segments`; if both are present, `series` is used. The caller owns
 * `hiddenIds` and must update it in `onToggle`, since the legend keeps no state of its own.
 */
export type ChartLegendProps = {
  series?: readonly LineSeries[];
  segments?: readonly BarSegment[];
  hiddenIds: ReadonlySet<string>;
  onToggle: (id: string, checked: boolean) => void;
};

/**
 * Boxes are ticked for ids that are not in `hiddenIds`, so `onToggle` receives true when an item
 * is to be shown again. Hidden items stay in the list, which is the only way here to bring them
 * back.
 */
export function ChartLegend({ series, segments, hiddenIds, onToggle }: ChartLegendProps) {
  const t = useTranslate();
  // Ties each label to its checkbox and keeps two legends on one screen apart. The index completes
  // the id because series ids can come from data and may contain spaces.
  const legend_id = useId();
  // An empty `series` still wins over `segments`, and the legend is then not drawn.
  const sources: readonly Omit<LineSeries, 'points'>[] = series ?? segments ?? [];
  // The colour depends on the declared colour and the id, not on the position, so an item keeps it
  // when the list changes.
  const items = sources.map(
    ({ id, label, color, comparison }): LegendItem => ({ id, label, comparison, cssColor: series_color(color, id) }),
  );
  // Has to stay below the hooks, which React requires to run in the same order on every render.
  if (items.length === 0) return null;
  return (
    <ul
      data-slot="chart-legend"
      aria-label={t('core.chart_chrome.chart_series')}
      className="flex shrink-0 flex-wrap gap-x-4 gap-y-1 text-small"
    >
      {items.map((item, index) => (
        <li key={item.id} className="flex min-w-0 max-w-[min(100%,var(--menu-wide-width))] items-center gap-1.5">
          <Checkbox.Root
            id={`${legend_id}-${index}`}
            checked={!hiddenIds.has(item.id)}
            onCheckedChange={(checked) => onToggle(item.id, checked === true)}
          />
          <span
            aria-hidden="true"
            className={merge_classes('size-3 shrink-0 rounded-[2px]', item.comparison && 'opacity-40')}
            style={{ backgroundColor: item.cssColor }}
          />
          <label htmlFor={`${legend_id}-${index}`} title={item.label} className="truncate">
            {series_name(item)}
          </label>
        </li>
      ))}
    </ul>
  );
}

/**
 * Shows a text prepared by the caller as it is; without one, no empty paragraph is left to take up
 * space.
 */
export function ChartFreshness({ freshness }: { freshness?: string | null }) {
  if (!freshness) return null;
  return (
    <p data-slot="chart-freshness" className="text-meta text-text-secondary">
      {freshness}
    </p>
  );
}
