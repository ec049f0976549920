/*
 * Builds the collapsible sections of the explorer and the keyboard-driven lists inside them. A
 * section renders its children only while it is open. A list fills a section with a tree in which
 * the focused row, the active tab's row or the first row is the one that Tab reaches. The
 * section's toggle and the rows find each other through the DOM, by the body's id, `role`,
 * `tabindex`, `data-slot` and `aria-expanded`, so those attributes are part of the behaviour and
 * not just markup.
 */
import { type FocusEvent, type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ExplorerMenuItem } from '#renderer/shell/state/types.ts';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

const ACTIVE_NAV_ITEM_CLASSES = 'bg-accent-subtle font-medium text-accent';
/** Opaque, so that the buttons laid over the end of a row can hide the text under them. */
const EXPLORER_ROW_HOVER_CLASS =
  'hover:bg-[color-mix(in_srgb,var(--color-text-primary)_8%,var(--color-surface-sidebar))]';

/** A row of the explorer or of the settings navigation. */
export function explorer_row_classes(active: boolean): string {
  return merge_classes(
    'flex min-h-(--row-h) cursor-default select-none items-center gap-2 rounded-sm px-2 text-small -outline-offset-2',
    active
      ? ACTIVE_NAV_ITEM_CLASSES
      : `bg-surface-sidebar text-text-secondary hover:text-text-primary ${EXPLORER_ROW_HOVER_CLASS}`,
  );
}

/** The one entry of a tree that Tab reaches; arrow keys lead to the others. */
const TREE_STOP_SELECTOR = '[role="treeitem"][tabindex="0"]';

/** With Alt, the arrows go through the tab's history. */
const is_plain_key = (event: KeyboardEvent) => !(event.altKey || event.ctrlKey || event.metaKey || event.shiftKey);

type ExplorerSectionProps = {
  label: string;
  wrapLabel?: boolean;
  /** When given, the caller holds the state. */
  open?: boolean;
  defaultOpen?: boolean;
  /**
   * Called with the wanted state at each toggle, whether or not the caller holds the state.
   */
  onOpenChange?: (open: boolean) => void;
  /**
   * Wins over `open` and over the section's own state. A toggle pressed meanwhile closes nothing
   * yet, but the own state becomes false and shows once the flag is gone.
   */
  forceOpen?: boolean;
  headerAction?: ReactNode;
  /**
   * Names the root, the toggle and the caret. The rows' ArrowLeft looks for a root called
   * `explorer-section`, so a list needs exactly that prefix.
   */
  slotPrefix: string;
  headerClassName?: string;
  className?: string;
  children?: ReactNode;
};

