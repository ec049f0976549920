/*
 * Draws a bordered box around its children and passes other attributes to the `div`.
 */
import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';

export type CardProps = ComponentProps<'div'> & {
  /** The whole card is clickable; its border reacts to hover. */
  interactive?: boolean;
};

export function Card({ interactive = false, className, ...props }: CardProps) {
  // `interactive` changes only the look and `data-interactive`; the click handler comes with the
  // props. `className` stands after the spread and merges the caller's classes instead of being
  // replaced by them.
  return (
    <div
      data-slot="card"
      data-interactive={interactive ? '' : undefined}
      {...props}
      className={merge_classes(
        'flex flex-col rounded-lg border border-border-subtle bg-surface-raised p-4 text-text-primary',
        interactive && 'cursor-pointer transition-colors duration-fast hover:border-accent',
        className,
      )}
    />
  );
}
