/** On a date axis `x` is the stored date text. A null `y` leaves a gap in the line. */
export type ChartPoint = { x: number | string; y: number | null };
export type LinePoint = { x: number | string | null; y: number | null };

export type LineSeries = {
  id: string;
  label: string;
  /** In x order. */
  points: readonly LinePoint[];
  /** One of `DATAVIZ_SERIES_VARS`; by default the colour follows from the id. */
  color?: string;
  /** Drawn faded, such as the same measure one period earlier. */
  comparison?: boolean;
};

/** One stacked part of every bar. */
export type BarSegment = { id: string; label: string; color?: string };
/** One bar, with its value for each segment id. */
export type BarCategory = { id: string; label: string; values: Readonly<Record<string, number | null>> };

export type HeatmapCell = { column: string; value: number | null };
export type HeatmapRow = { id: string; label: string; cells: readonly HeatmapCell[] };

/** `value` counts on leaves only. */
export type TreemapNode = { id: string; label: string; value?: number; children?: readonly TreemapNode[] };

/** The first column title is empty, and the first cell of each row heads it. */
export type ChartTableModel = { caption: string; columns: readonly string[]; rows: readonly (readonly string[])[] };

export type LegendItem = { id: string; label: string; cssColor: string; comparison?: boolean };

/** What every chart takes. Without `width` it follows its container. */
export type ChartSizeProps = { animate: boolean; height: number | string; width?: number };

export const MISSING_VALUE_TEXT = '—';
