/*
 * Styles the items of the Radix radio group and leaves its root as it is, so selection and
 * keyboard handling remain those of the primitive.
 */
import { RadioGroup as RadioGroupPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { merge_classes } from './merge-classes.ts';

/**
 * Children replace the default dot rather than join it, so an item with its own content has to
 * show its checked state itself, beyond the border colour set here.
 */
function RadioGroupItem({ className, children, ...props }: ComponentProps<typeof RadioGroupPrimitive.Item>) {
  return (
    <RadioGroupPrimitive.Item
      data-slot="item"
      {...props}
      className={merge_classes(
        'inline-flex size-4 shrink-0 cursor-default items-center justify-center rounded-full border border-border-strong bg-surface-raised transition-colors duration-fast',
        'hover:border-accent data-[state=checked]:border-accent',
        DISABLED_CLASSES,
        className,
      )}
    >
      {children ?? (
        <RadioGroupPrimitive.Indicator
          data-slot="indicator"
          className="block size-2 rounded-full bg-accent forced-colors:bg-[CanvasText]"
        />
      )}
    </RadioGroupPrimitive.Item>
  );
}

export const RadioGroup = { Root: RadioGroupPrimitive.Root, Item: RadioGroupItem };
