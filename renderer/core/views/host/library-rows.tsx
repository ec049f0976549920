/*
 * Provides the rows, separators and error notes of the views popover, styled like those of a menu.
 * LibraryRow is the base: it passes its button attributes through, which lets SubmenuRow use it as
 * the trigger of a dropdown. The trigger's state then comes back as an attribute on the button and
 * keeps the row highlighted while its menu is open.
 */
import type { ComponentProps, ReactNode } from 'react';
import { DISABLED_CLASSES } from '#renderer/ui/disabled-classes.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { MENU_ITEM_CLASSES, MENU_SEPARATOR_CLASSES } from '#renderer/ui/menu-classes.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { MENU_GLYPH_CLASSES } from './toolbar-menus.tsx';

// The views popover holds a form, so it cannot be a menu: its rows are buttons that look like menu items.

export const LIBRARY_NOTE_CLASSES = 'px-2 py-1 text-meta text-text-secondary';

/**
 * The hover colour is limited to enabled rows, so that a disabled one does not look as if it could
 * be clicked.
 */
const ROW_CLASSES = merge_classes(
  MENU_ITEM_CLASSES,
  DISABLED_CLASSES,
  'w-full text-start -outline-offset-2 enabled:hover:bg-accent-subtle data-[state=open]:bg-accent-subtle',
);

type LibraryRowProps = ComponentProps<'button'> & {
  glyph: GlyphComponent;
  destructive?: boolean;
  trailing?: ReactNode;
};

/**
 * The remaining attributes have to reach the button, or a row used as a trigger would not open its
 * menu. A className among them is replaced by the row's own, so it has no effect; destructive is
 * the way to change the colour.
 */
export function LibraryRow({ glyph: Glyph, destructive, trailing, children, ...attributes }: LibraryRowProps) {
  return (
    <button type="button" {...attributes} className={merge_classes(ROW_CLASSES, destructive && 'text-error')}>
      <Glyph className={merge_classes(MENU_GLYPH_CLASSES, destructive && 'text-error')} />
      <span className="min-w-0 flex-1 truncate">{children}</span>
      {trailing}
    </button>
  );
}

type SubmenuRowProps = {
  glyph: GlyphComponent;
  label: string;
  title?: string;
  /** A second line under the label. */
  note?: string;
  /** The current value, shown at the end of the row. */
  value?: ReactNode;
  children: ReactNode;
};

/**
 * The row sits in a popover and not in a menu, so it has no parent menu to attach a submenu to. It
 * opens a separate DropdownMenu.Root instead, placed to the right to look like a submenu.
 */
export function SubmenuRow({ glyph, label, title, note, value, children }: SubmenuRowProps) {
  const trailing = (
    <>
      {value && <span className="flex shrink-0 items-center gap-1 text-text-secondary">{value}</span>}
      <Icon.ChevronRight className="size-[14px] shrink-0 text-text-secondary" />
    </>
  );
  // The note goes inside the row's truncated span, so it is a block of its own and restores normal
  // wrapping; otherwise a long note would be cut off on one line.
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <LibraryRow glyph={glyph} title={title} trailing={trailing}>
          {label}
          {note && <span className="block whitespace-normal pb-1 text-meta text-text-secondary">{note}</span>}
        </LibraryRow>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content side="right" align="start" sideOffset={8}>
        {children}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/**
 * Browsers draw a border on an hr by default, and border-0 removes it so that the shared separator
 * classes decide the look.
 */
export function LibrarySeparator() {
  return <hr className={merge_classes(MENU_SEPARATOR_CLASSES, 'border-0')} />;
}

export function LibraryError({ slot, children }: { slot: string; children: ReactNode }) {
  return (
    <InlineAlert tone="error" slot={slot} className="my-1 gap-2 px-2 py-1">
      {children}
    </InlineAlert>
  );
}
