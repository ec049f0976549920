/*
 * Draws rows of cells as a grid shaded by value, with a scale bar beneath it. `prepare` completes
 * the rows into a full grid and finds the smallest and largest value. The component turns each
 * value into an opacity between those two, and the scale shows the same two ends. Without any
 * finite value the scale is left out and the grid takes the whole height.
 */
import { HeatMap } from '@nivo/heatmap';
import { useMemo, useState } from 'react';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { is_finite_number } from '../model/unknown-values.ts';
import { ChartBox, ChartTooltip, TooltipLine, useChartTheme } from './chart-box.tsx';
import { band_axis, chart_number, fit_label, TICK_PADDING, TICK_ROOM } from './chart-labels.ts';
import { ANIMATED_SHAPES_MAX } from './chart-limits.ts';
import { heatmap_columns } from './chart-tables.ts';
import { HEAT_MIN_OPACITY, heat_color, root_color } from './chart-theme.ts';
import { DATAVIZ_SERIES_VARS } from './series-colors.ts';
import type { ChartSizeProps, HeatmapRow } from './types.ts';

/** `height` includes the scale bar. */
export type HeatmapChartProps = ChartSizeProps & { rows: readonly HeatmapRow[]; height: number };

/**
 * Taken off the grid's height and also set on the scale bar, so that the two together fill
 * `height` exactly.
 */
export const HEAT_SCALE_HEIGHT = 20;

const MARGIN = { top: 24, right: 16, bottom: 8, left: 64 };
const ROW_LABEL_HEIGHT = 14;

export function HeatmapChart({ rows, animate, width, height }: HeatmapChartProps) {
  useLocale();
  const theme = useChartTheme();
  const [base] = useState(() => root_color(DATAVIZ_SERIES_VARS[0]));
  const [empty] = useState(() => root_color('--color-surface-sunken'));
  // Keyed on the identity of `rows`: a caller that passes a new array on each render has the grid
  // built again each time.
  const { data, columns, labels, hasValues, min, max } = useMemo(() => prepare(rows), [rows]);

  const grid_height = hasValues ? height - HEAT_SCALE_HEIGHT : height;
  // Labels every nth row when rows are lower than a line of text. At a height of 240 with the
  // scale, 188 pixels are left for rows: 40 rows need 560, so every third has a label. The lower
  // bound of 1 keeps a very low chart from dividing by zero or less.
  const row_stride = Math.ceil(
    (ROW_LABEL_HEIGHT * rows.length) / Math.max(1, grid_height - MARGIN.top - MARGIN.bottom),
  );
  // With a single distinct value the division would be 0 / 0, so that value gets the full colour.
  // Between 2 and 12, a 7 has intensity 0.5.
  const color_of = (value: number | null) =>
    value === null ? empty : heat_color(base, max === min ? 1 : (value - min) / (max - min));
  const gradient = `linear-gradient(to right, ${heat_color(base, HEAT_MIN_OPACITY)}, ${heat_color(base, 1)})`;

  return (
    <div className="flex flex-col" style={{ width, height }}>
      <ChartBox width={width} height={grid_height}>
        {(size) => (
          <HeatMap
            {...size}
            role="presentation"
            data={data}
            theme={theme}
            animate={animate && rows.length * columns.size <= ANIMATED_SHAPES_MAX}
            margin={MARGIN}
            enableLabels={false}
            colors={({ value }) => color_of(value)}
            emptyColor={empty}
            axisTop={band_axis(columns, size.width - MARGIN.left - MARGIN.right, theme)}
            axisLeft={{
              tickPadding: TICK_PADDING,
              tickValues: [...labels.keys()].filter((_, index) => index % row_stride === 0),
              // The left margin of 64 less the room for the tick leaves 52 pixels for the text.
              format: (id: string) => fit_label(labels.get(id) ?? id, MARGIN.left - TICK_ROOM, theme),
            }}
            tooltip={({ cell }) => (
              <ChartTooltip>
                <TooltipLine
                  color={cell.color}
                  label={`${labels.get(cell.serieId) ?? cell.serieId} · ${cell.data.x}`}
                  value={chart_number(cell.value)}
                />
              </ChartTooltip>
            )}
          />
        )}
      </ChartBox>
      {hasValues && (
        <div
          data-slot="heatmap-scale"
          className="flex items-center justify-end gap-2 pe-4 font-mono text-meta text-text-secondary"
          style={{ height: HEAT_SCALE_HEIGHT }}
        >
          <span>{chart_number(min)}</span>
          <span aria-hidden="true" className="h-2 w-8 rounded-sm" style={{ backgroundImage: gradient }} />
          <span>{chart_number(max)}</span>
        </div>
      )}
    </div>
  );
}

/**
 * Every row gets an entry for every column, in one shared order, even where its own cells lack
 * some.
 */
function prepare(rows: readonly HeatmapRow[]) {
  const columns = heatmap_columns(rows);
  const data = rows.map(({ id, cells }) => {
    // NaN, infinities and absent values all become null, which gets the empty colour and stays out
    // of the range. The last of two cells with one column wins.
    const by_column = new Map(cells.map(({ column, value }) => [column, is_finite_number(value) ? value : null]));
    return { id, data: columns.map((x) => ({ x, y: by_column.get(x) ?? null })) };
  });
  // `y ?? []` drops nulls but keeps zeros. The list can hold hundreds of thousands of values, so
  // the ends below are found with `reduce`: spreading so many into one call can exceed the
  // engine's limit on arguments.
  const values = data.flatMap((row) => row.data.flatMap(({ y }) => y ?? []));
  return {
    data,
    columns: new Map(columns.map((column) => [column, column])),
    labels: new Map(rows.map(({ id, label }) => [id, label])),
    hasValues: values.length > 0,
    min: values.reduce((a, b) => Math.min(a, b), values[0] ?? 0),
    max: values.reduce((a, b) => Math.max(a, b), values[0] ?? 1),
  };
}
