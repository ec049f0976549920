import { ResponsiveWrapper } from '@nivo/core';
import { type ReactElement, type ReactNode, useState } from 'react';
import { type ChartTheme, chart_theme } from './chart-theme.ts';
import type { ChartSizeProps } from './types.ts';

export type Size = { width: number; height: number };

/** Read once per mount: a change of appearance reaches a chart when it is shown again. */
export function useChartTheme(): ChartTheme {
  const [theme] = useState(() => chart_theme(document.documentElement));
  return theme;
}

/** Gives a drawing its size in pixels: the fixed one, or else that of a box of the given height. */
export function ChartBox({
  width,
  height,
  children: draw,
}: Omit<ChartSizeProps, 'animate'> & { children: (size: Size) => ReactElement }) {
  const is_fixed = width !== undefined && typeof height === 'number';
  return (
    <div style={{ width, height }}>
      {is_fixed ? draw({ width, height }) : <ResponsiveWrapper>{draw}</ResponsiveWrapper>}
    </div>
  );
}

export function ChartTooltip({ heading, children }: { heading?: string; children: ReactNode }) {
  return (
    <div
      data-slot="chart-tooltip"
      className="flex w-max max-w-(--menu-wide-width) flex-col gap-0.5 rounded-sm border border-border-subtle bg-surface-elevated px-2 py-1 text-meta text-text-primary shadow-md"
    >
      {heading !== undefined && <span className="truncate font-semibold">{heading}</span>}
      {children}
    </div>
  );
}

export function TooltipLine({ color, label, value }: { color: string; label: string; value: string }) {
  return (
    <span className="flex items-center gap-2">
      <span aria-hidden="true" className="size-2 shrink-0" style={{ backgroundColor: color }} />
      <span className="line-clamp-4 min-w-0 flex-1 wrap-anywhere">{label}</span>
      <span className="shrink-0 font-mono">{value}</span>
    </span>
  );
}
