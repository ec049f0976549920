/*
 * Dresses the Radix dropdown menu in the application's classes and adds a search field, switch
 * items, described choices and a sticky header. Most parts are thin wrappers that set a data-slot,
 * merge the caller's classes after their own and pass the rest through. The panels of the menu and
 * of its submenus do more: they hand their children to useSearchableMenu and render the content
 * and role it gives back. The root decides whether the menu is modal from the overlay around it.
 */
import { DropdownMenu as MenuPrimitive } from 'radix-ui';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Icon } from './icons/icon.tsx';
import {
  MENU_COLLISION_PADDING,
  MENU_CONTENT_SCROLL_CLASSES,
  MENU_ITEM_CLASSES,
  MENU_ITEM_DISABLED_CLASSES,
  MENU_SEPARATOR_CLASSES,
  MENU_SURFACE_CLASSES,
} from './menu-classes.ts';
import { AboveMenuSearch, MenuSearch, useSearchableMenu } from './menu-search.tsx';
import { merge_classes } from './merge-classes.ts';
import { ROW_PANEL_BLEED_CLASSES, useInsideOverlayFrame } from './overlay-frame.tsx';
import { name_after_trigger, useOpenPanel } from './overlay-panel.ts';
import { sticky_header_classes } from './sticky-classes.ts';
import { SWITCH_THUMB_CLASSES, SWITCH_TRACK_CLASSES } from './switch-classes.ts';

/** Non-modal inside an overlay, unless `modal` is set. */
function MenuRoot({ modal, ...props }: ComponentProps<typeof MenuPrimitive.Root>) {
  const inside_overlay = useInsideOverlayFrame();
  // Only null or undefined falls back to the surroundings, so an explicit false stays false on a
  // page and an explicit true stays true inside an overlay.
  return <MenuPrimitive.Root modal={modal ?? !inside_overlay} {...props} />;
}

/** Longer labels wrap. */
const MENU_WIDTH_CLASSES = 'min-w-(--menu-width) max-w-[min(30rem,var(--radix-dropdown-menu-content-available-width))]';

type MenuContentProps = ComponentProps<typeof MenuPrimitive.Content>;

/**
 * Split from the panel so that the panel's hooks sit below the portal: they run when the menu
 * opens and are torn down when it closes. Calling them here would tie them to the life of the
 * closed menu.
 */
function MenuContent(props: MenuContentProps) {
  return (
    <MenuPrimitive.Portal>
      <MenuPanel {...props} />
    </MenuPrimitive.Portal>
  );
}

/** Mounted only while the menu is open. */
function MenuPanel({ ref, sideOffset = 4, className, children, ...props }: MenuContentProps) {
  // The caller's ref passes through the hook, and the one it returns goes on the element. Putting
  // the caller's ref there directly would leave the hook without its panel.
  const panel = useOpenPanel(ref, name_after_trigger);
  // The content replaces the children and must be what is rendered. The role is spread before the
  // caller's props, which can therefore override it.
  const { panel_role, content } = useSearchableMenu(children);
  return (
    <MenuPrimitive.Content
      ref={panel}
      data-slot="content"
      sideOffset={sideOffset}
      collisionPadding={MENU_COLLISION_PADDING}
      {...panel_role}
      {...props}
      className={merge_classes(
        MENU_SURFACE_CLASSES,
        MENU_WIDTH_CLASSES,
        'text-small text-text-primary',
        MENU_CONTENT_SCROLL_CLASSES,
        ROW_PANEL_BLEED_CLASSES.coupure,
        className,
      )}
    >
      {content}
    </MenuPrimitive.Content>
  );
}

/**
 * The data-slot comes before the spread, so a caller may rename it; className is taken out first,
 * so that it adds to the base classes instead of replacing them.
 */
function MenuItem({ className, ...props }: ComponentProps<typeof MenuPrimitive.Item>) {
  return (
    <MenuPrimitive.Item
      data-slot="item"
      {...props}
      className={merge_classes(MENU_ITEM_CLASSES, MENU_ITEM_DISABLED_CLASSES, className)}
    />
  );
}

/**
 * The end padding keeps the label clear of the tick: at Tailwind's default spacing, pe-6 is 24px,
 * the 8px offset of the indicator plus its 16px icon.
 */
