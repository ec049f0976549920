import type { ComponentProps } from 'react';
import { icon_button_classes } from './button.tsx';
import { merge_classes } from './merge-classes.ts';

/** The main action of a table's header: a small icon button that can also be a popover's trigger. */
export function PrimaryAction({ type = 'button', className, ...attributes }: ComponentProps<'button'>) {
  return (
    <button
      type={type}
      data-slot="primary-action"
      className={merge_classes(icon_button_classes({ sm: true }), className)}
      {...attributes}
    />
  );
}
