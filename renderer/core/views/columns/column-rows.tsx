/*
 * Renders the rows of a columns panel: single columns, blocks with their members, and the grips,
 * switches and menus on them. The components hold no state of their own; they read the shared
 * `Panel` and call back into it to change visibility, collapse, pinning or the item picked up.
 * Grips, menus and the member rows of a block come in as nodes from the caller, which therefore
 * decides what a row can do.
 */
import { type ComponentProps, type KeyboardEvent, type PointerEvent, type ReactNode, useId } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { EditableTitle, type EditableTitleProps } from '#renderer/ui/editable-title.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { GRIP_PLACEHOLDER_CLASS, ReorderGrip } from '#renderer/ui/reorder-grip.tsx';
import { Switch } from '#renderer/ui/switch.tsx';
import { BLOCK_ID_PREFIX, layout_item_id } from '../model/column-layout.ts';
import type { LayoutDropPosition } from '../model/column-moves.ts';
import { column_icon } from '../model/field-families.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { is_one_of } from '../model/unknown-values.ts';
import { type BlockEntry, entry_label, is_locked_column } from './column-catalogue.ts';
import type { PinState } from './panel-props.ts';
import type { Panel } from './panel-state.ts';

/**
 * The check in `ColumnGrip` and the `ArrowKey` type both come from this list, so a key added here
 * also reaches the `onArrow` handlers.
 */
const ARROW_KEYS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'] as const;
export type ArrowKey = (typeof ARROW_KEYS)[number];

/** How a row looks during a pointer drag: as the dragged one, or as the place where it would land. */
export type DragLook = { dragged?: boolean; dropZone?: LayoutDropPosition };

const ROW_CLASSES =
  'group flex min-h-[max(var(--row-h),26px)] items-center gap-2 rounded-sm px-1 text-small hover:bg-text-primary/8';
const GLYPH_CLASSES = 'size-[14px] shrink-0 text-text-secondary';
/**
 * Repeats its background for the hover state, because `ROW_CLASSES` would otherwise tint the
 * target while the pointer is over it.
 */
const DROP_ONTO_CLASSES = 'bg-accent-subtle ring-1 ring-accent ring-inset hover:bg-accent-subtle';
/**
 * The line is an absolutely placed pseudo-element, so showing it moves no row, and it takes no
 * pointer events from the row beneath.
 */
const DROP_LINE_CLASSES =
  'relative after:pointer-events-none after:absolute after:inset-x-0 after:h-0.5 after:bg-accent';

/** Keeps a focused control clear of the sticky header and footer. */
const SCROLL_MARGIN_CLASSES = '[&_button]:scroll-my-7';

/**
 * Leaves out the `center` look, which callers add themselves: a block highlights its title line
 * only, while the opacity and the lines apply to the whole block.
 */
function drag_classes({ dragged, dropZone }: DragLook): string {
  return merge_classes(
    dragged && 'opacity-50',
    dropZone === 'before' && `${DROP_LINE_CLASSES} after:-top-px`,
    dropZone === 'after' && `${DROP_LINE_CLASSES} after:-bottom-px`,
  );
}

/**
 * A `blockName` makes the row a member of a block: the row is indented and its switch is named
 * after both column and block, so `switchName` then has no effect.
 */
type ColumnRowProps = DragLook & {
  panel: Panel;
  column: FieldDescriptor;
  /** The name of the block that holds the column. */
  blockName?: string;
  /** The switch's name outside a block; the label by default. */
  switchName?: string;
  hint?: string;
  /**
   * A falsy value leaves a placeholder in the grip's place.
   */
  grip: ReactNode;
  menu: ReactNode;
};

