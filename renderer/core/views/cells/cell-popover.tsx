import {
  type KeyboardEvent,
  type ReactElement,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Popover, type PopoverContentProps } from '#renderer/ui/popover.tsx';

const stop = (event: SyntheticEvent) => event.stopPropagation();

/** React sends the events of a popover up to the cell and the row that opened it; they are not meant for them. */
export const KEEP_EVENTS_INSIDE = {
  onClick: stop,
  onDoubleClick: stop,
  onContextMenu: stop,
  onKeyDown: (event: KeyboardEvent) => {
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
  },
};

export const EXPANDED_CELL_WIDTH = 'w-(--cell-expand-width) max-w-[90vw]';

type CellPopoverProps = PopoverContentProps & { anchorRef: RefObject<HTMLElement | null>; onClose: () => void };

/**
 * A popover that exists only while it is open, under the element that toggles it. A table holds hundreds of cells:
 * they mount this on demand instead of keeping a closed popover each.
 */
export function CellPopover({ anchorRef, onClose, className, ...content }: CellPopoverProps) {
  return (
    <Popover.Root open onOpenChange={onClose} anchorRef={anchorRef}>
      <Popover.Content
        align="start"
        sideOffset={2}
        {...KEEP_EVENTS_INSIDE}
        onInteractOutside={(event) => {
          if (event.target instanceof Node && anchorRef.current?.contains(event.target)) event.preventDefault();
        }}
        {...content}
        className={merge_classes('p-2 text-small', className)}
      />
    </Popover.Root>
  );
}

type EditorPopoverProps = PopoverContentProps & {
  anchor: ReactElement;
  /** Takes the focus when the editor opens. */
  focusRef?: RefObject<HTMLElement | null>;
  /** A press outside, or the focus leaving the editor. */
  onLeave: () => void;
  onCancel: () => void;
};

/** The bubble of a cell's editor. Escape cancels; Tab past its last control leaves it, like a press outside. */
export function EditorPopover({ anchor, focusRef, onLeave, onCancel, className, ...content }: EditorPopoverProps) {
  const is_press_inside = useRef(false);
  const leave = useEffectEvent(onLeave);
  // The popover itself reports a press after its click, which is too late: that click may send the form.
  useEffect(() => {
    const on_press = () => {
      if (!is_press_inside.current) leave();
      is_press_inside.current = false;
    };
    document.addEventListener('pointerdown', on_press);
    return () => document.removeEventListener('pointerdown', on_press);
  }, []);

  return (
    <Popover.Root open onOpenChange={onLeave}>
      <Popover.Anchor asChild>{anchor}</Popover.Anchor>
      <Popover.Content
        align="start"
        sideOffset={2}
        {...KEEP_EVENTS_INSIDE}
        onPointerDownCapture={() => {
          is_press_inside.current = true;
        }}
        onPointerDownOutside={(event) => event.preventDefault()}
        onKeyDown={(event) => {
          KEEP_EVENTS_INSIDE.onKeyDown(event);
          if (!tabs_out(event)) return;
          event.preventDefault();
          onLeave();
        }}
        onEscapeKeyDown={(event) => {
          event.preventDefault();
          if (!event.isComposing) onCancel();
        }}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          focusRef?.current?.focus();
        }}
        onCloseAutoFocus={(event) => event.preventDefault()}
        {...content}
        className={merge_classes(EXPANDED_CELL_WIDTH, 'p-2 text-small', className)}
      />
    </Popover.Root>
  );
}

function tabs_out({ key, shiftKey, target, currentTarget }: KeyboardEvent): boolean {
  if (key !== 'Tab' || !(target instanceof Node) || !currentTarget.contains(target)) return false;
  const direction = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const controls = currentTarget.querySelectorAll<HTMLElement>(':is(button, input, textarea, select):enabled');
  return ![...controls].some((control) => control.tabIndex >= 0 && target.compareDocumentPosition(control) & direction);
}
