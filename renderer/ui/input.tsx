import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { useKeptFieldFocus } from './kept-focus.ts';
import { merge_classes } from './merge-classes.ts';

export const INPUT_CLASSES = merge_classes(
  'min-h-(--control-h) w-full rounded-md border border-border-strong bg-surface-elevated px-3 py-2 text-body text-text-primary leading-heading transition-colors duration-fast placeholder:text-text-secondary focus:border-accent',
  DISABLED_CLASSES,
);

export function Input({ type = 'text', className, ...attributes }: ComponentProps<'input'>) {
  const kept = useKeptFieldFocus(attributes);
  return (
    <input
      type={type}
      data-slot="input"
      className={merge_classes(INPUT_CLASSES, className)}
      {...attributes}
      {...kept}
    />
  );
}

export function Textarea({ className, ...attributes }: ComponentProps<'textarea'>) {
  const kept = useKeptFieldFocus(attributes);
  return (
    <textarea
      data-slot="textarea"
      className={merge_classes(INPUT_CLASSES, 'resize-y leading-chrome', className)}
      {...attributes}
      {...kept}
    />
  );
}