export function ColumnRow(props: ColumnRowProps) {
  const { panel, column, blockName, hint } = props;
  const t = useTranslate();
  const name = column.label;
  const is_locked = is_locked_column(column, panel.identityKey);
  // A locked column counts as shown whatever `isVisible` says, and its switch is disabled, so it
  // can't be turned off here.
  const is_shown = is_locked || panel.isVisible(column);
  const Glyph = column_icon(column);

  function toggle(on: boolean) {
    panel.onToggleVisible(column, on);
    const text = on
      ? 'core.columns_menu_grouping.column_shown_named'
      : 'core.columns_menu_grouping.column_hidden_named';
    panel.announce(t(text, { name }));
  }

  return (
    <div
      data-column-key={column.key}
      data-drop-zone={props.dropZone}
      className={merge_classes(
        ROW_CLASSES,
        SCROLL_MARGIN_CLASSES,
        blockName !== undefined && 'ps-5',
        drag_classes(props),
        props.dropZone === 'center' && DROP_ONTO_CLASSES,
      )}
    >
      {props.grip || <span className={GRIP_PLACEHOLDER_CLASS} />}
      <Glyph className={GLYPH_CLASSES} />
      <span
        title={name}
        className={merge_classes(
          'min-w-0 flex-1 truncate',
          column.key === panel.identityKey && 'font-medium',
          !is_shown && 'text-text-secondary',
        )}
      >
        {name}
      </span>
      {panel.pinOf(column)?.frozen && <Icon.Pin className="size-3 shrink-0 text-accent" />}
      {hint && <span className="shrink-0 text-meta text-text-secondary">{hint}</span>}
      <Switch.Root
        size="sm"
        checked={is_shown}
        disabled={panel.read_only || is_locked}
        onCheckedChange={toggle}
        aria-label={
          blockName === undefined
            ? (props.switchName ?? name)
            : t('core.columns_menu_grouping.in_group_named', { name, family: blockName })
        }
      />
      <MenuPlace panel={panel}>{props.menu}</MenuPlace>
    </div>
  );
}

type ColumnBlockProps = DragLook & {
  panel: Panel;
  /** Holds only the members that match the search. */
  entry: BlockEntry;
  icon: GlyphComponent;
  /** Makes the name editable. */
  title?: Partial<EditableTitleProps>;
  grip: ReactNode;
  menu: ReactNode;
  /**
   * The members' rows, mounted only while the block is expanded.
   */
  children: ReactNode;
};

/** Every member of a block, also those that the search leaves out. */
export function all_members(panel: Panel, entry: BlockEntry): readonly FieldDescriptor[] {
  // Found by layout id and not by identity, since a search replaces a block with a copy that has
  // fewer members. If no row has the id, the members of the entry itself are used.
  const whole = panel.allRows.find((found) => layout_item_id(found) === layout_item_id(entry));
  return whole && whole.kind !== 'column' ? whole.members : entry.members;
}

/** A folder or a group: its title line above its members' rows. */
export function ColumnBlock(props: ColumnBlockProps) {
  const { panel, entry, icon: Glyph } = props;
  const t = useTranslate();
  const id = layout_item_id(entry);
  const name = entry_label(entry);
  // The count and the block's switch work on the complete list, so switching a block during a
  // search also changes members that the search leaves out.
  const members = all_members(panel, entry);
  const count = members.length;
  // A search opens every block and disables the chevron button, while the stored state stays as it
  // was and applies again afterwards. An id without an entry in `collapsed` counts as expanded.
  // The button passes `is_expanded` as the new collapsed value, which is what makes it a toggle.
  const is_expanded = panel.is_searching || !panel.collapsed[id];
  const Chevron = is_expanded ? Icon.ChevronDown : Icon.ChevronRight;
  const count_text =
    count === 1 ? 'core.columns_menu_grouping.folder_count_one' : 'core.columns_menu_grouping.folder_count_other';

  // Padding, not a margin: a drop between two rows must not count as a drop outside the list.
  return (
    <div data-column-key={id} data-drop-zone={props.dropZone} className={merge_classes('py-0.5', drag_classes(props))}>
      <div className="rounded-md bg-surface-raised">
        <div
          className={merge_classes(
            ROW_CLASSES,
            SCROLL_MARGIN_CLASSES,
            props.dropZone === 'center' && DROP_ONTO_CLASSES,
          )}
        >
          {props.grip || <span className={GRIP_PLACEHOLDER_CLASS} />}
          <Glyph className={GLYPH_CLASSES} />
          <div className="flex min-w-0 flex-1 items-center gap-2">
            <span className="flex min-w-0 font-medium">
              <EditableTitle value={name} truncate hoverTone="neutral" slot="column-block-name" {...props.title} />
            </span>
            <span className="sr-only">{t(count_text, { count })}</span>
            <span aria-hidden="true" className="text-meta text-text-secondary tabular-nums">
              {count}
            </span>
            <button
              type="button"
              aria-label={t('core.columns_menu_grouping.group_named', { name })}
              aria-expanded={is_expanded}
              disabled={panel.is_searching}
              onClick={() => panel.set_block_collapsed(id, is_expanded)}
              className={icon_button_classes({ sm: true, quiet: true })}
            >
              <Chevron />
            </button>
          </div>
          {panel.onToggleVisibleMany && <BlockSwitch panel={panel} name={name} members={members} />}
          <MenuPlace panel={panel}>{props.menu}</MenuPlace>
        </div>
        {is_expanded && props.children}
      </div>
    </div>
  );
}

