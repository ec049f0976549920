// Each function returns its very input when there was nothing to cut.
import type { BarCategory, BarSegment, HeatmapRow, LineSeries, TreemapNode } from './types.ts';

export const LINE_SERIES_MAX = 24;
export const LINE_POINTS_MAX = 2000;
export const BAR_SEGMENTS_MAX = 24;
export const BAR_CATEGORIES_MAX = 2000;
export const HEATMAP_ROWS_MAX = 500;
export const HEATMAP_CELLS_MAX = 500;
export const TREEMAP_DEPTH_MAX = 24;
export const TREEMAP_NODES_MAX = 10_000;

/** With more shapes than this a transition would stutter, so the chart is redrawn at once. */
export const ANIMATED_SHAPES_MAX = 300;

/**
 * Lines are cut before their points are checked, so the length of a dropped line has no effect. If
 * one kept line is too long, every kept line is copied, but a short one still shares its points
 * array.
 */
export function cap_line_series(series: readonly LineSeries[]): readonly LineSeries[] {
  const kept = first(series, LINE_SERIES_MAX);
  if (kept.every(({ points }) => points.length <= LINE_POINTS_MAX)) return kept;
  return kept.map((line) => ({ ...line, points: first(line.points, LINE_POINTS_MAX) }));
}

export function cap_bar_segments(segments: readonly BarSegment[]): readonly BarSegment[] {
  return first(segments, BAR_SEGMENTS_MAX);
}

export function cap_bar_categories(categories: readonly BarCategory[]): readonly BarCategory[] {
  return first(categories, BAR_CATEGORIES_MAX);
}

export function cap_heatmap_rows(rows: readonly HeatmapRow[]): readonly HeatmapRow[] {
  const kept = first(rows, HEATMAP_ROWS_MAX);
  if (kept.every(({ cells }) => cells.length <= HEATMAP_CELLS_MAX)) return kept;
  return kept.map((row) => ({ ...row, cells: first(row.cells, HEATMAP_CELLS_MAX) }));
}

/** Keeps the first nodes in depth-first order. The root is level 1. */
export function cap_treemap_tree(root: TreemapNode): TreemapNode {
  // One budget serves the whole recursion, and each visited node takes one from it, the root
  // included.
  let budget = TREEMAP_NODES_MAX;

  function visit(node: TreemapNode, level: number): TreemapNode {
    budget -= 1;
    const { id, label, value, children } = node;
    if (!children?.length) return node;
    // At level 24, or on taking the last of the budget, a parent becomes a leaf with its own
    // value. The values of its dropped children are not added to it.
    if (level >= TREEMAP_DEPTH_MAX || budget === 0) return { id, label, value };

    const kept: TreemapNode[] = [];
    for (const child of children) {
      if (budget === 0) break;
      kept.push(visit(child, level + 1));
    }
    // A child that was not reached compares with undefined, so a shortened list always gives a
    // copy. A cut deep in the tree copies each ancestor up to the root, and untouched branches are
    // shared.
    return children.every((child, index) => child === kept[index]) ? node : { ...node, children: kept };
  }
  return visit(root, 1);
}

function first<Item>(items: readonly Item[], count: number): readonly Item[] {
  return items.length > count ? items.slice(0, count) : items;
}