function MenuCheckboxItem({ className, ...props }: ComponentProps<typeof MenuPrimitive.CheckboxItem>) {
  return (
    <MenuPrimitive.CheckboxItem
      data-slot="checkbox-item"
      {...props}
      className={merge_classes(MENU_ITEM_CLASSES, MENU_ITEM_DISABLED_CLASSES, 'ps-2 pe-6', className)}
    />
  );
}

/**
 * Behaves as a checkbox item that shows a switch. The group class lets the switch follow the
 * item's checked state. Radix closes the menu on a choice unless the caller's onSelect prevents
 * the default.
 */
function MenuSwitchItem({ className, children, ...props }: ComponentProps<typeof MenuPrimitive.CheckboxItem>) {
  return (
    <MenuPrimitive.CheckboxItem
      data-slot="switch-item"
      {...props}
      className={merge_classes('group/switch-item', MENU_ITEM_CLASSES, MENU_ITEM_DISABLED_CLASSES, className)}
    >
      {children}
      <MenuSwitchVisual />
    </MenuPrimitive.CheckboxItem>
  );
}

/** Decorative: the item itself is the control. */
function MenuSwitchVisual() {
  // Holds no state: both the track colour and the thumb position come from data-state on the
  // enclosing item, so it stays in the off position outside a switch-item group.
  return (
    <span
      data-slot="switch-visual"
      aria-hidden="true"
      className={merge_classes(
        SWITCH_TRACK_CLASSES.sm,
        'ms-auto group-data-[state=checked]/switch-item:border-accent group-data-[state=checked]/switch-item:bg-accent',
      )}
    >
      <span
        className={merge_classes(
          SWITCH_THUMB_CLASSES.sm,
          'group-data-[state=checked]/switch-item:translate-x-(--switch-travel-sm)',
        )}
      />
    </span>
  );
}

type MenuRadioItemProps = ComponentProps<typeof MenuPrimitive.RadioItem> & { description?: ReactNode };

/**
 * With a description, the name and the description are given separate ids, so that a screen reader
 * does not read both as one long name.
 */
function MenuRadioItem({ description, className, children, ...props }: MenuRadioItemProps) {
  const label_id = useId();
  const description_id = useId();
  const classes = merge_classes(MENU_ITEM_CLASSES, 'ps-2 pe-6', description && 'py-1', className);
  // A plain item needs no ids: its own text names it.
  if (!description) {
    return (
      <MenuPrimitive.RadioItem data-slot="radio-item" {...props} className={classes}>
        {children}
      </MenuPrimitive.RadioItem>
    );
  }

  // aria-labelledby wins over aria-label. When the caller gives only an aria-label, the attribute
  // must therefore stay undefined, or the visible label would take over the name. A caller's
  // aria-describedby is kept and joined with the description's id.
  const named_by_caller = props['aria-label'] || props['aria-labelledby'];
  return (
    <MenuPrimitive.RadioItem
      data-slot="radio-item"
      {...props}
      aria-labelledby={named_by_caller ? props['aria-labelledby'] : label_id}
      aria-describedby={[props['aria-describedby'], description_id].filter(Boolean).join(' ')}
      className={classes}
    >
      <span className="flex min-w-0 flex-col">
        <span id={label_id} data-slot="radio-item-label">
          {children}
        </span>
        <span id={description_id} data-slot="radio-item-description" className="text-meta text-text-secondary">
          {description}
        </span>
      </span>
    </MenuPrimitive.RadioItem>
  );
}

type MenuItemIndicatorProps = ComponentProps<typeof MenuPrimitive.ItemIndicator> & {
  /** Stays in the flow instead of being positioned at the item's end. */
  inline?: boolean;
};

/** The mark of a chosen item: a tick unless the caller gives another. */
function MenuItemIndicator({ inline = false, className, children, ...props }: MenuItemIndicatorProps) {
  // Radix renders it only while the enclosing checkbox or radio item is checked. By default it is
  // positioned in the end padding those items reserve; inline drops that position. The tick
  // replaces only null or undefined children.
  return (
    <MenuPrimitive.ItemIndicator
      data-slot="item-indicator"
      {...props}
      className={merge_classes(
        'inline-flex items-center text-accent',
        !inline && 'absolute end-2 top-1/2 -translate-y-1/2',
        className,
      )}
    >
      {children ?? <Icon.Check className="size-4" />}
    </MenuPrimitive.ItemIndicator>
  );
}

