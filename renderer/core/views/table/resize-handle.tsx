import { clsx } from 'clsx';
import { type PointerEvent, type RefObject, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { TableColumnEntry } from './types.ts';
import type { ColumnResizer } from './use-column-widths.ts';

type ResizeHandleProps = {
  cell: RefObject<HTMLElement | null>;
  column: TableColumnEntry;
  resizer: ColumnResizer;
  /** The cell ends with a border line, which the handle covers. */
  hasBorder?: boolean;
  /** The line runs down the rows too. */
  guide: boolean;
};

/** The draggable right edge of a column. It holds the pointer while dragged, so nothing listens on the window. */
export function ResizeHandle({ cell, column, resizer, hasBorder, guide }: ResizeHandleProps) {
  const t = useTranslate();
  const drag = useRef<{ x: number; width: number; has_moved: boolean } | null>(null);
  const [line_height, set_line_height] = useState<number | null>(null);

  // The header stays at the top of the area, so a line as high as the visible grid spans all rows in view.
  function show_line(): void {
    const heights = ['[role="grid"]', '[data-slot="grid-scroll"]'].map(
      (selector) => cell.current?.closest(selector)?.clientHeight ?? 0,
    );
    set_line_height(Math.min(...heights));
  }

  function start(event: PointerEvent): void {
    if (event.button !== 0 || !cell.current) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { x: event.clientX, width: cell.current.offsetWidth, has_moved: false };
    show_line();
  }

  function move({ clientX }: PointerEvent): void {
    const dragged = drag.current;
    if (!dragged || (clientX === dragged.x && !dragged.has_moved)) return;
    dragged.has_moved = true;
    resizer.preview(column, dragged.width + clientX - dragged.x);
  }

  function end({ clientX }: PointerEvent): void {
    const dragged = drag.current;
    drag.current = null;
    if (dragged?.has_moved && clientX !== dragged.x) resizer.commit(column, dragged.width + clientX - dragged.x);
    else resizer.cancel();
  }

  return (
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('core.table_view.resize_column_named', { name: column.descriptor.label })}
      data-slot="resize-handle"
      onPointerEnter={(event) => event.pointerType !== 'touch' && show_line()}
      onPointerLeave={() => set_line_height(null)}
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={() => {
        drag.current = null;
        resizer.cancel();
      }}
      className={clsx(
        'absolute inset-y-0 z-1 w-[6px] cursor-col-resize touch-none',
        hasBorder ? '-right-px' : 'right-0',
      )}
    >
      {line_height !== null && (
        <div
          data-slot="resize-guide"
          className="pointer-events-none absolute top-0 right-0 h-full w-px bg-accent"
          style={guide ? { height: line_height } : undefined}
        />
      )}
    </div>
  );
}
