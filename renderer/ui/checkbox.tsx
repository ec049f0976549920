/*
 * Wraps the Radix checkbox in the application's look and supplies a default mark. `Root` holds the
 * box and puts an `Indicator` in it, which in turn draws `CheckboxMark`. Radix keeps the state and
 * publishes it as `data-state`, which the classes read, so nothing here tracks whether the box is
 * ticked.
 */
import { Checkbox as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { merge_classes } from './merge-classes.ts';

/**
 * `Root` and `Indicator` can be used before their definition because function declarations are
 * hoisted.
 */
export const Checkbox = { Root, Indicator };

export const CHECKBOX_CLASSES =
  'size-4 shrink-0 cursor-default rounded-sm border border-border-strong bg-surface-raised transition-colors duration-fast hover:border-accent data-[state=checked]:border-accent data-[state=indeterminate]:border-accent data-[state=checked]:bg-accent data-[state=indeterminate]:bg-accent';

function Root({ className, children, ...attributes }: ComponentProps<typeof Primitive.Root>) {
  // Children replace the default indicator; only null or undefined brings it back, so `false`
  // leaves the box without a mark.
  return (
    <Primitive.Root
      data-slot="root"
      className={merge_classes(CHECKBOX_CLASSES, DISABLED_CLASSES, className)}
      {...attributes}
    >
      {children ?? <Indicator />}
    </Primitive.Root>
  );
}

function Indicator({ className, ...attributes }: Omit<ComponentProps<typeof Primitive.Indicator>, 'children'>) {
  // `group/mark` makes this element the one whose `data-state` the mark follows.
  return (
    <Primitive.Indicator
      data-slot="indicator"
      className={merge_classes('group/mark flex items-center justify-center text-text-inverse', className)}
      {...attributes}
    >
      <CheckboxMark />
    </Primitive.Indicator>
  );
}

/** A tick or a dash, after the `data-state` of the nearest `group/mark`. */
export function CheckboxMark() {
  // Both paths are in the markup, and the state hides the one that doesn't apply: "checked" hides
  // the dash, "indeterminate" the tick. In other states neither is hidden, so the parent must not
  // show the mark then.
  return (
    <svg
      viewBox="0 0 12 12"
      className="size-3 fill-none stroke-2 stroke-current"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d="M2.5 6.5 5 9l4.5-5.5" className="group-data-[state=indeterminate]/mark:hidden" />
      <path d="M2.5 6h7" className="group-data-[state=checked]/mark:hidden" />
    </svg>
  );
}
