import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react';
import { start_pointer_reorder } from '#renderer/ui/pointer-reorder.ts';
import { move_entry_by_offset } from '../model/column-moves.ts';

type LineOrderOptions<Item> = {
  items: readonly Item[];
  onChange: (items: Item[]) => void;
  /** The data attribute that marks a line, as `dataset` spells it. */
  datasetKey: string;
  /** Its value; the line's id by default. */
  markerOf?: (item: Item) => string;
  /** `position` counts from 1. */
  onMoved: (item: Item, position: number, total: number) => void;
};

type LineIds = { ids: readonly number[]; next: number };

/**
 * Edits an ordered list of criteria. Each line has an id of its own that follows it through moves and edits, so that
 * its controls keep the focus. Ids are never reused.
 */
export function useOrderedLines<Item>(options: LineOrderOptions<Item>) {
  const { items, onChange, datasetKey, markerOf } = options;
  const [stored, set_stored] = useState<LineIds>({ ids: [], next: 0 });
  const { ids, next } = fit_line_ids(stored, items.length);
  if (ids !== stored.ids) set_stored({ ids, next });

  const lines = items.map((item, index) => {
    const id = ids[index] ?? index;
    return { item, id, marker: markerOf?.(item) ?? String(id) };
  });

  // A drag outlives the render in which it began.
  const latest = useRef({ ...options, lines });
  useLayoutEffect(() => {
    latest.current = { ...options, lines };
  });

  function move(from: number, offset: number) {
    const { lines, onChange, onMoved } = latest.current;
    const line = lines[from];
    const moved = move_entry_by_offset(lines, from, offset);
    if (!line || !moved || offset === 0) return;
    set_stored(({ next }) => ({ ids: moved.map(({ id }) => id), next }));
    onChange(moved.map(({ item }) => item));
    onMoved(line.item, from + offset + 1, moved.length);
  }

  function place(dragged: string, target: string, before: boolean) {
    const markers = latest.current.lines.map(({ marker }) => marker);
    const from = markers.indexOf(dragged);
    const beside = markers.filter((marker) => marker !== dragged).indexOf(target);
    if (from !== -1 && beside !== -1) move(from, beside + (before ? 0 : 1) - from);
  }

  return lines.map((line, index) => ({
    ...line,
    move: (offset: number) => move(index, offset),
    start_drag: (event: PointerEvent<HTMLElement>) =>
      start_pointer_reorder(event, { key: line.marker, datasetKey, place }),
    replace: (item: Item) => onChange(items.with(index, item)),
    remove: () => {
      set_stored({ ids: ids.toSpliced(index, 1), next });
      onChange(items.toSpliced(index, 1));
    },
  }));
}

/** The list may also grow or shrink from outside, as when another view is applied. */
function fit_line_ids(current: LineIds, count: number): LineIds {
  const { ids, next } = current;
  if (ids.length === count) return current;
  const added = Array.from({ length: Math.max(0, count - ids.length) }, (_, index) => next + index);
  return { ids: [...ids.slice(0, count), ...added], next: next + added.length };
}