type BlockSwitchProps = { panel: Panel; name: string; members: readonly FieldDescriptor[] };

/**
 * One switch for all members of a block. It is rendered only when the panel has
 * `onToggleVisibleMany`.
 */
function BlockSwitch({ panel, name, members }: BlockSwitchProps) {
  const t = useTranslate();
  // Ties the switch to the hidden count text: `aria-describedby` may refer to a hidden element, so
  // the description is available without taking up space.
  const state_id = useId();
  // Locked members are kept out of the toggle. If no others remain, the switch is disabled.
  const hideable = members.filter((column) => !is_locked_column(column, panel.identityKey));
  const total = members.length;
  // Locked members count as shown. With 5 members, one of them locked and 2 of the others hidden,
  // this gives 5 - 2 = 3, so `checked` is false and `mixed` is true.
  const shown = total - hideable.filter((column) => !panel.isVisible(column)).length;
  const state_text =
    total === 1 ? 'core.columns_menu_grouping.block_state_one' : 'core.columns_menu_grouping.block_state_other';

  function toggle(on: boolean) {
    // All members that can change go in one call, including those already in the wanted state.
    panel.onToggleVisibleMany?.(hideable, on);
    const text = on ? 'core.columns_menu_grouping.block_shown_named' : 'core.columns_menu_grouping.block_hidden_named';
    panel.announce(t(text, { name }));
  }

  return (
    <>
      <span id={state_id} hidden>
        {t(state_text, { shown, total })}
      </span>
      <Switch.Root
        size="sm"
        checked={shown === total}
        mixed={shown > 0}
        disabled={panel.read_only || hideable.length === 0}
        onCheckedChange={toggle}
        aria-label={name}
        aria-describedby={state_id}
      />
    </>
  );
}

/** An empty box stands in for a missing menu, so that the switches stay aligned. */
function MenuPlace({ panel, children }: { panel: Panel; children: ReactNode }) {
  // A read-only panel drops the menus altogether: `false` renders nothing, so no box is left
  // either.
  return !panel.read_only && <span className="flex w-(--ibtn-sm-size) shrink-0">{children}</span>;
}

type ColumnGripProps = Pick<ComponentProps<'button'>, 'disabled'> & {
  panel: Panel;
  /**
   * Compared with `panel.grabbed` to tell whether this item is the one picked up.
   */
  id: string;
  label?: string;
  onPointerDown: (event: PointerEvent<HTMLElement>) => void;
  /** Called only while this item is picked up with the keyboard. */
  onArrow: (key: ArrowKey) => void;
};

