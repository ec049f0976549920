import { merge_classes } from './merge-classes.ts';

/** "self" is the nearest `group`, the others the nearest `group/widget`, `group/cell` or `group/chip`. */
export type HoverRevealGroup = 'self' | 'widget' | 'cell' | 'chip';

export type HoverRevealOptions = {
  group?: HoverRevealGroup;
  /** Also while the group has visible focus somewhere. */
  focusWithin?: boolean;
  focusVisible?: boolean;
  /** Positioned over its container; implies `pointerEvents`. */
  overlay?: boolean;
  /** Also while it contains an open menu. */
  whileOpen?: boolean;
  whileSelfOpen?: boolean;
  whileFocusInside?: boolean;
  /** Also while the group carries `data-selected`. */
  whileSelected?: boolean;
  transition?: boolean;
  /** Ignores the pointer while hidden. */
  pointerEvents?: boolean;
  /** Stays hidden on devices without hover, where other controls always show. */
  inerte_sans_survol?: boolean;
};

type GroupConditions = Record<'hover' | 'focus' | 'selected', string>;

const GROUP_CONDITIONS: Record<HoverRevealGroup, GroupConditions> = {
  self: {
    hover: 'group-hover:revealed',
    focus: 'group-focus-visible:revealed group-has-focus-visible:revealed',
    selected: 'group-data-[selected=true]:revealed',
  },
  widget: {
    hover: 'group-hover/widget:revealed',
    focus: 'group-focus-visible/widget:revealed group-has-focus-visible/widget:revealed',
    selected: 'group-data-[selected=true]/widget:revealed',
  },
  cell: {
    hover: 'group-hover/cell:revealed',
    focus: 'group-focus-visible/cell:revealed group-has-focus-visible/cell:revealed',
    selected: 'group-data-[selected=true]/cell:revealed',
  },
  chip: {
    hover: 'group-hover/chip:revealed',
    focus: 'group-focus-visible/chip:revealed group-has-focus-visible/chip:revealed',
    selected: 'group-data-[selected=true]/chip:revealed',
  },
};

/**
 * A secondary control that shows only while its group is used. The stylesheet shows it on devices without hover.
 * `--reveal` rather than a plain opacity, so that a disabled button can be dimmed and still stay hidden.
 */
export function hover_reveal_classes({
  group = 'self',
  focusWithin = true,
  focusVisible = true,
  overlay = false,
  whileOpen = false,
  whileSelfOpen = false,
  whileFocusInside = false,
  whileSelected = false,
  transition = true,
  pointerEvents = false,
  inerte_sans_survol = false,
}: HoverRevealOptions = {}): string {
  const conditions = GROUP_CONDITIONS[group];
  return merge_classes(
    'hover-reveal opacity-(--reveal) [--reveal:0]',
    inerte_sans_survol && 'hover-reveal-inerte',
    overlay && 'absolute',
    transition && 'transition-opacity duration-fast',
    (pointerEvents || overlay) && 'pointer-events-none',
    conditions.hover,
    focusWithin && conditions.focus,
    focusVisible && 'focus-visible:revealed',
    whileOpen && 'has-data-[state=open]:revealed has-[[aria-haspopup][aria-expanded=true]]:revealed',
    whileSelfOpen && 'data-[state=open]:revealed aria-expanded:revealed',
    whileFocusInside && 'has-focus-visible:revealed',
    whileSelected && conditions.selected,
  );
}
