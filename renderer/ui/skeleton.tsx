import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';

/** A placeholder in the shape of the coming content; its size comes from the caller's classes. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden="true"
      className={merge_classes('animate-pulse rounded-sm bg-surface-sunken', className)}
      {...props}
    />
  );
}
