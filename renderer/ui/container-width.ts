import { type RefObject, useLayoutEffect, useState } from 'react';

/** From this width a container is compact, and its toolbar has room for its controls. */
export const WIDTH_COMPACT_MIN = 360;
export const WIDTH_FULL_MIN = 560;

export type ContainerWidthClass = 'minimal' | 'compact' | 'full';
export type ToolbarMode = 'overflow' | 'inline';
export type WidthMeasure = 'border_box' | 'client';

/** The last real width of the element in px: infinite until it is first measured, kept while it is hidden. */
export function useContainerWidth(container: RefObject<Element | null>, measure: WidthMeasure = 'border_box'): number {
  const [width, set_width] = useState(Number.POSITIVE_INFINITY);
  const [element, set_element] = useState<Element | null>(null);

  // After every render, because the element may appear later than the component.
  useLayoutEffect(() => set_element(container.current));

  useLayoutEffect(() => {
    if (!element) return;
    const read = () => {
      const measured = measure === 'client' ? element.clientWidth : element.getBoundingClientRect().width;
      if (measured > 0) set_width(measured);
    };
    read();
    const observer = new ResizeObserver(read);
    observer.observe(element);
    return () => observer.disconnect();
  }, [element, measure]);

  return width;
}

export function width_class(width: number): ContainerWidthClass {
  if (width < WIDTH_COMPACT_MIN) return 'minimal';
  return width < WIDTH_FULL_MIN ? 'compact' : 'full';
}

export function toolbar_mode(width: number): ToolbarMode {
  return width < WIDTH_COMPACT_MIN ? 'overflow' : 'inline';
}

export function columns_that_fit(container_width: number, item_width: number, gap: number): number {
  const measurable = [container_width, item_width].every((width) => Number.isFinite(width) && width > 0);
  return measurable ? Math.max(1, Math.floor((container_width + gap) / (item_width + gap))) : 1;
}
