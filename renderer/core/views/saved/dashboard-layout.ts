import type { TextKey } from '#renderer/i18n/translate.ts';
import { is_list, is_one_of, is_record } from '../model/unknown-values.ts';

export const DASHBOARD_BLOCKS_MAX = 60;
export const DASHBOARD_BLOCK_ID_MAX = 200;

/** Widths, in columns of a 12-column grid. */
export const BLOCK_SPANS = [3, 6, 9, 12] as const;
/** Heights, in grid rows. */
export const BLOCK_ROWS = [5, 9, 13, 19] as const;
export type BlockSpan = (typeof BLOCK_SPANS)[number];
export type BlockRows = (typeof BLOCK_ROWS)[number];

export const DEFAULT_BLOCK_SPAN: BlockSpan = 6;
export const DEFAULT_BLOCK_ROWS: BlockRows = 9;

export const BLOCK_SPAN_LABELS: Record<BlockSpan, TextKey> = {
  3: 'core.dashboard_model.quarter',
  6: 'core.dashboard_model.half',
  9: 'core.dashboard_model.three_quarters',
  12: 'core.dashboard_model.full',
};
export const BLOCK_SPAN_FRACTIONS: Record<BlockSpan, string> = { 3: '1/4', 6: '2/4', 9: '3/4', 12: '4/4' };

export const BLOCK_ROWS_LABELS: Record<BlockRows, TextKey> = {
  5: 'core.dashboard_model.compact',
  9: 'core.dashboard_model.normal',
  13: 'core.dashboard_model.high',
  19: 'core.dashboard_model.very_high',
};
export const BLOCK_ROWS_SIZES: Record<BlockRows, string> = { 5: 'S', 9: 'M', 13: 'L', 19: 'XL' };

export type DashboardBlock = { id: string; span: BlockSpan; rows?: BlockRows };

export type DashboardLayout = {
  /** In display order. */
  blocks: readonly DashboardBlock[];
  slot?: string;
  /** A slot was stored, but is not a valid reference. */
  slot_invalid?: true;
};

const SLOT_MAX = 120;
const SLOT_PATTERN = /^[a-z][a-z0-9_]*\.[a-z][a-z0-9_]*@[1-9][0-9]{0,3}$/;

/** Reads a stored layout. Blocks that are unreadable, repeated or beyond the limit are skipped. */
export function parse_dashboard_layout(value: unknown): DashboardLayout | null {
  if (!is_record(value) || !is_list(value.blocks)) return null;
  const by_id = new Map<string, DashboardBlock>();
  for (const entry of value.blocks) {
    if (by_id.size === DASHBOARD_BLOCKS_MAX) break;
    const block = parse_block(entry);
    if (block && !by_id.has(block.id)) by_id.set(block.id, block);
  }

  const blocks = [...by_id.values()];
  const { slot } = value;
  if (slot === undefined) return { blocks };
  const is_valid = typeof slot === 'string' && slot.length <= SLOT_MAX && SLOT_PATTERN.test(slot);
  return is_valid ? { blocks, slot } : { blocks, slot_invalid: true };
}

/** The length of a stored layout's list of blocks, readable or not. */
export function stored_block_count(value: unknown): number {
  return is_record(value) && is_list(value.blocks) ? value.blocks.length : 0;
}

export function move_block_by(layout: DashboardLayout, id: string, offset: number): DashboardLayout {
  const from = block_index(layout, id);
  return move_block(layout, from, from + offset);
}

/** The block takes the target's index: moved forward it lands after the target, moved backward before it. */
export function move_block_before(layout: DashboardLayout, id: string, target_id: string): DashboardLayout {
  return move_block(layout, block_index(layout, id), block_index(layout, target_id));
}

export function set_block_span({ blocks }: DashboardLayout, id: string, span: BlockSpan): DashboardLayout {
  return { blocks: blocks.map((block) => (block.id === id ? { ...block, span } : block)) };
}

export function set_block_rows({ blocks }: DashboardLayout, id: string, rows: BlockRows): DashboardLayout {
  return { blocks: blocks.map((block) => (block.id === id ? { ...block, rows } : block)) };
}

export function remove_block({ blocks }: DashboardLayout, id: string): DashboardLayout {
  return { blocks: blocks.filter((block) => block.id !== id) };
}

/** A further block would be saved but never read back, so editors stop offering to add one. */
export function is_dashboard_full({ blocks }: DashboardLayout): boolean {
  return blocks.length >= DASHBOARD_BLOCKS_MAX;
}

/** Returns the layout itself when it is full or already holds the block. */
export function add_block(layout: DashboardLayout, block: DashboardBlock): DashboardLayout {
  if (is_dashboard_full(layout) || block_index(layout, block.id) !== -1) return layout;
  return { blocks: [...layout.blocks, block] };
}

function parse_block(entry: unknown): DashboardBlock | undefined {
  if (!is_record(entry)) return undefined;
  const { id, span, rows } = entry;
  if (typeof id !== 'string' || id === '' || id.length > DASHBOARD_BLOCK_ID_MAX) return undefined;
  return {
    id,
    span: is_one_of(BLOCK_SPANS, span) ? span : DEFAULT_BLOCK_SPAN,
    ...(is_one_of(BLOCK_ROWS, rows) && { rows }),
  };
}

function block_index({ blocks }: DashboardLayout, id: string): number {
  return blocks.findIndex((block) => block.id === id);
}

function move_block(layout: DashboardLayout, from: number, to: number): DashboardLayout {
  const block = layout.blocks[from];
  if (!block || from === to || !layout.blocks[to]) return layout;
  const blocks = layout.blocks.filter((other) => other !== block);
  blocks.splice(to, 0, block);
  return { blocks };
}
