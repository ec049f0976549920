import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';

/** A key or a combination of keys, such as "Ctrl K". */
export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  return (
    <kbd
      data-slot="kbd"
      {...props}
      className={merge_classes(
        'inline-flex h-[18px] items-center justify-center whitespace-nowrap rounded-sm border-[0.5px] border-border-subtle bg-surface-sidebar px-[6px] font-mono text-kbd leading-none text-text-secondary',
        className,
      )}
    />
  );
}
