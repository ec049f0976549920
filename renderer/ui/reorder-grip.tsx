import type { ComponentProps } from 'react';
import { Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';

/** The size of the glyph in a grip. */
export const GRIP_GLYPH_CLASS = 'size-(--grip-size)';

/** Takes the grip's space in a row that can't move, so that the rows stay aligned. */
export const GRIP_PLACEHOLDER_CLASS = 'inline-block size-(--grip-size) shrink-0';

/** The look of the button by which an item is moved; `aria-pressed` says that the keyboard holds it. */
export function grip_handle_class(): string {
  return 'relative inline-flex shrink-0 cursor-grab touch-none select-none rounded-sm text-text-secondary before:absolute before:-inset-(--grip-hit) aria-pressed:text-accent';
}

/** The grip itself; `start_pointer_reorder` goes into its `onPointerDown`. */
export function ReorderGrip({ className, ...props }: Omit<ComponentProps<'button'>, 'children'>) {
  return (
    <button type="button" className={merge_classes(grip_handle_class(), className)} {...props}>
      <Icon.GripVertical className={GRIP_GLYPH_CLASS} />
    </button>
  );
}
