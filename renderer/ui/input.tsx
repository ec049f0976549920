/*
 * Draws the app's text input and textarea with one shared set of classes. Caller attributes are
 * spread first and the result of useKeptFieldFocus after them, so its handlers, `disabled` and
 * `readOnly` win.
 */
import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { useKeptFieldFocus } from './kept-focus.ts';
import { merge_classes } from './merge-classes.ts';

export const INPUT_CLASSES = merge_classes(
  'min-h-(--control-h) w-full rounded-md border border-border-strong bg-surface-elevated px-3 py-2 text-body text-text-primary leading-heading transition-colors duration-fast placeholder:text-text-secondary focus:border-accent',
  DISABLED_CLASSES,
);

/** Without a maximum, years have six figures: of a date typed in one go, the year would swallow the hour. */
const LAST_DATES: Record<string, string | undefined> = {
  date: '9999-12-31',
  month: '9999-12',
  'datetime-local': '9999-12-31T23:59',
};

/**
 * `type` must be destructured before `max`, whose default looks it up: 'date' gives '9999-12-31',
 * 'text' gives undefined and so no limit. A `max` from the caller wins.
 */
export function Input({ type = 'text', max = LAST_DATES[type], className, ...attributes }: ComponentProps<'input'>) {
  const kept = useKeptFieldFocus(attributes);
  return (
    <input
      type={type}
      max={max}
      data-slot="input"
      className={merge_classes(INPUT_CLASSES, className)}
      {...attributes}
      {...kept}
    />
  );
}

export function Textarea({ className, ...attributes }: ComponentProps<'textarea'>) {
  // Disabled while focused, the field gets `disabled: false` with `readOnly`.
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
