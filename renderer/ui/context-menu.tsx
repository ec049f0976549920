/*
 * Builds a right-click menu from the Radix parts, with the classes from menu-classes.ts. The
 * trigger takes over its child, the content goes through a portal, and the panel inside passes the
 * caller's ref through useOpenPanel together with remember_focus. Caller props come after the
 * defaults and can replace them, except for class names, which are merged.
 */
import { ContextMenu as ContextMenuPrimitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import {
  MENU_COLLISION_PADDING,
  MENU_ITEM_CLASSES,
  MENU_ITEM_DISABLED_CLASSES,
  MENU_SEPARATOR_CLASSES,
  MENU_SURFACE_CLASSES,
} from './menu-classes.ts';
import { merge_classes } from './merge-classes.ts';
import { remember_focus } from './overlay-focus.ts';
import { useOpenPanel } from './overlay-panel.ts';

/** The child is the area that opens the menu on a right click. */
function ContextMenuTrigger(props: Omit<ComponentProps<typeof ContextMenuPrimitive.Trigger>, 'asChild'>) {
  // Radix merges its handlers into the child instead of rendering an element of its own, so there
  // must be exactly one child, and it must accept props and a ref.
  return <ContextMenuPrimitive.Trigger asChild {...props} />;
}

type ContextMenuContentProps = ComponentProps<typeof ContextMenuPrimitive.Content>;

function ContextMenuContent(props: ContextMenuContentProps) {
  return (
    <ContextMenuPrimitive.Portal>
      <ContextMenuPanel {...props} />
    </ContextMenuPrimitive.Portal>
  );
}

/**
 * Must stay a component of its own: the portal doesn't mount its children for a closed menu, so
 * the hook starts with an opening and not with the page.
 */
function ContextMenuPanel({ ref, className, ...props }: ContextMenuContentProps) {
  const panel = useOpenPanel(ref, remember_focus);
  return (
    <ContextMenuPrimitive.Content
      ref={panel}
      data-slot="content"
      collisionPadding={MENU_COLLISION_PADDING}
      {...props}
      className={merge_classes(
        MENU_SURFACE_CLASSES,
        'max-h-(--radix-context-menu-content-available-height) min-w-[176px] max-w-[min(30rem,var(--radix-context-menu-content-available-width))] overflow-y-auto overscroll-contain text-small text-text-primary',
        className,
      )}
    />
  );
}

function ContextMenuItem({ className, ...props }: ComponentProps<typeof ContextMenuPrimitive.Item>) {
  return (
    <ContextMenuPrimitive.Item
      data-slot="item"
      {...props}
      className={merge_classes(MENU_ITEM_CLASSES, MENU_ITEM_DISABLED_CLASSES, className)}
    />
  );
}

function ContextMenuSeparator({ className, ...props }: ComponentProps<typeof ContextMenuPrimitive.Separator>) {
  return (
    <ContextMenuPrimitive.Separator
      data-slot="separator"
      {...props}
      className={merge_classes(MENU_SEPARATOR_CLASSES, className)}
    />
  );
}

/** The menu of an area, opened at the pointer by a right click. */
export const ContextMenu = {
  Root: ContextMenuPrimitive.Root,
  Trigger: ContextMenuTrigger,
  Content: ContextMenuContent,
  Item: ContextMenuItem,
  Separator: ContextMenuSeparator,
};
