/*
 * Wraps the parts of cmdk in styled components and gathers them in one object, so that a palette
 * is put together as a root, an input and a list that holds the empty message, groups and items.
 * The search text lives in cmdk's own store: the input writes it, the root's filter scores the
 * items against it, and the list shows what is left. Callers' props pass through to the cmdk
 * parts, while their class names go to merge_classes after the defaults.
 */
import { Command, defaultFilter } from 'cmdk';
import type { ComponentProps } from 'react';
import { merge_classes } from './merge-classes.ts';
import { normalise_search_text } from './option-search.ts';

type CommandFilter = NonNullable<ComponentProps<typeof Command>['filter']>;

/** The default ranking, ignoring accents: "reglages" finds "Réglages". */
const accent_blind_filter: CommandFilter = (value, search, keywords) =>
  defaultFilter(normalise_search_text(value), normalise_search_text(search), keywords?.map(normalise_search_text));

/**
 * The accent-blind filter applies when the prop is undefined; a filter from the caller replaces it
 * entirely.
 */
function CommandRoot({ className, filter = accent_blind_filter, ...props }: ComponentProps<typeof Command>) {
  return (
    <Command
      data-slot="root"
      filter={filter}
      {...props}
      className={merge_classes(
        'flex w-full flex-col overflow-hidden rounded-md border border-border-strong bg-surface-elevated shadow-md',
        className,
      )}
    />
  );
}

/**
 * `className` and the other props go to the input, not to the wrapper that draws the line under
 * it.
 */
function CommandInput({ className, ...props }: ComponentProps<typeof Command.Input>) {
  return (
    <div data-slot="input-wrapper" className="flex items-center gap-2 border-b border-border-subtle px-3 py-2">
      <Command.Input
        data-slot="input"
        {...props}
        className={merge_classes(
          'min-w-0 flex-1 bg-transparent text-body text-text-primary outline-none placeholder:text-text-secondary',
          className,
        )}
      />
    </div>
  );
}

function CommandList({ className, ...props }: ComponentProps<typeof Command.List>) {
  return (
    <Command.List
      data-slot="list"
      {...props}
      className={merge_classes('max-h-[320px] overflow-y-auto overscroll-contain p-1', className)}
    />
  );
}

/**
 * cmdk renders this only when the filter leaves no item.
 */
function CommandEmpty({ className, children, ...props }: ComponentProps<typeof Command.Empty>) {
  return (
    <Command.Empty
      data-slot="empty"
      {...props}
      className={merge_classes('py-4 text-center text-body text-text-secondary', className)}
    >
      {/* To assistive technologies a list of options is broken without one. */}
      <div role="option" aria-disabled="true" aria-selected="false" tabIndex={-1}>
        {children}
      </div>
    </Command.Empty>
  );
}

/**
 * cmdk renders the heading inside the group, out of reach of `className`, so the classes select it
 * by its attribute.
 */
function CommandGroup({ className, ...props }: ComponentProps<typeof Command.Group>) {
  return (
    <Command.Group
      data-slot="group"
      {...props}
      className={merge_classes(
        '**:[[cmdk-group-heading]]:px-2 **:[[cmdk-group-heading]]:py-1 **:[[cmdk-group-heading]]:text-meta **:[[cmdk-group-heading]]:tracking-wide **:[[cmdk-group-heading]]:text-text-secondary **:[[cmdk-group-heading]]:uppercase',
        className,
      )}
    />
  );
}

/**
 * cmdk writes data-selected and data-disabled as "true" or "false", so the classes test the value:
 * mere presence would match the other items too.
 */
function CommandItem({ className, ...props }: ComponentProps<typeof Command.Item>) {
  return (
    <Command.Item
      data-slot="item"
      {...props}
      className={merge_classes(
        'flex cursor-default select-none items-center gap-2 rounded-sm px-2 py-1 text-body text-text-primary transition-colors duration-fast',
        'data-[selected=true]:bg-accent-subtle data-[disabled=true]:cursor-not-allowed data-[disabled=true]:opacity-60',
        className,
      )}
    />
  );
}

/** A list of commands that is filtered while the user types. */
export const CommandPalette = {
  Root: CommandRoot,
  Input: CommandInput,
  List: CommandList,
  Empty: CommandEmpty,
  Group: CommandGroup,
  Item: CommandItem,
};
