import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from './icons/icon.tsx';
import { Input } from './input.tsx';
import { merge_classes } from './merge-classes.ts';

/** Keys that the field leaves to its menu. */
export const MENU_SEARCH_MENU_KEYS: ReadonlySet<string> = new Set([
  'Escape',
  'Tab',
  'Enter',
  'ArrowUp',
  'Home',
  'End',
  'PageUp',
  'PageDown',
]);

const PANEL_SELECTOR = '[data-radix-menu-content]';
const ITEM_SELECTOR = '[role^="menuitem"]';
/** What Enter in the field may activate. A caller marks `data-no-match` on an item that is no result of the search. */
const MATCH_SELECTOR = `[role="menu"] ${ITEM_SELECTOR}:not([data-disabled], [data-no-match])`;

const STICKY_TOP_CLASSES = 'sticky -top-1 z-band -mx-1 -mt-1 mb-1';

type SearchPlace = { place: HTMLElement | null; searchable: boolean; set_searchable: (searchable: boolean) => void };

const SearchPlaceContext = createContext<SearchPlace | null>(null);

/**
 * An ARIA menu may contain only items. With a search field, the panel is therefore a group of the field and the menu,
 * and there is no menu while nothing matches.
 */
export function useSearchableMenu(children: ReactNode) {
  const [place, set_place] = useState<HTMLElement | null>(null);
  const [searchable, set_searchable] = useState(false);
  const [has_items, set_has_items] = useState(false);
  const menu = useRef<HTMLDivElement>(null);
  const search_place = useMemo<SearchPlace>(() => ({ place, searchable, set_searchable }), [place, searchable]);
  // After every render, because each query leaves other items.
  useLayoutEffect(() => set_has_items(Boolean(menu.current?.querySelector(ITEM_SELECTOR))));

  return {
    panel_role: searchable ? { role: 'group', 'aria-orientation': undefined } : {},
    content: (
      <SearchPlaceContext value={search_place}>
        <div ref={set_place} className={merge_classes('flex flex-col empty:hidden', STICKY_TOP_CLASSES)} />
        <div ref={menu} role={searchable && has_items ? 'menu' : undefined} className="contents">
          {children}
        </div>
      </SearchPlaceContext>
    ),
  };
}

export type MenuSearchProps = Pick<ComponentProps<'input'>, 'ref' | 'placeholder' | 'className'> & {
  value: string;
  onValueChange: (value: string) => void;
  /** Accessible name of the field. */
  label: string;
};

/** A search field at the top of a long menu; the caller filters the items. */
export function MenuSearch(props: MenuSearchProps) {
  const search_place = useContext(SearchPlaceContext);
  if (!search_place) return <SearchField {...props} />;
  return search_place.place && createPortal(<SearchField {...props} />, search_place.place);
}

/** In a menu with a search field, a header joins the field in one sticky block, so that neither covers the other. */
export function AboveMenuSearch({ children }: { children: ReactNode }) {
  const search_place = useContext(SearchPlaceContext);
  if (!search_place?.searchable || !search_place.place) return children;
  return createPortal(<div className="order-first *:static *:m-0">{children}</div>, search_place.place);
}

/** Typing must not reach the menu, which would jump to the item that begins with the letter. */
export function menu_search_keydown(event: KeyboardEvent<HTMLInputElement>): void {
  const panel = event.currentTarget.closest(PANEL_SELECTOR);
  if (event.key === 'ArrowDown') {
    const first_item = panel?.querySelector<HTMLElement>(`${ITEM_SELECTOR}:not([data-disabled])`);
    if (first_item) event.preventDefault();
    first_item?.focus();
  }
  if (event.key === 'Enter' && !event.nativeEvent.isComposing && event.currentTarget.value.trim() !== '') {
    // Or the key would also press the trigger, which gets the focus back when the menu closes.
    event.preventDefault();
    panel?.querySelector<HTMLElement>(MATCH_SELECTOR)?.click();
  }
  if (!MENU_SEARCH_MENU_KEYS.has(event.key)) event.stopPropagation();
}

function SearchField({ ref, value, onValueChange, label, placeholder, className }: MenuSearchProps) {
  const t = useTranslate();
  const field = useRef<HTMLInputElement>(null);
  const set_searchable = useContext(SearchPlaceContext)?.set_searchable;
  useImperativeHandle<HTMLInputElement | null, HTMLInputElement | null>(ref, () => field.current);

  useLayoutEffect(() => {
    set_searchable?.(true);
    return () => set_searchable?.(false);
  }, [set_searchable]);
  useEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.focus({ preventScroll: true }));
    return () => cancelAnimationFrame(frame);
  }, []);
  useEffect(() => (field.current ? keep_typing_in(field.current) : undefined), []);

  return (
    <div
      data-slot="menu-search"
      className={merge_classes(
        'relative border-b border-border-subtle bg-surface-elevated p-1 only:shadow-[0_-1px_var(--color-surface-elevated)]',
        // Inside a menu, the block that holds the field is sticky already.
        !set_searchable && STICKY_TOP_CLASSES,
        className,
      )}
    >
      <Icon.Search className="pointer-events-none absolute top-1/2 left-3 size-[14px] -translate-y-1/2 text-text-secondary" />
      <Input
        ref={field}
        aria-label={label}
        placeholder={placeholder ?? t('ui.dropdown_menu.search_placeholder')}
        autoComplete="off"
        value={value}
        onChange={(event) => onValueChange(event.target.value)}
        onKeyDown={menu_search_keydown}
        className="min-h-[max(var(--row-h),24px)] rounded-sm border-border-subtle bg-surface-sunken py-0 ps-5 pe-2 text-small -outline-offset-1"
      />
    </div>
  );
}

/** Hovering moves the focus to an item; typing must still go to the search field. */
function keep_typing_in(field: HTMLInputElement): (() => void) | undefined {
  const panel = field.closest<HTMLElement>(PANEL_SELECTOR);
  if (!panel) return undefined;

  function redirect(event: globalThis.KeyboardEvent) {
    const is_typing = event.key === 'Backspace' || (event.key.length === 1 && event.key !== ' ');
    if (event.target === field || !is_typing || event.ctrlKey || event.altKey || event.metaKey) return;
    event.stopPropagation();
    field.focus();
  }
  panel.addEventListener('keydown', redirect);
  return () => panel.removeEventListener('keydown', redirect);
}
