/*
 * Shows a filter builder in a popover anchored to a column's header, limited to that column's
 * share of the view's filter. The share is cut out of the whole tree on each render, and every
 * edit is merged back into the whole tree before it is handed on. The popover holds no filter
 * state, so an edit shows once the caller passes the new tree in.
 */
import { type RefObject, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Popover } from '#renderer/ui/popover.tsx';
import { FilterBuilder } from '../criteria/filter-builder.tsx';
import type { FieldDescriptor, FilterTree } from '../model/types.ts';
import { column_filter_candidates, column_filter_tree, merge_column_filter } from './column-filter.ts';
import type { FilterValueOptions } from './types.ts';

type ColumnFilterPopoverProps = {
  /** The column's header. */
  anchor: RefObject<HTMLElement | null>;
  descriptor: FieldDescriptor;
  descriptors: readonly FieldDescriptor[];
  filterTree: FilterTree;
  /**
   * Receives the view's whole tree with the edit merged in, not just the conditions shown here.
   */
  onFilterTreeChange(tree: FilterTree): void;
  valueOptions?: FilterValueOptions;
  open: boolean;
  onOpenChange(open: boolean): void;
};

/** Edits the conditions of the view's filter that concern one column, and the columns of the same type. */
export function ColumnFilterPopover(props: ColumnFilterPopoverProps) {
  const { descriptor, filterTree } = props;
  const t = useTranslate();
  const panel = useRef<HTMLDivElement>(null);
  // Cutting out and merging back must use the same candidates: a condition that the merge counts
  // as a candidate but the builder did not show would be taken for a deleted one.
  const candidates = column_filter_candidates(descriptor, props.descriptors);
  return (
    <Popover.Root open={props.open} onOpenChange={props.onOpenChange} anchorRef={props.anchor}>
      <Popover.Content
        ref={panel}
        align="end"
        aria-label={t('core.column_filter_popover.filter_by', { name: descriptor.label })}
        onOpenAutoFocus={(event) => {
          // The default focus move is cancelled, and the panel itself takes the focus instead of
          // one of its controls.
          event.preventDefault();
          panel.current?.focus();
        }}
        onFocusOutside={(event) => event.preventDefault()}
        className="w-max min-w-[min(26rem,var(--radix-popover-content-available-width))] max-w-[min(56rem,var(--radix-popover-content-available-width))]"
      >
        <FilterBuilder
          candidates={candidates}
          filterTree={column_filter_tree(filterTree, candidates)}
          onFilterTreeChange={(edited) => props.onFilterTreeChange(merge_column_filter(filterTree, candidates, edited))}
          valueOptionsFor={props.valueOptions}
          allowGroups={false}
        />
      </Popover.Content>
    </Popover.Root>
  );
}
