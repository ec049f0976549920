import { Line, type LineCustomSvgLayerProps } from '@nivo/line';
import { memo, useCallback, useDeferredValue, useMemo } from 'react';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { ChartBox, ChartTooltip, TooltipLine, useChartTheme } from './chart-box.tsx';
import { AXIS_MARGIN, chart_number, LABEL_GAP, label_width, TICK_PADDING, value_axis_margin } from './chart-labels.ts';
import { ANIMATED_SHAPES_MAX } from './chart-limits.ts';
import { fade_hex_color, root_color } from './chart-theme.ts';
import { integer_ticks, range_with_zero } from './integer-ticks.ts';
import { x_positions, x_tick_indices } from './line-axis.ts';
import { series_color_token } from './series-colors.ts';
import type { ChartSizeProps, LineSeries } from './types.ts';

export type LineChartProps = ChartSizeProps & {
  series: readonly LineSeries[];
  /** Each series' index in the full list, so that hiding one keeps the symbols of the others. */
  symbolIndexById?: ReadonlyMap<string, number>;
  /** Only the line: no axes, grid, points or tooltips. */
  sparkline?: boolean;
  xTickFormat?: (value: string | number) => string;
};

type DrawnSeries = { id: string; data: { x: string | number; y: number | null }[] };

const SPARKLINE_MARGIN = { top: 2, right: 2, bottom: 2, left: 2 };
const X_SCALE = { type: 'point' } as const;
const LINE_WIDTH = 2;
const POINT_SIZE = 7;
const MAX_X_LABEL_WIDTH = 160;
const MAX_TOOLTIP_LINES = 24;
/** A series without values that comes first: the library places x values in the order in which it meets them. */
const AXIS_SERIES_ID = '\u0000axis';

export function LineChart(props: LineChartProps) {
  const { series, symbolIndexById, sparkline = false, xTickFormat = String } = props;
  useLocale();
  const theme = useChartTheme();
  const { looks, xs, ys, y_ticks, data } = useMemo(() => prepare(series, symbolIndexById), [series, symbolIndexById]);
  // The library places every point again when its colours or scales are new objects.
  const color_of = useCallback(({ id }: { id: string }) => looks.get(id)?.color || theme.text.fill, [looks, theme]);
  const y_scale = useMemo(() => {
    // Whole-number ticks start at zero, so the scale has to reach it.
    const range = y_ticks && !sparkline ? range_with_zero(ys) : undefined;
    return { type: 'linear', min: range?.low ?? 'auto', max: range ? range.high || 1 : 'auto' } as const;
  }, [ys, y_ticks, sparkline]);

  const x_label = Math.min(
    MAX_X_LABEL_WIDTH,
    Math.max(0, ...x_tick_indices(xs.length).map((index) => label_width(xTickFormat(xs[index] ?? ''), theme))),
  );
  // The first and last labels are centred on the ends of the axis.
  const overhang = Math.ceil(x_label / 2) + 2;
  const left = Math.max(value_axis_margin(ys, y_ticks, theme), overhang);
  const right = Math.max(AXIS_MARGIN.right, overhang);
  const ticks_within = (width: number) => {
    const min_stride = ((x_label + LABEL_GAP) * (xs.length - 1)) / Math.max(1, width - left - right);
    return x_tick_indices(xs.length, min_stride).flatMap((index) => xs[index] ?? []);
  };

  const is_light = ys.length <= ANIMATED_SHAPES_MAX;
  // Each x value has an invisible area that opens its tooltip. Thousands of them must not hold up the drawing.
  const has_tooltip_areas = useDeferredValue<DrawnSeries[] | null>(data, null) === data || is_light;

  return (
    <ChartBox width={props.width} height={props.height}>
      {(size) => (
        <Line<DrawnSeries>
          {...size}
          role="presentation"
          data={data}
          theme={theme}
          animate={props.animate && is_light}
          margin={sparkline ? SPARKLINE_MARGIN : { ...AXIS_MARGIN, left, right }}
          xScale={X_SCALE}
          yScale={y_scale}
          colors={color_of}
          axisBottom={
            sparkline
              ? null
              : {
                  tickPadding: TICK_PADDING,
                  tickRotation: 0,
                  tickValues: ticks_within(size.width),
                  format: xTickFormat,
                }
          }
          axisLeft={sparkline ? null : { tickPadding: TICK_PADDING, tickValues: y_ticks, format: chart_number }}
          enableGridX={false}
          enableGridY={!sparkline}
          gridYValues={y_ticks}
          isInteractive={!sparkline}
          enableSlices={sparkline ? false : 'x'}
          layers={[
            'grid',
            'axes',
            'crosshair',
            // The library's own layers would draw the axis series as an invalid path, and an animated element per point.
            ({ series: lines, lineGenerator }) => (
              <Lines series={lines} lineGenerator={lineGenerator} looks={looks} sparkline={sparkline} />
            ),
            ...(has_tooltip_areas ? (['slices'] as const) : []),
          ]}
          sliceTooltip={({ slice: { points } }) => (
            <ChartTooltip heading={xTickFormat(points[0]?.data.x ?? '')}>
              {points.slice(0, MAX_TOOLTIP_LINES).map(({ id, seriesId, data: { y } }) => (
                <TooltipLine
                  key={id}
                  color={color_of({ id: seriesId })}
                  label={looks.get(seriesId)?.label ?? seriesId}
                  value={chart_number(y)}
                />
              ))}
              {points.length > MAX_TOOLTIP_LINES && `+${chart_number(points.length - MAX_TOOLTIP_LINES)}`}
            </ChartTooltip>
          )}
        />
      )}
    </ChartBox>
  );
}

