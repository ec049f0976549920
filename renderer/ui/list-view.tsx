import {
  defaultRangeExtractor,
  measureElement,
  type Range,
  useVirtualizer,
  type Virtualizer,
} from '@tanstack/react-virtual';
import { type HTMLAttributes, memo, type ReactNode, useCallback, useMemo, useRef, useState } from 'react';
import { useFollowOutput } from './follow-output.ts';
import { merge_classes } from './merge-classes.ts';
import { has_renderable_content } from './renderable-content.ts';

const DEFAULT_OVERSCAN = 8;
const RECT_BEFORE_MEASURING = { width: 1024, height: 768 };
const ROW_POSITION = { position: 'absolute', top: 0, left: 0, width: '100%' } as const;

type DataAttributes = { [name: `data-${string}`]: string | number | boolean | undefined };
export type ListItemProps = HTMLAttributes<HTMLElement> & DataAttributes;

type CommonProps<Item> = {
  items: readonly Item[];
  /** A stable key for an item. */
  getItemKey: (item: Item, index: number) => string | number;
  renderItem: (item: Item, index: number) => ReactNode;
  role?: string;
  itemRole?: string;
  ariaLabel?: string;
  className?: string;
  itemClassName?: string;
  itemProps?: (item: Item, index: number) => ListItemProps;
  footer?: ReactNode;
  'data-slot'?: string;
};

export type PlainListViewProps<Item> = CommonProps<Item> & {
  listClassName?: string;
  /** A last line that is not one of the items, such as a "more" link. */
  trailingItem?: ReactNode;
  trailingItemProps?: ListItemProps;
};

export type VirtualListViewProps<Item> = CommonProps<Item> & {
  /** Height of a row in pixels until it is measured. */
  estimateSize: number;
  overscan?: number;
  gap?: number;
  /** Stays at the bottom when something is added there, like a conversation. */
  followOutput?: boolean;
  /** A change means new output. */
  followOutputKey?: unknown;
  /** A change means a different list, which starts at the bottom. */
  followOutputResetKey?: unknown;
};

export type ListViewProps<Item> =
  (PlainListViewProps<Item> & { virtualized: false }) | (VirtualListViewProps<Item> & { virtualized?: true });

export function ListView<Item>(props: ListViewProps<Item>): ReactNode {
  if (props.virtualized === false) {
    const { virtualized: _, ...plain } = props;
    return <PlainListView {...plain} />;
  }
  const { virtualized: _, ...virtual } = props;
  return <VirtualListView {...virtual} />;
}

function PlainListView<Item>({
  items,
  getItemKey,
  renderItem,
  role,
  itemRole,
  ariaLabel,
  className,
  itemClassName,
  itemProps,
  footer,
  listClassName,
  trailingItem,
  trailingItemProps,
  'data-slot': slot = 'list-view',
}: PlainListViewProps<Item>): ReactNode {
  const has_trailing_item = has_renderable_content(trailingItem);
  if (has_trailing_item && role === 'tree') {
    throw new Error(
      'ListView : `trailingItem` est refusé avec le rôle « tree », car un arbre n’admet que des enfants « treeitem » et « group » ; placez ce contenu dans `footer`.',
    );
  }

  return (
    <div data-slot={slot} className={className}>
      <ul role={role} aria-label={ariaLabel} className={merge_classes('min-w-0', listClassName)}>
        {items.map((item, index) => {
          const own = itemProps?.(item, index);
          return (
            <li
              key={getItemKey(item, index)}
              role={itemRole}
              {...own}
              className={merge_classes(itemClassName, own?.className)}
            >
              {renderItem(item, index)}
            </li>
          );
        })}
        {has_trailing_item && <li {...trailingItemProps}>{trailingItem}</li>}
      </ul>
      {footer}
    </div>
  );
}

function VirtualListView<Item>({
  items,
  getItemKey,
  renderItem,
  role,
  itemRole,
  ariaLabel,
  className,
  itemClassName,
  itemProps,
  footer,
  estimateSize,
  overscan = DEFAULT_OVERSCAN,
  gap = 0,
  followOutput = false,
  followOutputKey,
  followOutputResetKey,
  'data-slot': slot = 'list-view',
}: VirtualListViewProps<Item>): ReactNode {
  const scroller = useRef<HTMLDivElement>(null);

  // A new function would lay out all rows again, and callers write it inline: a key depends on the item alone.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  const key_at = useMemo(() => {
    return (index: number) => {
      const item = items[index];
      return item === undefined ? index : getItemKey(item, index);
    };
  }, [items]);

  // The row that last had the focus stays drawn when it is scrolled away: it may hold an open editor.
  const [kept_key, set_kept_key] = useState<unknown>();
  const kept_index = useMemo(
    () => (kept_key === undefined ? -1 : items.findIndex((_, index) => key_at(index) === kept_key)),
    [items, key_at, kept_key],
  );
  const drawn_indexes = useCallback(
    (range: Range) => {
      const indexes = defaultRangeExtractor(range);
      if (kept_index === -1 || indexes.includes(kept_index)) return indexes;
      return [...indexes, kept_index].sort((a, b) => a - b);
    },
    [kept_index],
  );

  const virtualizer = useVirtualizer<HTMLDivElement, HTMLDivElement>({
    rangeExtractor: drawn_indexes,
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => estimateSize,
    getItemKey: key_at,
    measureElement: measure_shown_row,
    initialRect: RECT_BEFORE_MEASURING,
    overscan,
    gap,
    useFlushSync: false,
  });
  const total_height = virtualizer.getTotalSize();

  useFollowOutput(scroller, {
    follow: followOutput,
    items,
    output_key: followOutputKey,
    reset_key: followOutputResetKey,
    rows_height: total_height,
  });

  return (
    <div ref={scroller} data-slot={slot} className={merge_classes('overflow-y-auto', className)}>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: callers that pass a label also pass a role that supports it */}
      <div role={role} aria-label={ariaLabel} className="relative w-full" style={{ height: total_height }}>
        {virtualizer.getVirtualItems().map(({ key, index, start }) => {
          const item = items[index];
          if (item === undefined) return null;
          const own = itemProps?.(item, index);
          return (
            <div
              key={key}
              role={itemRole}
              {...own}
              ref={virtualizer.measureElement}
              data-index={index}
              onFocusCapture={() => set_kept_key(key)}
              className={merge_classes(itemClassName, own?.className)}
              style={{ ...own?.style, ...ROW_POSITION, transform: `translateY(${start}px)` }}
            >
              <RowContent item={item} index={index} render={renderItem} />
            </div>
          );
        })}
      </div>
      {footer}
    </div>
  );
}

/** A method on purpose: the memoised component below then takes items of any type. */
type RowContentProps<Item> = { item: Item; index: number; render(item: Item, index: number): ReactNode };

/** Memoised: scrolling moves rows, but their content re-renders only if the item or the renderer changes. */
const RowContent = memo(function RowContent({ item, index, render }: RowContentProps<unknown>) {
  return render(item, index);
});

/** A row hidden for a moment, as in a closed tab, keeps the height it had. */
function measure_shown_row(
  row: HTMLDivElement,
  entry: ResizeObserverEntry | undefined,
  virtualizer: Virtualizer<HTMLDivElement, HTMLDivElement>,
): number {
  const height = measureElement(row, entry, virtualizer);
  if (height > 0) return height;
  const index = virtualizer.indexFromElement(row);
  return virtualizer.measurementsCache[index]?.size ?? virtualizer.options.estimateSize(index);
}
