import type { PointerEvent as ReactPointerEvent } from 'react';

export type PointerReorderOptions = {
  /** The item being moved. */
  key: string;
  /** The data attribute that marks the rows, as `dataset` spells it: "columnKey" for `data-column-key`. */
  datasetKey: string;
  /** An item that is never a target. */
  exclude?: string;
  /** Called at each move over another row, so a repeated placement has to be harmless. */
  place: (key: string, target: string, before: boolean) => void;
};

/** Reorders a list live while dragging; there is no separate drop step. */
export function start_pointer_reorder(event: ReactPointerEvent<HTMLElement>, options: PointerReorderOptions): void {
  const { key, datasetKey, exclude, place } = options;
  const grip = event.currentTarget;
  event.preventDefault();
  event.stopPropagation();
  grip.setPointerCapture?.(event.pointerId);

  const end = () => {
    grip.removeEventListener('pointermove', move);
    grip.removeEventListener('pointerup', end);
    grip.removeEventListener('pointercancel', end);
    grip.removeEventListener('lostpointercapture', hold_or_end);
  };

  // Moving the dragged row in the DOM detaches it briefly, which loses the pointer capture.
  const hold_or_end = ({ buttons, pointerId }: PointerEvent) => {
    if (buttons === 0) end();
    else grip.setPointerCapture?.(pointerId);
  };

  const move = ({ buttons, clientX, clientY }: PointerEvent) => {
    // The button was let go outside the window.
    if (buttons === 0) {
      end();
      return;
    }
    for (const element of document.elementsFromPoint?.(clientX, clientY) ?? []) {
      const target = element instanceof HTMLElement ? element.dataset[datasetKey] : undefined;
      if (target === undefined || target === key || target === exclude) continue;
      const { top, height } = element.getBoundingClientRect();
      place(key, target, clientY < top + height / 2);
      return;
    }
  };

  grip.addEventListener('pointermove', move);
  grip.addEventListener('pointerup', end);
  grip.addEventListener('pointercancel', end);
  grip.addEventListener('lostpointercapture', hold_or_end);
}
