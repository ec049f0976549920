/** The floating panel of menus and submenus. */
export const MENU_SURFACE_CLASSES =
  'z-popover rounded-md border border-border-strong bg-surface-elevated p-1 shadow-md outline-none';

/**
 * A menu scrolls when it reaches the window's edge, without scrolling the page behind it. The padding keeps an item
 * reached by keyboard from hiding under a sticky header or search field.
 */
export const MENU_CONTENT_SCROLL_CLASSES =
  'max-h-(--radix-dropdown-menu-content-available-height) scroll-pt-[calc(var(--row-h)+16px)] overflow-y-auto overscroll-contain has-data-[slot=menu-header]:has-data-[slot=menu-search]:scroll-pt-[calc(2*var(--row-h)+16px)]';

/** Between a menu and the edge of the window. */
export const MENU_COLLISION_PADDING = 4;

/** The highlight is the sign of focus: menu items have no outline. */
export const MENU_ITEM_CLASSES =
  'relative flex min-h-(--row-h) cursor-default select-none items-center gap-2 rounded-sm px-2 text-small transition-colors duration-fast data-highlighted:bg-accent-subtle';

export const MENU_ITEM_DISABLED_CLASSES =
  'data-disabled:cursor-not-allowed data-disabled:text-text-secondary data-disabled:opacity-60';

export const MENU_SEPARATOR_CLASSES = 'my-1 h-px bg-border-subtle';
