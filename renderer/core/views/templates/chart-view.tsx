/*
 * Draws the rows as a line chart or as stacked bars, with a legend, a status line and a data table
 * for screen readers. ChartView keeps the ids hidden through the legend and picks Lines or Bars.
 * Each of these derives its series or segments, colors and table from the rows in one memo, then
 * filters out the hidden ones in a second, cheaper step. ChartLayout arranges the result, while
 * NoChart takes its place when there is nothing to draw. The table and the legend keep the hidden
 * series; only the drawing loses them.
 */
import { clsx } from 'clsx';
import { type ReactNode, useDeferredValue, useMemo, useState } from 'react';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import {
  bar_chart_data,
  count_line_values,
  type LineExclusions,
  line_chart_data,
  line_exclusions,
} from '../charts/chart-data.ts';
import {
  ChartCanvas,
  ChartDataTable,
  ChartLegend,
  type ChartLegendProps,
  LazyLineChart,
  LazyStackedBarChart,
} from '../charts/chart-kit.tsx';
import { bars_table_model, line_chart_table_model } from '../charts/chart-tables.ts';
import { usePrefersReducedMotion } from '../charts/reduced-motion.ts';
import { with_distinct_colors } from '../charts/series-colors.ts';
import type { ChartTableModel } from '../charts/types.ts';
import { on_local_clock } from '../model/calendar-days.ts';
import { format_date_pattern } from '../model/date-patterns.ts';
import { TEMPLATE_CLASSES, TemplateNote } from './template-parts.tsx';
import type { ChartViewProps } from './types.ts';
import { useAbsoluteDatePattern } from './use-date-pattern.ts';

/**
 * What both charts receive: the view's own props, plus the legend state that ChartView owns.
 */
type TemplateChartProps = ChartViewProps & Pick<ChartLegendProps, 'hiddenIds' | 'onToggle'> & { animate: boolean };

const LINE_CAPTION = 'Courbe';
const BARS_CAPTION = 'Barres';

/** Laying out a larger table would freeze the page for seconds. Far off screen, the browser skips that work. */
const LARGE_TABLE_CELLS = 10_000;
/**
 * content-visibility: auto skips layout only for content well away from the viewport, so the table
 * is also moved a thousand viewport heights up. Unlike display: none, this keeps it available to
 * screen readers.
 */
const SKIPPED_LAYOUT_CLASSES = 'absolute -top-[1000vh] [content-visibility:auto]';

/** The rows as lines over a date axis, or as one bar per category. */
export function ChartView(props: ChartViewProps) {
  // Stores what is hidden rather than what is shown, so a series that appears later starts
  // visible. It lives above both charts and so survives a change of template; an id that matches
  // nothing has no effect.
  const [hidden_ids, set_hidden_ids] = useState<ReadonlySet<string>>(new Set());
  const animate = !usePrefersReducedMotion();
  function toggle(id: string, checked: boolean) {
    // A copy is needed: React and the memos below compare sets by reference and would miss a
    // change made in place.
    const next = new Set(hidden_ids);
    // A checked legend entry is a visible one, so checking removes the id.
    if (checked) next.delete(id);
    else next.add(id);
    set_hidden_ids(next);
  }
  // Without rows, asking for another axis or measure would be misleading.
  if (props.data.length === 0) return <TemplateNote title={props.emptyFilterLabel} />;
  // Any template other than 'line' gets bars.
  const Chart = props.template === 'line' ? Lines : Bars;
  return <Chart {...props} hiddenIds={hidden_ids} onToggle={toggle} animate={animate} />;
}

function Lines(props: TemplateChartProps) {
  const { data, descriptors, chartXKey, chartMeasureKeys, chartSplitKey, hiddenIds, onToggle, animate } = props;
  const t = useTranslate();
  const pattern = useAbsoluteDatePattern();
  // The hidden ids are left out of the dependencies on purpose: toggling a legend entry then
  // reruns only the filter below, not the pass over all rows.
  const { series, cut, exclusions, symbols, table, has_values } = useMemo(() => {
    // The same keys go to the chart data and to the exclusions, so that the note describes the
    // chart that is drawn.
    const keys = { chartXKey, chartMeasureKeys, chartSplitKey };
    const lines = line_chart_data(data, descriptors, keys);
    // Colors and symbol numbers are assigned before anything is hidden. With series A, B and C
    // numbered 0, 1 and 2, hiding A leaves B with 1, so a line keeps its look. Values cut by the
    // limits count as values too, otherwise a chart could claim to have no data when it has too
    // much.
    return {
      series: with_distinct_colors(lines.series),
      cut: lines.cut,
      exclusions: line_exclusions(data, descriptors, keys),
      symbols: new Map(lines.series.map(({ id }, index) => [id, index])),
      table: line_chart_table_model(lines.series, LINE_CAPTION),
      has_values: lines.cut > 0 || count_line_values(lines.series) > 0,
    };
  }, [data, descriptors, chartXKey, chartMeasureKeys, chartSplitKey]);
  const shown = useMemo(() => series.filter(({ id }) => !hiddenIds.has(id)), [series, hiddenIds]);

  // No series at all means that the chart still has to be set up, which is why this comes before
  // the test for values.
  if (series.length === 0) {
    return (
      <NoChart title={t('core.data_view.chart_to_configure')} text={t('core.data_view.chart_line_instructions')} />
    );
  }
  // Series exist but hold no value. When some rows lack an axis value, the text says so with their
  // number.
  if (!has_values) {
    const axis = exclusions.withoutAxis;
    const key = axis > 0 ? 'core.data_view.no_data_to_plot_with_axis' : 'core.data_view.no_data_to_plot_description';
    return <NoChart title={t('core.data_view.no_data_to_plot')} text={t(key, { count: data.length, axis })} />;
  }
  // The legend gets the full series, not the filtered ones, or a hidden line could never be turned
  // back on.
  return (
    <ChartLayout table={table} legend={{ series, hiddenIds, onToggle }} cut={cut} note={exclusions_text(exclusions, t)}>
      <LazyLineChart
        series={shown}
        symbolIndexById={symbols}
        animate={animate}
        height="100%"
        xTickFormat={(x) => format_date_pattern(on_local_clock(x), pattern)}
      />
    </ChartLayout>
  );
}