/**
 * A heading among the items: the arrow keys pass over it, and with no sticky class it scrolls away
 * with them, unlike the header.
 */
function MenuLabel({ className, ...props }: ComponentProps<typeof MenuPrimitive.Label>) {
  return (
    <MenuPrimitive.Label
      data-slot="label"
      {...props}
      className={merge_classes(
        'flex min-h-(--row-h) items-center px-2 text-meta tracking-wide text-text-secondary uppercase',
        className,
      )}
    />
  );
}

type MenuHeaderProps = { actions?: ReactNode; className?: string; children?: ReactNode };

/** A title that stays at the top of the menu, with its actions at the end. */
function MenuHeader({ actions, className, children }: MenuHeaderProps) {
  // Wrapped so that the header takes its place over the search field and both remain in view while
  // the items scroll.
  return (
    <AboveMenuSearch>
      <div data-slot="menu-header" className={merge_classes(sticky_header_classes('menu'), className)}>
        <span data-slot="menu-header-title" className="min-w-0 wrap-break-word">
          {children}
        </span>
        {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
      </div>
    </AboveMenuSearch>
  );
}

function MenuSeparator({ className, ...props }: ComponentProps<typeof MenuPrimitive.Separator>) {
  return (
    <MenuPrimitive.Separator
      data-slot="separator"
      {...props}
      className={merge_classes(MENU_SEPARATOR_CLASSES, className)}
    />
  );
}

/** Ends with an arrow; stays highlighted while its submenu is open. */
function MenuSubTrigger({ className, children, ...props }: ComponentProps<typeof MenuPrimitive.SubTrigger>) {
  // Radix sets data-state to open on the trigger while the submenu shows, which keeps it tinted
  // after the focus has moved into the submenu.
  return (
    <MenuPrimitive.SubTrigger
      data-slot="sub-trigger"
      {...props}
      className={merge_classes(MENU_ITEM_CLASSES, 'data-[state=open]:bg-accent-subtle', className)}
    >
      {children}
      <Icon.ChevronRight className="ms-auto size-[14px] text-text-secondary" />
    </MenuPrimitive.SubTrigger>
  );
}

type MenuSubContentProps = ComponentProps<typeof MenuPrimitive.SubContent>;

function MenuSubContent({ sideOffset = 4, className, children, ...props }: MenuSubContentProps) {
  // A submenu can have its own search field, separate from that of its parent. The hook is called
  // above the portal here, so it lives as long as the parent panel and not just for one opening of
  // the submenu.
  const { panel_role, content } = useSearchableMenu(children);
  return (
    <MenuPrimitive.Portal>
      <MenuPrimitive.SubContent
        data-slot="sub-content"
        sideOffset={sideOffset}
        collisionPadding={MENU_COLLISION_PADDING}
        {...panel_role}
        {...props}
        className={merge_classes(MENU_SURFACE_CLASSES, MENU_WIDTH_CLASSES, MENU_CONTENT_SCROLL_CLASSES, className)}
      >
        {content}
      </MenuPrimitive.SubContent>
    </MenuPrimitive.Portal>
  );
}

/** The menu of a button: actions, toggles, single choices, submenus, with a search field when it is long. */
export const DropdownMenu = {
  Root: MenuRoot,
  Trigger: MenuPrimitive.Trigger,
  Content: MenuContent,
  Search: MenuSearch,
  Item: MenuItem,
  CheckboxItem: MenuCheckboxItem,
  SwitchItem: MenuSwitchItem,
  RadioGroup: MenuPrimitive.RadioGroup,
  RadioItem: MenuRadioItem,
  ItemIndicator: MenuItemIndicator,
  Label: MenuLabel,
  Header: MenuHeader,
  Separator: MenuSeparator,
  Group: MenuPrimitive.Group,
  Sub: MenuPrimitive.Sub,
  SubTrigger: MenuSubTrigger,
  SubContent: MenuSubContent,
};
