/*
 * Styles the four parts of Radix tabs, which keep the selection, the focus and the links between
 * tab and content. The looks hang on the `data-state` and `data-orientation` attributes that Radix
 * sets, so `orientation` is given once, on the root.
 */
import { Tabs as TabsPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { DISABLED_CLASSES } from './disabled-classes.ts';
import { merge_classes } from './merge-classes.ts';

function TabsRoot(props: ComponentProps<typeof TabsPrimitive.Root>) {
  return <TabsPrimitive.Root data-slot="root" {...props} />;
}

/**
 * In a vertical list the tabs stack and stretch to one width, and the line below them goes.
 */
function TabsList({ className, ...props }: ComponentProps<typeof TabsPrimitive.List>) {
  return (
    <TabsPrimitive.List
      data-slot="list"
      {...props}
      className={merge_classes(
        'inline-flex gap-1 border-b border-border-subtle',
        'data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch data-[orientation=vertical]:border-b-0',
        className,
      )}
    />
  );
}

/**
 * The transparent border reserves 2 px, so that activating a tab changes only colours and moves
 * nothing. Vertical tabs drop it and mark the active one by its background.
 */
function TabsTrigger({ className, ...props }: ComponentProps<typeof TabsPrimitive.Trigger>) {
  return (
    <TabsPrimitive.Trigger
      data-slot="trigger"
      {...props}
      className={merge_classes(
        'inline-flex cursor-default items-center rounded-t-sm border-b-2 border-transparent px-3 py-2 text-body font-medium text-text-secondary transition-colors duration-fast hover:text-text-primary',
        'data-[state=active]:border-accent data-[state=active]:text-accent',
        DISABLED_CLASSES,
        'disabled:pointer-events-none',
        'data-[orientation=vertical]:justify-start data-[orientation=vertical]:rounded-sm data-[orientation=vertical]:border-b-0 data-[orientation=vertical]:text-start data-[orientation=vertical]:hover:bg-accent-subtle data-[orientation=vertical]:data-[state=active]:bg-accent-subtle',
        className,
      )}
    />
  );
}

/**
 * Radix empties inactive contents by itself, except with `forceMount`; the `hidden` class covers
 * that case.
 */
function TabsContent({ className, ...props }: ComponentProps<typeof TabsPrimitive.Content>) {
  return (
    <TabsPrimitive.Content
      data-slot="content"
      {...props}
      className={merge_classes(
        'rounded-sm pt-4 text-body text-text-primary data-[orientation=vertical]:pt-0 data-[state=inactive]:hidden',
        className,
      )}
    />
  );
}

export const Tabs = { Root: TabsRoot, List: TabsList, Trigger: TabsTrigger, Content: TabsContent };