function Bars(props: TemplateChartProps) {
  const { data, descriptors, chartCategoryKey, chartMeasureKeys, hiddenIds, onToggle, animate } = props;
  const t = useTranslate();
  const { segments, categories, cut, table } = useMemo(() => {
    const bars = bar_chart_data(data, descriptors, { chartCategoryKey, chartMeasureKeys });
    const table = bars_table_model(bars.segments, bars.categories, BARS_CAPTION);
    // The colored segments must come after the spread, or the plain ones in bars would overwrite
    // them.
    return { ...bars, segments: with_distinct_colors(bars.segments), table };
  }, [data, descriptors, chartCategoryKey, chartMeasureKeys]);
  const shown = useMemo(() => segments.filter(({ id }) => !hiddenIds.has(id)), [segments, hiddenIds]);

  // This tests the categories from the data, so hiding every segment leaves the chart and its
  // legend in place.
  if (categories.length === 0) {
    return (
      <NoChart title={t('core.data_view.chart_to_configure')} text={t('core.data_view.chart_bars_instructions')} />
    );
  }
  return (
    <ChartLayout table={table} legend={{ segments, hiddenIds, onToggle }} cut={cut}>
      <LazyStackedBarChart segments={shown} categories={categories} animate={animate} height="100%" />
    </ChartLayout>
  );
}

type ChartLayoutProps = {
  table: ChartTableModel;
  legend: ChartLegendProps;
  /** The number of values beyond the limits of a chart. */
  cut: number;
  /**
   * Absent for bars, and for lines when no row is excluded.
   */
  note?: string;
  children: ReactNode;
};

function ChartLayout({ table, legend, cut, note, children }: ChartLayoutProps) {
  const t = useTranslate();
  // The table may have thousands of rows and is not visible: it must not hold up the drawing.
  const spoken_table = useDeferredValue<ChartTableModel | null>(table, null);
  // The limit counts cells, not rows: 2,500 rows of 4 columns make exactly 10,000 and keep the
  // normal layout, while one more row moves the table off screen.
  const is_large = table.rows.length * table.columns.length > LARGE_TABLE_CELLS;
  // A missing note is undefined and an unneeded cut text is false; the filter drops both, so no
  // stray space or empty status is left.
  const status = [note, cut > 0 && t('core.chart_chrome.cut_values', { count: cut })].filter(Boolean).join(' ');
  // The spoken table is null on the first render, so the chart is drawn first and the table
  // follows in a deferred render.
  return (
    <div data-slot="chart-view" className={`${TEMPLATE_CLASSES} gap-2 overflow-y-auto overflow-x-hidden p-3`}>
      <ChartCanvas caption={table.caption} height="100%" fill>
        {children}
      </ChartCanvas>
      <div className="sr-only">
        {/* It must not scroll, which would make it an invisible tab stop. */}
        <div className={clsx('*:overflow-visible', is_large && SKIPPED_LAYOUT_CLASSES)}>
          {spoken_table && <ChartDataTable model={spoken_table} height="auto" />}
        </div>
      </div>
      <ChartLegend {...legend} />
      {status && (
        <p data-slot="chart-status" role="status" className="text-meta text-text-secondary">
          {status}
        </p>
      )}
    </div>
  );
}

function NoChart({ title, text }: { title: string; text: string }) {
  return (
    <div className={`${TEMPLATE_CLASSES} items-center justify-center`}>
      <EmptyState headingLevel="h2" title={title} description={text} />
    </div>
  );
}

/**
 * Returns undefined when nothing is excluded, which ChartLayout leaves out of the status.
 */
function exclusions_text({ withoutAxis: axis, withoutMeasure: measure }: LineExclusions, t: Translate) {
  // This sentence holds two numbers, so its singular or plural form is chosen here by the axis
  // count: 1 and 4 take the "one" key, 3 and 4 the "other" key. The cases below have a single
  // number and pass it as count.
  if (axis > 0 && measure > 0) {
    const key = axis > 1 ? 'core.data_view.excluded_both_axis_other' : 'core.data_view.excluded_both_axis_one';
    return t(key, { axis, measure });
  }
  if (axis > 0) return t('core.data_view.excluded_axis', { count: axis });
  return measure > 0 ? t('core.data_view.excluded_measure', { count: measure }) : undefined;
}