/** Space picks the item up and puts it down; Escape lets go of it without undoing its moves. */
export function ColumnGrip({ panel, id, label, disabled, onPointerDown, onArrow }: ColumnGripProps) {
  const t = useTranslate();
  const is_grabbed = panel.grabbed === id;
  // The id alone tells a block from a column, so the caller needn't say which wording applies.
  const texts = id.startsWith(BLOCK_ID_PREFIX) ? GROUP_GRAB_TEXTS : COLUMN_GRAB_TEXTS;

  // Handles the keyboard side of reordering. The grip only tracks whether its item is held and
  // passes the arrows on; the caller carries out the move.
  function handle_key(event: KeyboardEvent) {
    if (event.key === ' ') {
      // `grabbed` takes a single id, so Space on another grip hands the hold over to that item.
      panel.set_grabbed(is_grabbed ? null : id);
      panel.announce(t(is_grabbed ? texts.done : texts.start));
    } else if (event.key === 'Escape' && panel.grabbed !== null) {
      // Escape works from any grip while something is held, not just from the grip of the held
      // item.
      panel.set_grabbed(null);
      panel.announce(t('core.columns_menu_grouping.drag_cancelled'));
    } else if (is_grabbed && is_one_of(ARROW_KEYS, event.key)) {
      onArrow(event.key);
    } else {
      // Other keys, and arrows while this item isn't held, skip `preventDefault` below, so that
      // Tab and scrolling still work.
      return;
    }
    // Without this, the arrows would scroll the list while they move the item.
    event.preventDefault();
  }

  // `data-captures-escape` needs undefined when the item isn't held, because React writes a false
  // `data-` attribute out as the text "false".
  return (
    <ReorderGrip
      data-slot="column-grip"
      data-captures-escape={is_grabbed || undefined}
      aria-label={label ?? t('core.columns_menu_grouping.drag_handle')}
      aria-pressed={is_grabbed}
      disabled={disabled}
      onPointerDown={onPointerDown}
      onKeyDown={handle_key}
      className="disabled:cursor-not-allowed disabled:opacity-60"
    />
  );
}

/**
 * Needs the same `start` and `done` entries as `GROUP_GRAB_TEXTS`, since `handle_key` reads
 * whichever table was chosen.
 */
const COLUMN_GRAB_TEXTS = {
  start: 'core.columns_menu_grouping.drag_start',
  done: 'core.columns_menu_grouping.drag_done',
} as const;

const GROUP_GRAB_TEXTS = {
  start: 'core.columns_menu_grouping.group_drag_start',
  done: 'core.columns_menu_grouping.group_drag_done',
} as const;

type ColumnRowActionsMenuProps = { panel: Panel; id: string; name: string; children: ReactNode };

/**
 * Depends on no props, so it is built once, when the module loads.
 */
const ACTIONS_BUTTON_CLASSES = merge_classes(
  icon_button_classes({ sm: true, quiet: true }),
  hover_reveal_classes({ whileSelfOpen: true }),
);

export function ColumnRowActionsMenu({ panel, id, name, children }: ColumnRowActionsMenuProps) {
  const t = useTranslate();
  // The panel hears of openings through `on_menu_open`, as the handler ignores `open` being false.
  // Closing reaches it through `onCloseAutoFocus`, the moment at which the menu would return the
  // focus, so `on_menu_closed` can have a say in where it goes.
  return (
    <DropdownMenu.Root onOpenChange={(open) => open && panel.on_menu_open()}>
      <DropdownMenu.Trigger
        data-row-id={id}
        aria-label={t('core.columns_menu_grouping.actions_named', { name })}
        className={ACTIONS_BUTTON_CLASSES}
      >
        <Icon.Dots />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end" onCloseAutoFocus={panel.on_menu_closed}>
        {children}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/**
 * The text names the action and not the state: a frozen item offers to unpin.
 */
export function PinMenuItem({ panel, id, pin }: { panel: Panel; id: string; pin: PinState }) {
  const t = useTranslate();
  return (
    <DropdownMenu.Item
      onSelect={() => {
        // Comes before the toggle, so that the panel already has the row's id when the pin state
        // changes.
        panel.focus_actions(id);
        pin.toggle();
      }}
    >
      <Icon.Pin className={GLYPH_CLASSES} />
      {t(pin.frozen ? 'core.columns_menu_grouping.unpin' : 'core.columns_menu_grouping.pin')}
    </DropdownMenu.Item>
  );
}
