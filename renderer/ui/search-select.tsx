import { useEffect, useId, useMemo, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from './announcer.ts';
import { DropdownMenu } from './dropdown-menu.tsx';
import { Icon } from './icons/icon.tsx';
import { filter_options, type SearchSelectOption } from './option-search.ts';
import { select_trigger_classes } from './select.tsx';

export type SearchSelectProps = {
  value: string | null;
  /** Null for the choice that clears the value. */
  onValueChange: (value: string | null) => void;
  /** With `onSearchChange`: the results for the current query. */
  options: readonly SearchSelectOption[];
  /** Accessible name of the trigger; also names the search field. */
  label?: string;
  placeholder?: string;
  /** Adds a first choice that clears the value. */
  clearLabel?: string;
  /** If set, the caller does the filtering and is called on every change of the query. */
  onSearchChange?: (query: string) => void;
  /** The options are being read. */
  searching?: boolean;
  /** Shown for a value that is not among the options. */
  valueLabel?: string;
  disabled?: boolean;
  title?: string;
  id?: string;
  className?: string;
  'data-slot'?: string;
};

const NO_VALUE = '';
/** A menu item is costly: a long list is drawn in batches of this size, as its end comes into view. */
const BATCH_SIZE = 60;

/** Chooses one value from a long list with a search field. */
export function SearchSelect({
  value,
  onValueChange,
  options,
  label,
  placeholder,
  clearLabel,
  onSearchChange,
  searching = false,
  valueLabel,
  disabled = false,
  title,
  id,
  className,
  'data-slot': slot = 'search-select',
}: SearchSelectProps) {
  const t = useTranslate();
  const own_id = useId();
  const trigger_id = id ?? own_id;
  const shown_value_id = useId();
  const [open, set_open] = useState(false);
  const [query, set_query] = useState('');
  const [drawn_count, set_drawn_count] = useState(BATCH_SIZE);

  // While the list is being read, the code of a value doesn't stand in for its name.
  const unlisted_label = valueLabel || (searching ? '…' : value);
  const selected_label = value
    ? (options.find((option) => option.value === value)?.label ?? unlisted_label)
    : undefined;
  const local_query = onSearchChange ? '' : query;
  const visible_options = useMemo(() => filter_options(options, local_query), [options, local_query]);

  function change_query(next_query: string) {
    set_query(next_query);
    set_drawn_count(BATCH_SIZE);
    onSearchChange?.(next_query);
  }

  function change_open(next_open: boolean) {
    set_open(next_open);
    if (!next_open) change_query('');
  }

  function empty_message(): string {
    if (onSearchChange && query.trim() === '') return t('ui.search_select.empty_typed');
    if (searching) return t('ui.search_select.searching');
    if (!onSearchChange && options.length === 0) return t('ui.search_select.empty_source');
    return t('ui.search_select.empty_result', { query });
  }

  const message = open && visible_options.length === 0 ? empty_message() : '';
  useAnnounceOnChange(message);

  return (
    <DropdownMenu.Root open={open} onOpenChange={change_open}>
      <DropdownMenu.Trigger
        id={trigger_id}
        data-slot={slot}
        aria-label={label}
        // Named by its label and its value. With an external label, the value becomes the description.
        aria-labelledby={label ? `${trigger_id} ${shown_value_id}` : undefined}
        aria-describedby={id && !label ? shown_value_id : undefined}
        title={title}
        disabled={disabled}
        className={select_trigger_classes({ placeholder: selected_label === undefined, className })}
      >
        <span id={shown_value_id}>{selected_label ?? placeholder ?? t('ui.search_select.placeholder')}</span>
        <Icon.ChevronDown className="size-4 text-text-secondary" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        align="start"
        className="max-h-[min(18rem,var(--radix-dropdown-menu-content-available-height))] w-(--menu-wide-width) max-w-none"
      >
        <DropdownMenu.Search
          value={query}
          onValueChange={change_query}
          label={label ? t('ui.search_select.search_label', { label }) : t('ui.dropdown_menu.search_placeholder')}
        />
        <DropdownMenu.RadioGroup
          value={value ?? NO_VALUE}
          onValueChange={(chosen) => onValueChange(chosen === NO_VALUE ? null : chosen)}
        >
          {clearLabel !== undefined && <Choice value={NO_VALUE} label={clearLabel} isMatch={false} />}
          {visible_options.slice(0, drawn_count).map((option) => (
            <Choice key={option.value} value={option.value} label={option.label} isMatch={!searching} />
          ))}
        </DropdownMenu.RadioGroup>
        {visible_options.length > drawn_count && (
          <ListEnd key={drawn_count} onNear={() => set_drawn_count(drawn_count + BATCH_SIZE)} />
        )}
        {message && (
          <p data-slot="search-select-vide" className="p-2 text-small wrap-break-word text-text-secondary">
            {message}
          </p>
        )}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/** Reports when the last drawn rows come into view. */
function ListEnd({ onNear }: { onNear: () => void }) {
  const marker = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => entries.some((entry) => entry.isIntersecting) && onNear());
    if (marker.current) observer.observe(marker.current);
    return () => observer.disconnect();
  }, [onNear]);
  return (
    <div className="relative">
      <div ref={marker} className="pointer-events-none absolute bottom-0 h-[calc(10*var(--row-h))] w-px" />
    </div>
  );
}

/** `isMatch` is false for what Enter in the search field must not choose: the clearing choice, an outdated result. */
function Choice({ value, label, isMatch }: SearchSelectOption & { isMatch: boolean }) {
  return (
    <DropdownMenu.RadioItem value={value} data-no-match={isMatch ? undefined : ''}>
      <span className="min-w-0 wrap-break-word">{label}</span>
      <DropdownMenu.ItemIndicator />
    </DropdownMenu.RadioItem>
  );
}
