import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { LineWindow } from './line-windows.ts';
import type { DisplayItem, DisplayList } from './table-rows.ts';

type Drawn = { list: DisplayList; arrangement: string; lines: { key: string; top: number }[] };

type SteadyScroll = Pick<LineWindow, 'first' | 'end' | 'top_of'> & {
  area: RefObject<HTMLDivElement | null>;
  list: DisplayList;
  key_of: (item: DisplayItem) => string;
  /** The lines that hold an unfinished edit. */
  edited: readonly string[];
  /** Another one puts other rows in view, which then begin where the scroll bar stands. */
  arrangement: string;
};

/**
 * Keeps the lines in view where they are when a colleague adds or removes rows above them. At its beginning a list shows
 * what is new there, unless one of its cells is being edited.
 */
export function useSteadyScroll({ area, list, key_of, edited, arrangement, first, end, top_of }: SteadyScroll): void {
  const drawn = useRef<Drawn>(undefined);

  useLayoutEffect(() => {
    const element = area.current;
    const before = drawn.current;
    if (element && before && before.list !== list && before.arrangement === arrangement) {
      const line =
        before.lines.find(({ key }) => edited.includes(key)) ??
        before.lines.find(({ top }) => element.scrollTop > 0 && top >= element.scrollTop);
      for (let index = 0; line && index < list.count; index += 1) {
        if (key_at(index) !== line.key) continue;
        if (top_of(index) !== line.top) element.scrollTop += top_of(index) - line.top;
        break;
      }
    }
    const indexes = Array.from({ length: end - first }, (_, offset) => first + offset);
    drawn.current = { list, arrangement, lines: indexes.map((index) => ({ key: key_at(index), top: top_of(index) })) };
  });

  function key_at(index: number): string {
    const item = list.item_at(index);
    return item ? key_of(item) : '';
  }
}
