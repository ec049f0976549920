/*
 * Draws a tree of values as nested rectangles with nivo, coloured by first-level branch.
 * `treemap_tree` copies the input into nodes that carry their branch id, and nivo hands these back
 * to the label, colour and tooltip callbacks as `node.data`. The colours are resolved through
 * functions and a cache made once per mounted chart.
 */
import { TreeMap } from '@nivo/treemap';
import { useMemo, useState } from 'react';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { ChartBox, ChartTooltip, TooltipLine, useChartTheme } from './chart-box.tsx';
import { chart_number, fit_label, LABEL_GAP } from './chart-labels.ts';
import { root_color } from './chart-theme.ts';
import { series_color_var } from './series-colors.ts';
import type { ChartSizeProps, TreemapNode } from './types.ts';

export type TreemapChartProps = ChartSizeProps & { root: TreemapNode };

/** `branchId` is the id of the node's first-level ancestor, which gives it its colour. */
type BranchNode = { id: string; label: string; value?: number; branchId?: string; children?: BranchNode[] };

const LABEL_SKIP_SIZE = 24;

/** Values remain on leaves only, so that a parent's area is the sum of its leaves. */
export function treemap_tree({ id, label, value, children }: TreemapNode, branchId?: string): BranchNode {
  // An empty `children` array counts as a leaf as well, so that node keeps its value.
  if (!children?.length) return { id, label, value, branchId };
  // The root is called without a `branchId`, so each of its children starts a branch under its own
  // id and deeper nodes inherit it. For root > a > b, both `a` and `b` get `a`, while the root has
  // none.
  return { id, label, branchId, children: children.map((child) => treemap_tree(child, branchId ?? child.id)) };
}

export function TreemapChart({ root, animate, width, height }: TreemapChartProps) {
  useLocale();
  const theme = useChartTheme();
  const [{ text, border, branch_color }] = useState(read_colors);
  const tree = useMemo(() => treemap_tree(root), [root]);
  // Gives no text unless both sides reach `LABEL_SKIP_SIZE`: a box of 100 by 20 stays blank.
  // Otherwise the label must fit the length less a gap at each end.
  const label_within = (label: string, length: number, thickness: number) =>
    Math.min(length, thickness) < LABEL_SKIP_SIZE ? '' : fit_label(label, length - 2 * LABEL_GAP, theme);

  return (
    <ChartBox width={width} height={height}>
      {(size) => (
        <TreeMap<BranchNode>
          {...size}
          role="presentation"
          data={tree}
          identity="id"
          value="value"
          valueFormat={chart_number}
          theme={theme}
          animate={animate}
          // A leaf's label runs along its longer side.
          label={(node) =>
            label_within(node.data.label, Math.max(node.width, node.height), Math.min(node.width, node.height))
          }
          parentLabel={(node) => label_within(node.data.label, node.width, node.height)}
          labelSkipSize={LABEL_SKIP_SIZE}
          labelTextColor={text}
          parentLabelTextColor={text}
          colors={(node) => branch_color(node.data.branchId ?? '')}
          nodeOpacity={0.9}
          borderColor={border}
          tooltip={({ node }) => (
            <ChartTooltip>
              <TooltipLine color={node.color} label={node.data.label} value={String(node.formattedValue)} />
            </ChartTooltip>
          )}
        />
      )}
    </ChartBox>
  );
}

function read_colors() {
  // Keyed by colour variable and not by branch id, so branches that share a variable need only one
  // `root_color` call.
  const resolved = new Map<string, string>();
  function branch_color(id: string): string {
    const token = series_color_var(id);
    const color = resolved.get(token) ?? root_color(token);
    resolved.set(token, color);
    return color;
  }
  return { text: root_color('--color-text-inverse'), border: root_color('--color-surface-core'), branch_color };
}
