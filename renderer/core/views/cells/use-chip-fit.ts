import { type RefObject, useEffectEvent, useLayoutEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { CHIP_PREFIX_SEPARATOR, chip_icon, clip_line } from './cell-rules.ts';
import {
  type ChipEntry,
  fit_chip_count,
  OVERFLOW_TRIGGER_DEFAULT_WIDTH,
  refit_collapsed,
  starts_origin,
} from './chip-fitting.ts';
import { is_pending_proposal } from './proposal-rules.ts';
import { on_text_widths_reset, text_width } from './text-width.ts';

// The sizes of a compact chip in px. A test compares them with the chips that the browser draws.
const GAP = 4;
const PADDING_AND_BORDER = 14;
const PROPOSED_BORDER_EXTRA = 1;
const ICON_WIDTH = 12;

/** Drawn while the width of the row is still unknown. */
const UNMEASURED_COUNT = 8;

let fonts: { regular: string; medium: string } | undefined;

function chip_fonts() {
  if (fonts) return fonts;
  const style = getComputedStyle(document.documentElement);
  const face = `${style.getPropertyValue('--font-size-meta')} ${style.getPropertyValue('--font-sans')}`;
  fonts = { regular: `400 ${face}`, medium: `500 ${face}` };
  return fonts;
}

/** The widths that the chips would have, computed from their texts: nothing is drawn to find out. */
export function chip_widths(entries: readonly ChipEntry[], merged: boolean): number[] {
  const { regular, medium } = chip_fonts();
  return entries.map(({ chip }, index) => {
    const label = clip_line(chip.label);
    let width = PADDING_AND_BORDER + text_width(label, chip.prefixe ? medium : regular);
    if (chip.prefixe) width += text_width(chip.prefixe + CHIP_PREFIX_SEPARATOR, regular);
    if (chip.tone ? chip.icon : chip_icon(chip, merged)) width += ICON_WIDTH + GAP;
    if (is_pending_proposal(chip)) width += PROPOSED_BORDER_EXTRA;
    if (merged && starts_origin(entries, index)) width += GAP;
    return width;
  });
}

function trigger_width(entry_count: number): number {
  const widest = PADDING_AND_BORDER + text_width(`+${entry_count - 1}`, chip_fonts().regular);
  return Math.max(OVERFLOW_TRIGGER_DEFAULT_WIDTH, widest);
}

type Watch = { on_width: (width: number, afresh: boolean) => void; width: number };

const watches = new Map<Element, Watch>();
let observer: ResizeObserver | undefined;

/** One observer serves every row; it reports after layout and before paint, so nothing forces a layout. */
function create_observer(): ResizeObserver {
  on_text_widths_reset(() => {
    for (const { on_width, width } of watches.values()) if (width > 0) on_width(width, true);
  });
  return new ResizeObserver((changes) =>
    flushSync(() => {
      for (const { target, contentRect } of changes) {
        const watch = watches.get(target);
        // A hidden row has no width and keeps its chips.
        if (!watch || contentRect.width <= 0 || contentRect.width === watch.width) continue;
        watch.on_width(contentRect.width, watch.width === 0);
        watch.width = contentRect.width;
      }
    }),
  );
}

function watch_width(row: Element, on_width: Watch['on_width']): () => void {
  observer ??= create_observer();
  watches.set(row, { on_width, width: 0 });
  observer.observe(row);
  return () => {
    watches.delete(row);
    observer?.unobserve(row);
  };
}

/** The last width seen in each column: a row that scrolls into view is then right at its first render. */
const column_widths = new Map<string, number>();

/** Announces the width of a column's chip rows before any is drawn; a wrong guess is corrected when they are measured. */
export function expect_chip_row_width(column: string, width: number): void {
  column_widths.set(column, width);
}

/** How many of the entries fit on the one line of `row`. */
export function useChipFit(
  row: RefObject<Element | null>,
  entries: readonly ChipEntry[],
  merged: boolean,
  column: string | undefined,
): number {
  const widths = chip_widths(entries, merged);
  const signature = widths.join();

  function first_fit() {
    const width = column === undefined ? undefined : column_widths.get(column);
    if (width === undefined) return { signature, count: Math.min(widths.length, UNMEASURED_COUNT) };
    return { signature, count: fit_chip_count(widths, GAP, width, trigger_width(widths.length)) };
  }

  const [stored, set_stored] = useState(first_fit);
  const fit = stored.signature === signature ? stored : first_fit();
  if (fit !== stored) set_stored(fit);

  const refit = useEffectEvent((width: number, afresh: boolean) => {
    if (afresh && column !== undefined) column_widths.set(column, width);
    const count_fitting = !afresh && fit.count < entries.length ? refit_collapsed : fit_chip_count;
    const count = count_fitting(chip_widths(entries, merged), GAP, width, trigger_width(entries.length));
    if (count !== fit.count) set_stored({ signature, count });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: other chips need a new report of the row's width
  useLayoutEffect(() => (row.current ? watch_width(row.current, refit) : undefined), [row, signature]);

  return fit.count;
}
