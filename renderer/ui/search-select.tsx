import { useId, useState } from 'react';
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
  /** Given, the caller searches; it hears of every change of the query. */
  onSearchChange?: (query: string) => void;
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

  const selected_label = value
    ? (options.find((option) => option.value === value)?.label ?? (valueLabel || value))
    : undefined;
  const visible_options = onSearchChange ? options : filter_options(options, query);

  function change_query(next_query: string) {
    set_query(next_query);
    onSearchChange?.(next_query);
  }

  function change_open(next_open: boolean) {
    set_open(next_open);
    if (!next_open) change_query('');
  }

  function empty_message(): string {
    if (onSearchChange && query.trim() === '') return t('ui.search_select.empty_typed');
    if (onSearchChange && searching) return t('ui.search_select.searching');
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
        // Called by its label and its value. A label from outside hides the value, which then is the description.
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
          {clearLabel !== undefined && <Choice value={NO_VALUE} label={clearLabel} />}
          {visible_options.map((option) => (
            <Choice key={option.value} value={option.value} label={option.label} />
          ))}
        </DropdownMenu.RadioGroup>
        {message && (
          <p data-slot="search-select-vide" className="p-2 text-small wrap-break-word text-text-secondary">
            {message}
          </p>
        )}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

function Choice({ value, label }: SearchSelectOption) {
  return (
    <DropdownMenu.RadioItem value={value}>
      <span className="min-w-0 wrap-break-word">{label}</span>
      <DropdownMenu.ItemIndicator />
    </DropdownMenu.RadioItem>
  );
}
