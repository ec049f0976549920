import { useEffect, useReducer } from 'react';
import { PanelResizeHandle, type PanelResizeHandleProps } from 'react-resizable-panels';

export const MOVES_BETWEEN_RENDERS = 500;

/** The one-pixel separator between two resizable panels. It follows the direction of its group. */
export function ResizeHandle({ label, ...props }: Omit<PanelResizeHandleProps, 'className'> & { label: string }) {
  useRenderAfterMoves();
  return (
    <PanelResizeHandle
      aria-label={label}
      {...props}
      className="relative shrink-0 bg-border-subtle outline-offset-0 transition-colors duration-fast focus-visible:z-band data-[panel-group-direction=horizontal]:w-px data-[panel-group-direction=vertical]:h-px data-[resize-handle-state=drag]:bg-accent data-[resize-handle-state=hover]:bg-accent"
    />
  );
}

/**
 * The library sets every handle's state at each move of the pointer, wherever it is. React skips these updates, which
 * change nothing, but keeps them in memory until the handle renders again: without this, maybe never.
 */
function useRenderAfterMoves(): void {
  const [, render] = useReducer((renders: number) => renders + 1, 0);
  useEffect(() => {
    let moves = 0;
    function count_move() {
      moves += 1;
      if (moves % MOVES_BETWEEN_RENDERS === 0) render();
    }
    document.addEventListener('pointermove', count_move);
    return () => document.removeEventListener('pointermove', count_move);
  }, []);
}

const WIDE_HANDLE_CLASSES = {
  horizontal: 'h-full w-2 after:inset-y-0 after:left-1/2 after:w-px',
  vertical: 'h-(--dashboard-row-gap) w-full after:inset-x-0 after:top-1/2 after:h-px',
};

/** A handle that also makes the gap between two blocks: a strip with a line in its middle. */
export function resize_handle_classes(orientation: 'horizontal' | 'vertical'): string {
  return `relative shrink-0 outline-none after:absolute after:bg-border-subtle after:transition-colors hover:after:bg-accent focus-visible:after:bg-accent data-[resize-handle-state=drag]:after:bg-accent ${WIDE_HANDLE_CLASSES[orientation]}`;
}
