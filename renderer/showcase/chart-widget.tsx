/*
 * Draws one of five chart kinds in a widget frame. The data for the chosen type are capped first,
 * and that capped result feeds the drawing, the legend and the table. Hidden ids are local state
 * that filters the drawing alone: legend and table keep the whole capped list, so a hidden entry
 * can be switched on again. The sparkline form takes the same path, with legend and table left
 * out.
 */
import { type ComponentProps, type ReactNode, useMemo, useState } from 'react';
import {
  ChartCanvas,
  ChartDataTable,
  ChartFreshness,
  ChartLegend,
  LazyGaugeChart,
  LazyHeatmapChart,
  LazyLineChart,
  LazyStackedBarChart,
  LazyTreemapChart,
} from '#renderer/core/views/charts/chart-kit.tsx';
import {
  cap_bar_categories,
  cap_bar_segments,
  cap_heatmap_rows,
  cap_line_series,
  cap_treemap_tree,
} from '#renderer/core/views/charts/chart-limits.ts';
import {
  bars_table_model,
  gauge_table_model,
  heatmap_table_model,
  line_chart_table_model,
  treemap_table_model,
} from '#renderer/core/views/charts/chart-tables.ts';
import { usePrefersReducedMotion } from '#renderer/core/views/charts/reduced-motion.ts';
import { with_distinct_colors } from '#renderer/core/views/charts/series-colors.ts';
import type {
  BarCategory,
  BarSegment,
  HeatmapRow,
  LineSeries,
  TreemapNode,
} from '#renderer/core/views/charts/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Widget } from '#renderer/ui/widget.tsx';

export const CHART_DEFAULT_HEIGHT = 240;
export const SPARKLINE_DEFAULT_HEIGHT = 56;

export type ChartWidgetProps = Pick<
  ComponentProps<typeof Widget>,
  'title' | 'actions' | 'headingLevel' | 'className'
> & {
  /** Decides which data are read: `series`, `segments` with `categories`, `rows`, `root`, or `value` with its range. */
  type: 'line' | 'bars' | 'heatmap' | 'treemap' | 'gauge';
  /** The accessible caption; by default the title. */
  description?: string;
  height?: number;
  /** Without it the chart follows its container. */
  width?: number;
  freshness?: string | null;
  /** Read once, at the first render. */
  defaultHiddenIds?: readonly string[];
  series?: readonly LineSeries[];
  /** The line alone, without axes, legend or table. */
  sparkline?: boolean;
  segments?: readonly BarSegment[];
  categories?: readonly BarCategory[];
  rows?: readonly HeatmapRow[];
  root?: TreemapNode;
  value?: number;
  min?: number;
  max?: number;
  valueLabel?: string;
};

