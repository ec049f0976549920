/*
 * Draws the footer line of a paged table, in one variant for rows paged on the client and one for
 * pages that a server delivers. Neither variant keeps the page or its size: both come in as props,
 * and a click only calls back to the owner, whose next render shows the result. Both measure their
 * own width to choose between long and short texts, and share the same pair of buttons, which also
 * looks after the keyboard focus.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useContainerWidth, width_class } from '#renderer/ui/container-width.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { type client_counters, parse_page_size, type server_counters } from './page-counters.ts';
import type { PageSize, TableServerPagination } from './types.ts';

/**
 * An option without `label_key` shows its number as it is; only the word for "all" needs
 * translating.
 */
export const PAGE_SIZE_OPTIONS: readonly { value: PageSize; label_key?: TextKey }[] = [
  { value: 50 },
  { value: 100 },
  { value: 'all', label_key: 'core.page_size.all' },
];

export const FOOTER_CLASSES =
  'flex h-[calc(var(--row-h)+8px)] shrink-0 items-center gap-2 whitespace-nowrap border-border-subtle border-t bg-surface-structure px-3 text-meta text-text-secondary tabular-nums';

type PageSizeSelectProps = {
  value: PageSize;
  onChange(size: PageSize): void;
  disabled?: boolean;
  disabledReason?: string;
};

/**
 * The select works with strings, so a size goes in through `String` and comes back through
 * `parse_page_size`: 50 becomes "50" and is parsed again before `onChange`.
 */
export function PageSizeSelect({ value, onChange, disabled = false, disabledReason }: PageSizeSelectProps) {
  const t = useTranslate();
  return (
    <Select.Root value={String(value)} disabled={disabled} onValueChange={(text) => onChange(parse_page_size(text))}>
      <Select.Trigger
        aria-label={t('core.page_size.rows_per_page')}
        title={disabled ? disabledReason : undefined}
        className="h-[calc(var(--row-h)-2px)] min-w-0 shrink-0 gap-1 bg-surface-elevated px-2 py-0 text-meta"
      >
        <Select.Value />
        <Icon.ChevronDown className="size-3.5 text-text-secondary" />
      </Select.Trigger>
      <Select.Content>
        {PAGE_SIZE_OPTIONS.map((option) => (
          <Select.Item key={option.value} value={String(option.value)}>
            {option.label_key ? t(option.label_key) : option.value}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  );
}

type PageButtonsProps = Pick<TableServerPagination, 'hasPrevious' | 'hasNext' | 'onPrevious' | 'onNext'> & {
  isFetching?: boolean;
  /** Shown between the two buttons. */
  children?: ReactNode;
};

export function PageButtons({ hasPrevious, hasNext, isFetching, onPrevious, onNext, children }: PageButtonsProps) {
  const t = useTranslate();
  const buttons = useRef<HTMLDivElement>(null);
  // On the first and the last page, the button that led there passes the focus to the other one.
  useEffect(() => {
    // The effect has no dependency list and runs after each render, because either flag or the end
    // of a fetch can change which button is usable.
    const { activeElement } = document;
    // During a fetch both buttons are disabled and the pressed one may come back, so the focus
    // must not move yet. A focus outside this block is left alone, or a render would pull the user
    // away from another control.
    if (isFetching || !buttons.current?.contains(activeElement) || !activeElement?.ariaDisabled) return;
    // With `hasNext` false and `hasPrevious` true this finds the previous button. When no button
    // is enabled, the focus stays where it is.
    buttons.current.querySelector<HTMLElement>('button:not(:disabled, [aria-disabled])')?.focus();
  });
  return (
    <div ref={buttons} className="flex shrink-0 items-center gap-1">
      <Button
        variant="icon"
        aria-label={t('core.table_view.previous_page')}
        disabled={!hasPrevious || isFetching}
        onClick={onPrevious}
      >
        <Icon.ChevronLeft />
      </Button>
      {children}
      <Button
        variant="icon"
        aria-label={t('core.table_view.next_page')}
        disabled={!hasNext || isFetching}
        onClick={onNext}
      >
        <Icon.ChevronRight />
      </Button>
    </div>
  );
}

type ClientFooterProps = {
  texts: ReturnType<typeof client_counters>;
  /**
   * From 0: with 3 pages, index 2 is the last and `index < pages - 1` turns the next button off.
   * With 0 pages both buttons are off.
   */
  index: number;
  pages: number;
  size: PageSize;
  /** A grouping over all rows leaves no choice of size. */
  isGrouped: boolean;
  onSizeChange(size: PageSize): void;
  onIndexChange(index: number): void;
};

export function ClientFooter({ texts, index, pages, size, isGrouped, onSizeChange, onIndexChange }: ClientFooterProps) {
  const t = useTranslate();
  const { footer, is_wide } = useFooterWidth();
  return (
    <div ref={footer} data-slot="table-pagination" className={FOOTER_CLASSES}>
      {!is_wide && <span className="sr-only">{texts.announcement}</span>}
      <span aria-hidden={!is_wide || undefined} className="me-auto truncate">
        {is_wide ? texts.counter : texts.short}
      </span>
      <PageSizeSelect
        value={size}
        disabled={isGrouped}
        disabledReason={t('core.page_size.disabled_during_grouping')}
        onChange={(next) => {
          // The old index may not exist at the new size: 240 rows make 5 pages of 50 but only 3 of
          // 100, so index 4 would point past the end.
          onSizeChange(next);
          onIndexChange(0);
        }}
      />
      <PageButtons
        hasPrevious={index > 0}
        hasNext={index < pages - 1}
        onPrevious={() => onIndexChange(index - 1)}
        onNext={() => onIndexChange(index + 1)}
      >
        {is_wide && <span>{texts.page_text}</span>}
      </PageButtons>
    </div>
  );
}

type ServerFooterProps = { texts: ReturnType<typeof server_counters>; paging: TableServerPagination };

/**
 * `paging` is spread whole into the buttons, so `isFetching` disables them as well as marking the
 * footer busy. Screen readers get the announcement at any width, as the visible texts are hidden
 * from them.
 */
export function ServerFooter({ texts, paging }: ServerFooterProps) {
  const t = useTranslate();
  const { footer, is_wide } = useFooterWidth();
  const { order } = texts;
  return (
    <div ref={footer} data-slot="table-pagination" aria-busy={paging.isFetching} className={FOOTER_CLASSES}>
      <span className="sr-only">{texts.announcement}</span>
      <span aria-hidden="true" className="me-auto flex min-w-0 gap-1">
        <span>{is_wide ? texts.counter : texts.short}</span>
        {is_wide && (
          <span title={t('core.table_view.order_named', { order })} className="truncate">
            {t('core.table_view.order_short', { order })}
          </span>
        )}
      </span>
      <PageButtons {...paging} />
    </div>
  );
}

/**
 * The caller must put `footer` on the element to be measured.
 */
function useFooterWidth() {
  const footer = useRef<HTMLDivElement>(null);
  return { footer, is_wide: width_class(useContainerWidth(footer)) === 'full' };
}
