import { useLayoutEffect, useRef, useState } from 'react';

const ROW_HEIGHT_BEFORE_MEASURING = 28;

type GridMetrics = {
  row_height: number;
  /** The inner width of the scroll area, and what the actions column leaves of it. Undefined until measured. */
  area_width?: number;
  available?: number;
  /** The content would not fit even if the footer gave up its height. */
  overflows: boolean;
};

/** `probe` is for a hidden element as high as a row and as wide as the actions column. */
export function useGridMetrics() {
  const area = useRef<HTMLDivElement>(null);
  const probe = useRef<HTMLDivElement>(null);
  const [metrics, set_metrics] = useState<GridMetrics>({ row_height: ROW_HEIGHT_BEFORE_MEASURING, overflows: false });

  useLayoutEffect(() => {
    const [scroller, sample] = [area.current, probe.current];
    const grid = scroller?.firstElementChild;
    if (!scroller || !sample || !grid) return;

    const read = () => {
      const { clientWidth, clientHeight } = scroller;
      const footer = scroller.parentElement?.querySelector<HTMLElement>(':scope > [data-slot="table-pagination"]');
      const overflows = clientHeight === 0 || grid.clientHeight > clientHeight + (footer?.offsetHeight ?? 0) + 1;
      const row_height = sample.offsetHeight;
      const available = clientWidth - sample.offsetWidth;
      set_metrics((before) => {
        // A hidden table has no size; it keeps the last one.
        const size = clientWidth > 0 && row_height > 0 ? { row_height, area_width: clientWidth, available } : before;
        const next = { ...size, overflows };
        return JSON.stringify(next) === JSON.stringify(before) ? before : next;
      });
    };
    read();
    const observer = new ResizeObserver(read);
    for (const element of [scroller, grid, sample]) observer.observe(element);
    return () => observer.disconnect();
  }, []);

  return { area, probe, ...metrics };
}
