/*
 * Draws the header line of a group of rows, with its label, its size and an arrow for its
 * collapsed state. It holds no state: `item` says whether the group is collapsed, and a click
 * anywhere on the line only reports the group's path to `onToggle`.
 */
import { clsx } from 'clsx';
import { memo, type Ref } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { format_number } from '../model/locale-formats.ts';
import type { GroupItem } from './table-rows.ts';

type GroupRowProps = {
  ref?: Ref<HTMLDivElement>;
  item: GroupItem;
  index: number;
  position: number;
  onToggle(path: string): void;
};

/**
 * Memoised, so `onToggle` and `item` should keep their identity for an unchanged header to be
 * skipped.
 */
export const GroupRow = memo(function GroupRow({ ref, item, index, position, onToggle }: GroupRowProps) {
  const t = useTranslate();
  // Depth 0 is the outermost level and gets the stronger border and surface. Each further level
  // adds one `--spacing-4` of indent, so depth 2 gives `--spacing-2` plus twice that. The badge is
  // hidden from screen readers because the button's label already tells the count.
  const { label, depth, path } = item.group;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button inside serves the keyboard, and its click bubbles here
    <div
      ref={ref}
      role="row"
      data-slot="group-row"
      data-index={index}
      aria-rowindex={position}
      onClick={() => onToggle(path)}
      className={clsx(
        'flex h-(--row-h) cursor-pointer border-b',
        depth === 0 ? 'border-border-strong bg-surface-sunken' : 'border-border-subtle bg-surface-raised',
      )}
    >
      <div role="rowheader" className="sticky left-0 flex min-w-0">
        <button
          type="button"
          aria-label={t('core.table_view.group_count', { name: label, count: item.size })}
          aria-expanded={!item.collapsed}
          style={{ paddingInlineStart: `calc(var(--spacing-2) + ${depth} * var(--spacing-4))` }}
          className={clsx(
            'flex min-w-0 cursor-pointer items-center gap-2 pe-2 -outline-offset-2',
            band_text_classes(depth === 0 ? 'titre' : 'colonne'),
          )}
        >
          <Icon.ChevronDown className={clsx('size-4', item.collapsed && '-rotate-90')} />
          <span className="truncate">{label}</span>{' '}
          <Badge size="compact" aria-hidden="true" className="shrink-0">
            {format_number(item.size)}
          </Badge>
        </button>
      </div>
    </div>
  );
});
