/*
 * Runs a pointer drag from the press on a grip to the release. The handler returned as `start`
 * stores the pressed id, and that state change makes the effect attach listeners to the document.
 * Pointer moves then update the indicator that `look_of` turns into the look of each row, and the
 * release clears both states before it hands the move to `onDrop`. `accepts` filters only the
 * indicator, so `onDrop` has to check the move itself.
 */
import { type PointerEvent as ReactPointerEvent, type RefObject, useEffect, useEffectEvent, useState } from 'react';
import type { LayoutDropPosition } from '../model/column-moves.ts';
import { drop_zone, is_group_id, type LayoutMove } from './layout-drop.ts';

type LayoutDragOptions = {
  list: RefObject<HTMLElement | null>;
  accepts: (move: LayoutMove) => boolean;
  onDrop: (move: LayoutMove) => void;
};

/** A pointer drag that shows where the item would land, and moves it only when the pointer is released. */
export function useLayoutDrag({ list, accepts, onDrop }: LayoutDragOptions) {
  const [dragged, set_dragged] = useState<string | null>(null);
  const [indicator, set_indicator] = useState<{ target: string; zone: LayoutDropPosition } | null>(null);

  const follow = useEffectEvent((source: string, event: PointerEvent) => {
    const move = move_under_pointer(list.current, source, event);
    const shown = move && move.target !== source && accepts(move) ? move : null;
    // Each pointer event yields a new move object, so target and zone are compared to avoid a
    // render when neither has changed.
    if (shown?.target !== indicator?.target || shown?.zone !== indicator?.zone) set_indicator(shown);
  });

  const drop = useEffectEvent((source: string, event: PointerEvent) => {
    const move = move_under_pointer(list.current, source, event);
    // A release away from the rows gives no move and counts as a drop at the root with an empty
    // target. A release on the dragged row itself does nothing.
    if (move?.target !== source) onDrop(move ?? { source, target: '', zone: 'root' });
  });

  useEffect(() => {
    if (dragged === null) return;
    const listeners = new AbortController();
    const { signal } = listeners;
    const end = () => {
      listeners.abort();
      set_dragged(null);
      set_indicator(null);
    };
    const release = (event: PointerEvent) => {
      end();
      drop(dragged, event);
    };
    document.addEventListener('pointermove', (event) => follow(dragged, event), { signal });
    document.addEventListener('pointerup', release, { signal });
    document.addEventListener('pointercancel', end, { signal });
    return () => listeners.abort();
  }, [dragged]);

  return {
    start(event: ReactPointerEvent, id: string) {
      if (event.button !== 0) return;
      event.preventDefault();
      set_dragged(id);
    },
    look_of: (id: string) => ({
      dragged: dragged === id,
      dropZone: indicator?.target === id ? indicator.zone : undefined,
    }),
  };
}

/** A group is placed among the top-level entries only. */
function move_under_pointer(list: HTMLElement | null, source: string, pointer: PointerEvent): LayoutMove | null {
  const row_around = (element: Element | null | undefined) => element?.closest<HTMLElement>('[data-column-key]');
  const nearest = row_around(document.elementFromPoint(pointer.clientX, pointer.clientY));
  // The nearest row may be a member inside a group, so a dragged group looks one row further out
  // and falls back to the nearest when there is none.
  const row = is_group_id(source) ? (row_around(nearest?.parentElement) ?? nearest) : nearest;
  const target = row?.dataset.columnKey;
  if (!row || target === undefined || !list?.contains(row)) return null;
  const { top, height } = row.getBoundingClientRect();
  // With a top of 200, a height of 40 and the pointer at 220, y is 0.5: 'center' for a column,
  // 'after' for a group.
  return { source, target, zone: drop_zone(source, (pointer.clientY - top) / height) };
}
