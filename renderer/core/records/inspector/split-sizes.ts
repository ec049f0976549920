import { type RefObject, useLayoutEffect, useState } from 'react';

/** The names of the CSS variables that size one pane of a split. `rest_min` is the least width left to the other. */
export type SplitSizeVariables = { width: string; min: string; max?: string; rest_min: string };

/** In pixels. */
export type SplitMeasure = { total: number; width: number; min: number; max: number; rest_min: number };

/** In percent of the container. */
export type SplitPaneSizes = { defaultSize: number; minSize: number; maxSize: number; restMinSize: number };

/** Resolves a CSS variable to pixels by rendering it, so that percentages and `calc()` work too. */
export function measure_css_length(container: HTMLElement, variable: string): number {
  const probe = document.createElement('div');
  Object.assign(probe.style, {
    position: 'absolute',
    visibility: 'hidden',
    pointerEvents: 'none',
    width: `var(${variable})`,
  });
  container.append(probe);
  const { width } = probe.getBoundingClientRect();
  probe.remove();
  return width;
}

export function measure_split_sizes(container: HTMLElement, variables: SplitSizeVariables): SplitMeasure {
  return {
    total: container.getBoundingClientRect().width,
    width: measure_css_length(container, variables.width),
    min: measure_css_length(container, variables.min),
    max: variables.max ? measure_css_length(container, variables.max) : Number.POSITIVE_INFINITY,
    rest_min: measure_css_length(container, variables.rest_min),
  };
}

const MEASURED_VALUES = ['total', 'width', 'min', 'max', 'rest_min'] as const;

/** Null until the first measure. The container must be positioned, and `variables` a constant. */
export function useMeasuredSizes(
  container: RefObject<HTMLElement | null>,
  variables: SplitSizeVariables,
): SplitMeasure | null {
  const [measure, set_measure] = useState<SplitMeasure | null>(null);

  useLayoutEffect(() => {
    const element = container.current;
    if (!element) return;
    const update = () => {
      const next = measure_split_sizes(element, variables);
      set_measure((last) => (last && MEASURED_VALUES.every((name) => last[name] === next[name]) ? last : next));
    };
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [container, variables]);

  return measure;
}

/** Null while the container is hidden or the variables cannot be read. */
export function split_pane_sizes(measure: SplitMeasure | null, remembered_width = 0): SplitPaneSizes | null {
  if (!measure) return null;
  const { total, width, min, max, rest_min } = measure;
  if (!(total > 0 && width > 0 && min > 0)) return null;

  const maximum = Math.max(0, Math.min(max, total - rest_min));
  const minimum = Math.min(min, maximum);
  const preferred = remembered_width > 0 ? remembered_width : width;
  const percent = (pixels: number) => (pixels / total) * 100;
  return {
    defaultSize: percent(Math.min(Math.max(preferred, minimum), maximum)),
    minSize: percent(minimum),
    maxSize: percent(maximum),
    restMinSize: percent(total - maximum),
  };
}

export function percent_of(percent: number, total: number): number {
  return (percent * total) / 100;
}
