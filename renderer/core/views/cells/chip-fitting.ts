import type { ValueChip } from '../model/types.ts';
import { chip_icon } from './cell-rules.ts';
import { attention_first, is_pending_or_processing } from './proposal-rules.ts';

export const OVERFLOW_TRIGGER_DEFAULT_WIDTH = 28;

/** A value of the list, or the chip that says that the source cut the list. */
export type ChipEntry = { key: string; chip: ValueChip; is_limit?: boolean };

/** How many chips fit on one line, with room for the overflow trigger when some do not. The first always shows. */
export function fit_chip_count(widths: readonly number[], gap: number, available: number, trigger: number): number {
  if (available <= 0 || row_width(widths, gap) <= available) return widths.length;
  let taken = 0;
  let count = 0;
  for (const width of widths) {
    taken += width + gap;
    if (taken + trigger > available) break;
    count += 1;
  }
  return Math.min(widths.length, Math.max(1, count));
}

/** A collapsed row expands only once all chips fit beside the trigger, so that it cannot flicker at the edge. */
export function refit_collapsed(widths: readonly number[], gap: number, available: number, trigger: number): number {
  const count = fit_chip_count(widths, gap, available, trigger);
  if (count < widths.length || row_width(widths, gap) <= available - trigger) return count;
  return Math.max(1, widths.length - 1);
}

function row_width(widths: readonly number[], gap: number): number {
  return widths.reduce((sum, width) => sum + width + gap, -gap);
}

export function shows_origin_icon(chip: ValueChip): boolean {
  return chip.tone === undefined && chip_icon(chip, true) !== null;
}

export function origin_changed(entries: readonly ChipEntry[], index: number): boolean {
  return index > 0 && entries[index]?.chip.origine !== entries[index - 1]?.chip.origine;
}

/** In a merged column, a little space sets the values of each field apart. */
export function starts_origin(entries: readonly ChipEntry[], index: number): boolean {
  const chip = entries[index]?.chip;
  return chip !== undefined && shows_origin_icon(chip) && origin_changed(entries, index);
}

export function order_hidden(entries: readonly ChipEntry[]): readonly ChipEntry[] {
  return attention_first(entries, (entry) => (entry.is_limit ? null : entry.chip));
}

/** One group for each field, apart for the values that need attention; in the order of their first entry. */
export function group_hidden_by_origin(entries: readonly ChipEntry[]): ChipEntry[][] {
  const groups = new Map<string, ChipEntry[]>();
  for (const entry of entries) {
    const key = `${is_pending_or_processing(entry.chip)}:${entry.chip.origine ?? ''}`;
    const group = groups.get(key) ?? [];
    group.push(entry);
    groups.set(key, group);
  }
  return [...groups.values()];
}