export function ExplorerSection({
  label,
  wrapLabel = false,
  open,
  defaultOpen = true,
  onOpenChange,
  forceOpen = false,
  headerAction,
  slotPrefix,
  headerClassName,
  className,
  children,
}: ExplorerSectionProps) {
  const body_id = useId();
  const [own_open, set_own_open] = useState(defaultOpen);
  // The flag comes first, then the caller's value, then the own state. With `??`, an `open` of
  // false from the caller still wins over an own state of true.
  const is_open = forceOpen || (open ?? own_open);

  function toggle() {
    // A caller that passes `open` must pass the new value back, or the section stays as it was.
    if (open === undefined) set_own_open(!is_open);
    onOpenChange?.(!is_open);
  }

  function move_by_key(event: KeyboardEvent) {
    if (!is_plain_key(event) || (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft')) return;
    event.preventDefault();
    // ArrowRight on a closed section compares false with false and opens it; ArrowLeft on an open
    // one compares true with true and closes it. ArrowRight on an open section goes on to the
    // tree's Tab stop, and ArrowLeft on a closed one does nothing.
    if (is_open === (event.key === 'ArrowLeft')) toggle();
    else if (is_open) document.getElementById(body_id)?.querySelector<HTMLElement>(TREE_STOP_SELECTOR)?.focus();
  }

  return (
    <div data-slot={slotPrefix} data-state={is_open ? 'open' : 'closed'} className={className}>
      <div className={merge_classes('flex min-h-(--row-h) items-center gap-1 pe-1', headerClassName)}>
        <button
          type="button"
          data-slot={`${slotPrefix}-toggle`}
          aria-expanded={is_open}
          aria-controls={body_id}
          onClick={toggle}
          onKeyDown={move_by_key}
          className={merge_classes(
            band_text_classes('colonne'),
            'flex min-h-(--row-h) min-w-0 flex-1 items-center gap-1 rounded-sm px-2 text-start -outline-offset-2 hover:text-text-primary',
          )}
        >
          <span className={wrapLabel ? 'min-w-0 wrap-break-word' : 'truncate'}>{label}</span>
          <Icon.ChevronDown
            data-slot={`${slotPrefix}-caret`}
            className={merge_classes('size-3.5 transition-transform duration-fast', !is_open && '-rotate-90')}
          />
        </button>
        {headerAction}
      </div>
      <div id={body_id} hidden={!is_open}>
        {is_open && children}
      </div>
    </div>
  );
}

type ExplorerListProps = {
  label: string;
  entries: readonly ExplorerMenuItem[];
  activeTabId: string | null;
  onOpen: (entry: ExplorerMenuItem) => void;
  onOpenNewTab: (entry: ExplorerMenuItem) => void;
  headerAction?: ReactNode;
  forceOpen?: boolean;
  /** By tab id; it wins over an entry's own count. */
  counts?: ReadonlyMap<string, number>;
  /** Shown above the entries. */
  children?: ReactNode;
};

/**
 * Finds the element to focus, starting from the current row. The steps rely on the rows being
 * siblings under one parent, which is why the list is not virtualized. At either end the sibling
 * is null, so the focus stays and does not wrap around. ArrowLeft gets the section's toggle, since
 * the header comes before the body in the DOM.
 */
const KEY_TARGETS: Record<string, (item: Element) => Element | null | undefined> = {
  ArrowDown: (item) => item.nextElementSibling,
  ArrowUp: (item) => item.previousElementSibling,
  Home: (item) => item.parentElement?.firstElementChild,
  End: (item) => item.parentElement?.lastElementChild,
  ArrowLeft: (item) => item.closest('[data-slot="explorer-section"]')?.querySelector('[aria-expanded]'),
};

/**
 * The props it does not take out, such as `label`, `headerAction` and `forceOpen`, go on to the
 * section. `open` is not among them, so each section here keeps its own state.
 */
export function ExplorerList({
  entries,
  activeTabId,
  onOpen,
  onOpenNewTab,
  counts,
  children,
  ...section
}: ExplorerListProps) {
  const [focused_id, set_focused_id] = useState<string>();
  // The first id that is still in the list wins. If the focused row `c` has been removed and the
  // active tab is `b`, the stop is `b`; if neither is listed, it is the first entry. Without this
  // fallback, Tab could find no row at all.
  const stop = [focused_id, activeTabId].find((id) => entries.some(({ tabId }) => tabId === id)) ?? entries[0]?.tabId;

  function press_key(event: KeyboardEvent, entry: ExplorerMenuItem) {
    if (event.key === 'Enter' || event.key === ' ') {
      event.preventDefault();
      onOpen(entry);
      return;
    }
    // Gives false for a key with a modifier and undefined for a key without a target; the
    // `instanceof` test below turns both away, as it does null. `currentTarget` is the row even if
    // the key was pressed on a button inside it.
    const target = is_plain_key(event) && KEY_TARGETS[event.key]?.(event.currentTarget);
    if (!(target instanceof HTMLElement)) return;
    event.preventDefault();
    target.focus();
  }

  function leave({ currentTarget: item, relatedTarget: next }: FocusEvent) {
    // Blur also arrives when the focus passes to another row or to a button in a row; the id is
    // dropped only when it leaves the whole list. `contains(null)` is false, so losing the focus
    // to nothing drops it too. The active tab's row is then the stop again.
    if (!item.parentElement?.contains(next)) set_focused_id(undefined);
  }

  return (
    <ExplorerSection slotPrefix="explorer-section" {...section}>
      {children}
      {entries.length > 0 && (
        <ListView
          virtualized={false}
          role="tree"
          itemRole="treeitem"
          ariaLabel={section.label}
          items={entries}
          getItemKey={(entry) => entry.tabId}
          itemProps={(entry) => ({
            'data-slot': 'explorer-item',
            tabIndex: entry.tabId === stop ? 0 : -1,
            'aria-label': [entry.label, counts?.get(entry.tabId) ?? entry.count].join(' ').trim(),
            'aria-current': entry.tabId === activeTabId ? 'page' : undefined,
            className: `group relative ${explorer_row_classes(entry.tabId === activeTabId)}`,
            onClick: () => onOpen(entry),
            onKeyDown: (event) => press_key(event, entry),
            // React's focus event bubbles, so focusing a button inside the row also makes this row
            // the stop.
            onFocus: () => set_focused_id(entry.tabId),
            onBlur: leave,
          })}
          renderItem={(entry) => (
            <ExplorerRow
              entry={entry}
              count={counts?.get(entry.tabId) ?? entry.count}
              tabIndex={entry.tabId === stop ? 0 : -1}
              onOpenNewTab={onOpenNewTab}
            />
          )}
        />
      )}
    </ExplorerSection>
  );
}

/**
 * `bg-inherit` gives the overlaid buttons the background of their row, whether it is plain,
 * hovered or active.
 */
const ROW_ACTIONS_CLASSES = merge_classes(
  'inset-y-0.5 right-0.5 flex items-center gap-0.5 rounded-sm bg-inherit px-0.5',
  hover_reveal_classes({ overlay: true, transition: false }),
);
const ROW_BUTTON_CLASSES = merge_classes(icon_button_classes({ row: true, quiet: true }), '-outline-offset-2');

/**
 * `count` arrives already chosen between the list's `counts` and the entry's own.
 */
type ExplorerRowProps = { entry: ExplorerMenuItem; count: number | undefined; tabIndex: number } & Pick<
  ExplorerListProps,
  'onOpenNewTab'
>;

/**
 * The buttons share the row's `tabIndex`, so Tab goes through those of the current stop and skips
 * those of the other rows.
 */
function ExplorerRow({ entry, count, tabIndex, onOpenNewTab }: ExplorerRowProps) {
  const t = useTranslate();
  const { label, icon: Glyph, onUnpin } = entry;
  return (
    <>
      {Glyph && <Glyph className="size-4" />}
      <span title={label} className="min-w-0 flex-1 truncate">
        {label}
      </span>{' '}
      {count !== undefined && (
        <span data-slot="explorer-item-count" className="text-meta tabular-nums">
          {/* The blank keeps the label and the count apart in the row's text. */}
          {` ${count}`}
        </span>
      )}
      <span data-slot="explorer-item-actions" className={ROW_ACTIONS_CLASSES}>
        {onUnpin && (
          <RowButton
            slot="explorer-item-unpin"
            icon={Icon.Pin}
            label={t('core.explorer.unpin', { label })}
            tabIndex={tabIndex}
            onPress={onUnpin}
          />
        )}
        <RowButton
          slot="explorer-item-open-new-tab"
          icon={Icon.ExternalLink}
          label={t('core.explorer.open_in_new_tab', { label })}
          tabIndex={tabIndex}
          onPress={() => onOpenNewTab(entry)}
        />
      </span>
    </>
  );
}

type RowButtonProps = {
  slot: string;
  icon: GlyphComponent;
  label: string;
  tabIndex: number;
  onPress: () => void;
};

/** Its activation does not reach the row. Other keys do travel on, so that the window's shortcuts keep working. */
function RowButton({ slot, icon: Glyph, label, tabIndex, onPress }: RowButtonProps) {
  return (
    <button
      type="button"
      data-slot={slot}
      aria-label={label}
      title={label}
      tabIndex={tabIndex}
      className={ROW_BUTTON_CLASSES}
      onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && event.stopPropagation()}
      onClick={(event) => {
        // Without this the click would also reach the row's `onClick` and open the entry there.
        event.stopPropagation();
        onPress();
      }}
    >
      <Glyph />
    </button>
  );
}