type LinesProps = Pick<LineCustomSvgLayerProps<DrawnSeries>, 'series' | 'lineGenerator'> & {
  looks: ReturnType<typeof prepare>['looks'];
  sparkline: boolean;
};

/** Memoised, because the library renders its layers again whenever the pointer reaches another x value. */
const Lines = memo(function Lines({ series, lineGenerator, looks, sparkline }: LinesProps) {
  return series.map(({ id, color, data: points }) => {
    const look = looks.get(id);
    if (!look) return null;
    const line = lineGenerator(points.map(({ position }) => position)) ?? undefined;
    const shape = symbol_shape(look.symbol);
    const symbols = points.map(({ data: { y }, position }) =>
      y === null || sparkline ? '' : `M${rounded(position.x)} ${rounded(position.y)}${shape}`,
    );
    return (
      <g key={id} stroke={color}>
        <path d={line} fill="none" strokeWidth={LINE_WIDTH} />
        {!sparkline && <path data-slot="line-points" d={symbols.join('')} fill={color} />}
      </g>
    );
  });
});

function prepare(series: readonly LineSeries[], symbols: LineChartProps['symbolIndexById']) {
  const looks = new Map(
    series.map(({ id, label, color: declared, comparison }, index) => {
      const color = root_color(series_color_token(declared, id));
      return [id, { label, color: comparison ? fade_hex_color(color) : color, symbol: symbols?.get(id) ?? index }];
    }),
  );
  const xs = x_positions(series);
  const ys = series.flatMap(({ points }) => points.map(({ y }) => y));
  const drawn = series
    .map(({ id, points }): DrawnSeries => ({ id, data: points.flatMap(({ x, y }) => (x === null ? [] : { x, y })) }))
    .filter(({ data }) => data.some(({ y }) => y !== null));
  const axis: DrawnSeries = { id: AXIS_SERIES_ID, data: xs.map((x) => ({ x, y: null })) };
  return { looks, xs, ys, y_ticks: integer_ticks(ys), data: drawn.length > 0 ? [axis, ...drawn] : [] };
}

/** All the digits of thousands of positions would make a path slow to write and to parse. */
const rounded = (px: number) => Math.round(px * 100) / 100;

/** A circle, square, triangle or diamond: series differ by more than their colour. */
function symbol_shape(index: number): string | undefined {
  const h = POINT_SIZE / 2;
  const shapes = [
    `m${-h} 0a${h} ${h} 0 1 0 ${2 * h} 0a${h} ${h} 0 1 0 ${-2 * h} 0z`,
    `m${-h} ${-h}h${2 * h}v${2 * h}h${-2 * h}z`,
    `m0 ${-h}l${h} ${2 * h}h${-2 * h}z`,
    `m0 ${-h}l${h} ${h}l${-h} ${h}l${-h} ${-h}z`,
  ];
  return shapes[index % shapes.length];
}
