/*
 * Draws one bar per category, stacked from signed segment values, with nivo. `prepare` turns the
 * props into rows keyed by category id and prefixed segment key, and collects the numbers that the
 * value axis must span; the component derives range, ticks and margins from that list. The colour
 * and tooltip callbacks get nivo's key back and look it up in `parts`, so rows and lookups must
 * share the keys made by `segment_key`.
 */
import { Bar, type BarDatum } from '@nivo/bar';
import { useMemo, useState } from 'react';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { own_entry } from '../model/unknown-values.ts';
import { ChartBox, ChartTooltip, TooltipLine, useChartTheme } from './chart-box.tsx';
import { AXIS_MARGIN, bar_axis, chart_number, TICK_PADDING, value_axis_margin } from './chart-labels.ts';
import { ANIMATED_SHAPES_MAX } from './chart-limits.ts';
import { root_color } from './chart-theme.ts';
import { integer_ticks, range_with_zero } from './integer-ticks.ts';
import { series_color_token } from './series-colors.ts';
import type { BarCategory, BarSegment, ChartSizeProps } from './types.ts';

export type StackedBarChartProps = ChartSizeProps & {
  /** The bottom of the stack first. */
  segments: readonly BarSegment[];
  categories: readonly BarCategory[];
};

/** Holds the category's id: two categories may have the same label. */
export const CATEGORY_KEY = '__category';

const BAR_PADDING = 0.3;
/** A narrower chart gives its right margin to the bars. */
const NARROW_CHART_WIDTH = 240;
/** A border would cover a narrower bar. */
const MIN_BORDERED_BAND = 8;

/** The prefix keeps segment ids from clashing with `CATEGORY_KEY`. */
export function segment_key(id: string): string {
  return `s:${id}`;
}

export function StackedBarChart({ segments, categories, animate, width, height }: StackedBarChartProps) {
  useLocale();
  const theme = useChartTheme();
  // The initialiser runs on mount only, so the border keeps this colour as long as the component
  // lives.
  const [border_color] = useState(() => root_color('--color-surface-core'));
  // Recomputed when either array is a new object; an array changed in place would keep its old
  // rows.
  const { parts, keys, labels, data, values, ticks } = useMemo(
    () => prepare(segments, categories),
    [segments, categories],
  );
  const { low, high } = range_with_zero(values);
  const left = value_axis_margin(values, ticks, theme);

  return (
    <ChartBox width={width} height={height}>
      {(size) => {
        const right = size.width < NARROW_CHART_WIDTH ? 0 : AXIS_MARGIN.right;
        const room = { ...size, width: size.width - left - right };
        const { axis, bottom } = bar_axis(labels, room, theme, BAR_PADDING);
        return (
          <Bar
            {...size}
            role="presentation"
            data={data}
            keys={keys}
            indexBy={CATEGORY_KEY}
            // Rounded to whole pixels, thousands of bands would have no width.
            indexScale={{ type: 'band', round: false }}
            valueScale={{ type: 'linear', min: low, max: high === low ? 1 : high }}
            theme={theme}
            animate={animate && values.length <= ANIMATED_SHAPES_MAX}
            margin={{ ...AXIS_MARGIN, left, right, bottom }}
            padding={BAR_PADDING}
            enableLabel={false}
            colors={({ id }) => parts.get(String(id))?.color || theme.text.fill}
            borderWidth={keys.length > 1 && size.width / data.length >= MIN_BORDERED_BAND ? 1 : 0}
            borderColor={border_color}
            axisBottom={axis}
            axisLeft={{ tickPadding: TICK_PADDING, tickValues: ticks, format: chart_number }}
            gridYValues={ticks}
            tooltip={({ id, index, color }) => {
              const part = parts.get(String(id));
              // `data` is mapped from `categories` one to one, so a bar's index is also the index
              // of its category.
              const category = categories[index];
              return (
                <ChartTooltip>
                  <TooltipLine
                    color={color}
                    label={`${part?.label ?? id} · ${category?.label ?? ''}`}
                    value={chart_number(part && own_entry(category?.values, part.id))}
                  />
                </ChartTooltip>
              );
            }}
          />
        );
      }}
    </ChartBox>
  );
}

function prepare(segments: readonly BarSegment[], categories: readonly BarCategory[]) {
  // Segments with the same id share one entry, in which the later label and colour win.
  const parts = new Map(
    segments.map(({ id, label, color }) => [
      segment_key(id),
      { id, label, color: root_color(series_color_token(color, id)) },
    ]),
  );
  // Takes the segment values and also both stack totals of each category. Values 5, 3 and -2 add
  // 5, 3, -2, then 8 and -2; without the totals the axis would stop at 5 and cut the stack off.
  // The totals also count towards `ANIMATED_SHAPES_MAX`.
  const values: number[] = [];
  const data = categories.map((category) => {
    const row: BarDatum = { [CATEGORY_KEY]: category.id };
    // Positive values stack upwards and negative ones downwards, and the axis spans both stacks.
    let [above, below] = [0, 0];
    for (const [key, { id }] of parts) {
      // Missing and null values become 0, so that a row has a number for every key. The tooltip
      // reads the category itself and gets the original value.
      const value = own_entry(category.values, id) ?? 0;
      row[key] = value;
      values.push(value);
      if (value < 0) below += value;
      else above += value;
    }
    values.push(above, below);
    return row;
  });
  const labels = new Map(categories.map(({ id, label }) => [id, label]));
  return { parts, keys: [...parts.keys()], labels, data, values, ticks: integer_ticks(values) };
}
