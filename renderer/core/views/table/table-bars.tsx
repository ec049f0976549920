/*
 * Draws the two bars around a table: the filter field with the view's actions, and the summary of
 * the selected rows. Neither keeps any state. The query and the selected ids come in as props, and
 * each change goes back through a callback, so the caller must pass the new value down for it to
 * show.
 */
import type { ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import type { SelectionActions } from './types.ts';

type TableToolbarProps = { query: string; onQueryChange(query: string): void; actions: ReactNode };

/**
 * `actions` may be empty: its box is then left out, and the filter field stands alone at the
 * start.
 */
export function TableToolbar({ query, onQueryChange, actions }: TableToolbarProps) {
  const t = useTranslate();
  return (
    <div
      data-slot="table-toolbar"
      className="flex shrink-0 items-center justify-between gap-2 border-border-subtle border-b bg-surface-structure px-2 py-1"
    >
      <div className="relative flex w-(--menu-width) min-w-0 items-center">
        <Icon.Filter className="pointer-events-none absolute start-2 size-4 text-text-secondary" />
        <Input
          type="search"
          aria-label={t('core.table_view.filter_rows')}
          placeholder={t('core.view_toolbar.filter_placeholder')}
          value={query}
          onChange={(event) => onQueryChange(event.target.value)}
          className="min-h-[calc(var(--row-h)+4px)] py-0 ps-6 text-small -outline-offset-1"
        />
      </div>
      {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
    </div>
  );
}

/**
 * Without `spec`, or with an empty list of actions, the menu is left out along with its hint; the
 * count and the button that clears remain.
 */
type SelectionSummaryProps = { ids: ReadonlySet<string>; spec?: SelectionActions; onClear(): void };

/** Floats over the bottom of the grid while rows are selected. */
export function SelectionSummary({ ids, spec, onClear }: SelectionSummaryProps) {
  // The size of `ids` isn't checked here: an empty set would be shown as a count of zero, so the
  // caller decides when to mount this.
  const t = useTranslate();
  // Used after the count and again after the menu, inside the menu's condition, so that two dots
  // never meet when there is no menu.
  const dot = (
    <span aria-hidden="true" className="text-text-secondary">
      ·
    </span>
  );
  // The outer box has no height and lets the pointer through, so the grid neither shifts nor loses
  // presses beside the bar; only the bar itself takes them. An action receives a new array of the
  // ids, in the order of the set.
  return (
    <div className="pointer-events-none relative z-band h-0">
      <div className="absolute inset-x-2 bottom-4 flex justify-center">
        <div
          data-slot="selection-summary"
          className="pointer-events-auto flex flex-wrap items-center justify-center gap-1 rounded-md border border-border-strong bg-surface-elevated p-1 text-small shadow-md"
        >
          <span className="px-2 tabular-nums">{t('core.table_view.selected_count', { count: ids.size })}</span>
          {dot}
          {spec && spec.actions.length > 0 && (
            <>
              <DropdownMenu.Root>
                <DropdownMenu.Trigger asChild>
                  <Button variant="tertiary" size="sm">
                    {spec.label}
                    <Icon.ChevronDown className="size-3.5" />
                  </Button>
                </DropdownMenu.Trigger>
                <DropdownMenu.Content side="top">
                  {spec.actions.map((action) => (
                    <DropdownMenu.Item key={action.id} onSelect={() => action.run([...ids])}>
                      {action.label}
                    </DropdownMenu.Item>
                  ))}
                  {spec.hint && <p className="px-2 py-1 text-meta text-text-secondary">{spec.hint}</p>}
                </DropdownMenu.Content>
              </DropdownMenu.Root>
              {dot}
            </>
          )}
          <Button variant="tertiary" size="sm" onClick={onClear}>
            {t('core.table_view.deselect_all')}
          </Button>
        </div>
      </div>
    </div>
  );
}
