/*
 * Draws a value as a half-circle arc with two lines of text beneath it. The value and its two ends
 * pass through `gauge_range`, which orders the ends and limits the value to them. The arc takes
 * the limited amount, while the text shows the given label or the raw value. The arc is hidden
 * from assistive technology, so the text has to carry the figures.
 */
import { RadialBar } from '@nivo/radial-bar';
import { useState } from 'react';
import { ChartBox, useChartTheme } from './chart-box.tsx';
import { root_color } from './chart-theme.ts';
import { gauge_range } from './gauge-range.ts';
import { DATAVIZ_SERIES_VARS } from './series-colors.ts';
import { type ChartSizeProps, MISSING_VALUE_TEXT } from './types.ts';

export type GaugeChartProps = ChartSizeProps & {
  /**
   * Null, undefined or a number that is not finite leaves the arc empty and, without a label,
   * shows the missing mark.
   */
  value?: number | null;
  /** The two ends may come in either order. */
  min: number;
  /**
   * If either end is not finite, the range becomes 0 to 1.
   */
  max: number;
  /** Shown in place of the raw value. */
  valueLabel?: string;
};

/** The height of the two lines under the arc. */
const TEXT_HEIGHT = 44;

export function GaugeChart({ value, min, max, valueLabel, animate, width, height }: GaugeChartProps) {
  const theme = useChartTheme();
  // The initialiser runs on the first render only, so the computed style is not read again each
  // time. Both colours then stay fixed while the component is mounted.
  const [fill] = useState(() => root_color(DATAVIZ_SERIES_VARS[0]));
  const [track] = useState(() => root_color('--color-surface-sunken'));
  // The arc starts at zero, so the amount is counted from `low`: 70 between 20 and 120 fills 50 of
  // 100. Equal ends give a span of 1, which keeps the scale from having no length.
  const { low, high, span, amount } = gauge_range(value, min, max);

  return (
    <div className="relative" style={{ width, height }}>
      <div aria-hidden="true" className="h-full">
        <ChartBox width={width} height={typeof height === 'number' ? height : '100%'}>
          {(size) => (
            <RadialBar
              {...size}
              role="presentation"
              data={[{ id: 'gauge', data: [{ x: 'valeur', y: amount }] }]}
              maxValue={span}
              theme={theme}
              animate={animate}
              // The library lays out a whole circle: its unused lower half is pushed out of the box.
              margin={{ bottom: Math.min(0, 2 * TEXT_HEIGHT - size.height) }}
              startAngle={-90}
              endAngle={90}
              innerRadius={0.6}
              colors={[fill]}
              tracksColor={track}
              enableRadialGrid={false}
              enableCircularGrid={false}
              radialAxisStart={null}
              circularAxisOuter={null}
              isInteractive={false}
            />
          )}
        </ChartBox>
      </div>
      <div data-slot="gauge-value" className="pointer-events-none absolute inset-x-0 bottom-0 text-center">
        <div className="truncate font-mono text-h3 text-text-primary leading-heading">
          {valueLabel ?? (Number.isFinite(value) ? String(value) : MISSING_VALUE_TEXT)}
        </div>
        <div className="text-meta text-text-secondary">{`${low} – ${high}`}</div>
      </div>
    </div>
  );
}
