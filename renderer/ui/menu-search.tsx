import { type ComponentProps, type KeyboardEvent, useEffect, useImperativeHandle, useRef } from 'react';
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

const MENU_SELECTOR = '[role="menu"]';

/** Typing must not reach the menu, which would jump to the item that begins with the letter. */
export function menu_search_keydown(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === 'ArrowDown') {
    const first_item = event.currentTarget
      .closest(MENU_SELECTOR)
      ?.querySelector<HTMLElement>('[role^="menuitem"]:not([data-disabled])');
    if (first_item) event.preventDefault();
    first_item?.focus();
  }
  if (!MENU_SEARCH_MENU_KEYS.has(event.key)) event.stopPropagation();
}

export type MenuSearchProps = Pick<ComponentProps<'input'>, 'ref' | 'placeholder' | 'className'> & {
  value: string;
  onValueChange: (value: string) => void;
  /** Accessible name of the field. */
  label: string;
};

/** A search field at the top of a long menu; the caller filters the items. */
export function MenuSearch({ ref, value, onValueChange, label, placeholder, className }: MenuSearchProps) {
  const t = useTranslate();
  const field = useRef<HTMLInputElement>(null);
  useImperativeHandle<HTMLInputElement | null, HTMLInputElement | null>(ref, () => field.current);

  useEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.focus({ preventScroll: true }));
    return () => cancelAnimationFrame(frame);
  }, []);
  useEffect(() => (field.current ? keep_typing_in(field.current) : undefined), []);

  return (
    <div
      data-slot="menu-search"
      className={merge_classes(
        'sticky -top-1 z-band -mx-1 -mt-1 mb-1 border-b border-border-subtle bg-surface-elevated p-1 shadow-[0_-1px_var(--color-surface-elevated)]',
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

/** The pointer takes the focus to each item it crosses; what is typed then still belongs to the field. */
function keep_typing_in(field: HTMLInputElement): (() => void) | undefined {
  const menu = field.closest<HTMLElement>(MENU_SELECTOR);
  if (!menu) return undefined;

  function redirect(event: globalThis.KeyboardEvent) {
    const is_typing = event.key === 'Backspace' || (event.key.length === 1 && event.key !== ' ');
    if (event.target === field || !is_typing || event.ctrlKey || event.altKey || event.metaKey) return;
    event.stopPropagation();
    field.focus();
  }
  menu.addEventListener('keydown', redirect);
  return () => menu.removeEventListener('keydown', redirect);
}