/** A chart in a widget frame, with its legend and the same data as a table for screen readers. */
export function ChartWidget(props: ChartWidgetProps) {
  const { type, title, description, width, value, min = 0, max = 100, valueLabel } = props;
  const t = useTranslate();
  const animate = !usePrefersReducedMotion();
  // Without default ids this is an empty set, so everything starts visible.
  const [hidden_ids, set_hidden_ids] = useState<ReadonlySet<string>>(() => new Set(props.defaultHiddenIds));
  // A title may be a React node, which cannot serve as text; the translated default then stands
  // in.
  const caption = description ?? (typeof title === 'string' ? title : t('core.chart_widget.default_caption'));
  const sparkline = type === 'line' && props.sparkline === true;
  // `sparkline` counts for lines alone: a gauge with that flag set still gets 240, not 56.
  const height = props.height ?? (sparkline ? SPARKLINE_DEFAULT_HEIGHT : CHART_DEFAULT_HEIGHT);

  // Data that belong to another type become undefined here, so the table model below cannot pick a
  // leftover prop. Categories need no such test, because they are used only together with
  // segments.
  const series = useCapped(type === 'line' ? props.series : undefined, drawn_series);
  const segments = useCapped(type === 'bars' ? props.segments : undefined, drawn_segments);
  const categories = useCapped(props.categories, cap_bar_categories);
  const rows = useCapped(type === 'heatmap' ? props.rows : undefined, cap_heatmap_rows);
  const root = useCapped(type === 'treemap' ? props.root : undefined, cap_treemap_tree);

  // Filtering comes after the cap, so hiding one of 24 kept series draws 23 and does not let a
  // capped one in.
  const shown_series = useMemo(() => series?.filter(({ id }) => !hidden_ids.has(id)), [series, hidden_ids]);
  const shown_segments = useMemo(() => segments?.filter(({ id }) => !hidden_ids.has(id)), [segments, hidden_ids]);
  // Positions come from the unfiltered list: with the first series hidden, the second still has
  // index 1 and keeps its symbol.
  const symbols = useMemo(() => new Map(series?.map(({ id }, index) => [id, index])), [series]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the models hold translated headers, so `t` is an input.
  const model = useMemo(() => {
    if (series) return line_chart_table_model(series, caption);
    if (segments && categories) return bars_table_model(segments, categories, caption);
    if (rows) return heatmap_table_model(rows, caption);
    if (root) return treemap_table_model(root, caption);
    // The gauge has a table even without a value; another type without its data has none.
    return type === 'gauge' ? gauge_table_model(value, min, max, valueLabel, caption) : undefined;
  }, [type, series, segments, categories, rows, root, value, min, max, valueLabel, caption, t]);

  // `checked` means visible, so checking an entry takes its id out of the hidden set.
  function toggle(id: string, checked: boolean) {
    // A copy is needed: React compares state by identity, so changing the same set in place would
    // neither render again nor refresh the filtered lists.
    const next = new Set(hidden_ids);
    if (checked) next.delete(id);
    else next.add(id);
    set_hidden_ids(next);
  }

  const size = { animate, height, width };
  // Elements may be built for types other than the chosen one, but only the entry for `type` is
  // returned and mounted.
  const charts: Record<ChartWidgetProps['type'], ReactNode> = {
    line: shown_series && (
      <LazyLineChart series={shown_series} symbolIndexById={symbols} sparkline={sparkline} {...size} />
    ),
    bars: shown_segments && categories && (
      <LazyStackedBarChart segments={shown_segments} categories={categories} {...size} />
    ),
    heatmap: rows && <LazyHeatmapChart rows={rows} {...size} />,
    treemap: root && <LazyTreemapChart root={root} {...size} />,
    gauge: <LazyGaugeChart value={value} min={min} max={max} valueLabel={valueLabel} {...size} />,
  };

  return (
    <Widget title={title} actions={props.actions} headingLevel={props.headingLevel} className={props.className}>
      <div className="relative flex flex-col gap-2">
        <ChartCanvas caption={caption} height={height} isGauge={type === 'gauge'}>
          {charts[type]}
        </ChartCanvas>
        {!sparkline && model && (
          // The table must not scroll, which would make it an invisible tab stop.
          <div className="sr-only *:overflow-visible">
            <ChartDataTable model={model} height="auto" />
          </div>
        )}
        {!sparkline && <ChartLegend series={series} segments={segments} hiddenIds={hidden_ids} onToggle={toggle} />}
        <ChartFreshness freshness={props.freshness} />
      </div>
    </Widget>
  );
}

/**
 * Defined outside the component so that their identity is stable; as inline functions they would
 * defeat the memo in `useCapped`. The cap runs first, so colours are shared out among the kept
 * items only.
 */
const drawn_series = (series: readonly LineSeries[]) => with_colors(cap_line_series(series));
const drawn_segments = (segments: readonly BarSegment[]) => with_colors(cap_bar_segments(segments));

/** Two ids may lead to the same colour: items that name no colour of their own get different ones. */
function with_colors<Item extends { id: string; color?: string }>(items: readonly Item[]): readonly Item[] {
  // A colour that the item names itself wins. The pairing is by index, so `with_distinct_colors`
  // must keep length and order.
  return with_distinct_colors(items).map((item, index) => ({ ...item, color: items[index]?.color ?? item.color }));
}

/**
 * Undefined passes through without a call to `cap`. The result is reused only while the caller
 * passes the same reference: an array built anew at each render is capped again, and all that
 * derives from it is recomputed.
 */
function useCapped<Data>(data: Data | undefined, cap: (data: Data) => Data): Data | undefined {
  return useMemo(() => data && cap(data), [data, cap]);
}

type SparklineWidgetProps = Pick<ChartWidgetProps, 'freshness' | 'height' | 'width' | 'className'> & {
  serie: LineSeries;
};

export function SparklineWidget({ serie, ...props }: SparklineWidgetProps) {
  const t = useTranslate();
  // A bare `[serie]` would be a new array at each render and would undo the memos in
  // `ChartWidget`.
  const series = useMemo(() => [serie], [serie]);
  const description = t('core.chart_widget.trend_named', { name: serie.label });
  // No title is passed, so without this description the caption would be the general default.
  return <ChartWidget type="line" sparkline series={series} description={description} {...props} />;
}
