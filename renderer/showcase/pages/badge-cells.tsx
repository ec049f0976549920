/*
 * Lays sample content out in frames as wide as table columns, to show how it fits at 140, 220 and
 * 340 pixels.
 */
import type { ReactNode } from 'react';
import { Caption } from '../showcase-section.tsx';

/**
 * Each width is also the React key of its frame, so none may occur twice.
 */
const CELL_WIDTHS = [140, 220, 340];

export const SHEET_BOX_CLASSES = 'w-[320px] rounded-sm border border-border-subtle';
export const SHEET_ROW_CLASSES = 'flex flex-wrap items-start gap-4';

/** One cell of a table row. */
export function BadgeCellFrame({ width, children }: { width: number; children: ReactNode }) {
  return (
    <div
      data-showcase="cellule-badges"
      className="flex h-(--row-h) items-center border-border-subtle border-b px-2"
      style={{ width }}
    >
      {children}
    </div>
  );
}

/** The same content in a narrow, a medium and a wide column. */
export function CellWidthRow({ caption, children }: { caption: string; children: (width: number) => ReactNode }) {
  // The content is a function of the width, so it can adapt to its frame.
  return (
    <div className="flex flex-col gap-1">
      <Caption>{caption}</Caption>
      <div className={SHEET_ROW_CLASSES}>
        {CELL_WIDTHS.map((width) => (
          <BadgeCellFrame key={width} width={width}>
            {children(width)}
          </BadgeCellFrame>
        ))}
      </div>
    </div>
  );
}
