/*
 * Renders the button in a column's header and the menu behind it, which sorts, pins, filters and
 * hides the column and shows the caller's own entries. The items read the header model and pass
 * each choice to the table's callbacks, so the sort, filter and pin state stays with the caller.
 * Filtering takes two steps: the item notes the field's key in a ref, and `onFilter` runs when the
 * menu closes. In a merged column, sorting and filtering first ask for a member through a submenu,
 * while hiding acts on all members that allow it.
 */
import { type ReactNode, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { hover_reveal_classes } from '#renderer/ui/hover-reveal.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import { column_icon } from '../model/field-families.ts';
import { field_operators } from '../model/filter-operators.ts';
import type { FieldDescriptor } from '../model/types.ts';
import type { HeaderModel } from './header-model.ts';
import { server_order } from './page-counters.ts';
import { column_members, pinned_field_count } from './table-columns.ts';
import type { TableColumnEntry } from './types.ts';

type ColumnMenuProps = {
  model: HeaderModel;
  column: TableColumnEntry;
  index: number;
  /** Opens the filter popover of a field. */
  onFilter(key: string): void;
};

/**
 * The last class ties the button's width to `--reveal`: at 0 the limit is 1px, at 1 it is the full
 * `--row-btn-size`.
 */
const TRIGGER_CLASSES = merge_classes(
  icon_button_classes({ row: true }),
  hover_reveal_classes({ group: 'cell', focusWithin: false, whileSelfOpen: true }),
  'ms-auto -outline-offset-2',
  // While it is invisible it leaves its room to the column's name.
  'max-w-[max(1px,var(--reveal)*var(--row-btn-size))] overflow-clip',
);

export function ColumnMenu({ onFilter, ...props }: ColumnMenuProps) {
  const t = useTranslate();
  const { label } = props.column.descriptor;
  // The field chosen for filtering, kept from the item's selection until the menu closes. Null
  // means that the menu closes for another reason. It is a ref because no rendering depends on it.
  const field_to_filter = useRef<string | null>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  // A hidden column takes its menu button away, so the focus goes to that of the column before it.
  function focus_previous_menu(): void {
    // The neighbour is looked up at once, because the ref is emptied when the hidden column's
    // button leaves the page. Only the focus itself waits for the next frame.
    const header = trigger.current?.closest('[role="columnheader"]')?.previousElementSibling;
    requestAnimationFrame(() => header?.querySelector<HTMLElement>('[data-slot="column-menu"]')?.focus());
  }
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        ref={trigger}
        data-slot="column-menu"
        aria-label={t('core.table_view.column_options_named', { name: label })}
        title={t('core.table_view.column_options')}
        className={TRIGGER_CLASSES}
      >
        <Icon.Dots />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        align="end"
        // The popover opens once the menu has given the focus back, or it would lose the focus to the menu's button.
        onCloseAutoFocus={() => {
          if (field_to_filter.current !== null) onFilter(field_to_filter.current);
          // Without this, the next close would open the popover again, even after a sort or a
          // plain dismissal.
          field_to_filter.current = null;
        }}
      >
        <DropdownMenu.Header>{label}</DropdownMenu.Header>
        <SortItems {...props} />
        <ColumnItems
          {...props}
          onHidden={focus_previous_menu}
          onFilter={(key) => {
            field_to_filter.current = key;
          }}
        />
        <ExtraItems {...props} />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

type ItemsProps = Pick<ColumnMenuProps, 'model' | 'column'>;

/**
 * A table paged by the server gets one disabled item that names the server's order, and a column
 * without sortable members gets one that says so.
 */
function SortItems({ model: { table, sorts, onSortsChange }, column }: ItemsProps) {
  const t = useTranslate();
  if (table.serverPagination) {
    const order = server_order(t, table.serverPagination);
    return <DropdownMenu.Item disabled>{t('core.table_view.server_sort_unavailable', { order })}</DropdownMenu.Item>;
  }
  // Only an explicit false rules a member out; a field that leaves `sortable` undefined can be
  // sorted.
  const fields = column_members(column).filter(({ sortable }) => sortable !== false);
  if (fields.length === 0)
    return <DropdownMenu.Item disabled>{t('core.table_view.sort_unavailable')}</DropdownMenu.Item>;

  // The sorts that belong to other columns. With sorts on `a` and `b`, the column of `b` finds one
  // other sort; 1 is less than 2, so the clear item appears, and choosing it leaves the sort on
  // `a`.
  const other_sorts = sorts.filter((sort) => !fields.some(({ key }) => key === sort.key));
  // Replaces the whole list of sorts, including those on other columns, whereas the clear item
  // keeps the others.
  const sort_by = (desc: boolean) => (key: string) => onSortsChange([{ key, desc }]);
  return (
    <>
      <FieldAction column={column} fields={fields} label={t('core.table_view.sort_ascending')} run={sort_by(false)} />
      <FieldAction column={column} fields={fields} label={t('core.table_view.sort_descending')} run={sort_by(true)} />
      {other_sorts.length < sorts.length && (
        <DropdownMenu.Item onSelect={() => onSortsChange(other_sorts)}>
          {t('core.table_view.clear_sort')}
        </DropdownMenu.Item>
      )}
    </>
  );
}

/** Pin, filter and hide. */
function ColumnItems({ model, column, index, onFilter, onHidden }: ColumnMenuProps & { onHidden(): void }) {
  const t = useTranslate();
  const { serverPagination, filterTree, onFilterTreeChange, onStickyColumnCountChange, onHideColumn } = model.table;
  const members = column_members(column);
  const is_sticky = index < model.stickyCount;

  // Filtering here needs both the tree and its change handler, and is not offered when the server
  // pages the rows.
  const can_filter = !serverPagination && filterTree !== undefined && onFilterTreeChange !== undefined;
  const filterable = members.filter((member) => member.filterable !== false && field_operators(member).length > 0);
  const offers_filter = can_filter && filterable.length > 0;
  // A field's column shows the disabled item only if its descriptor forbids filtering; a field
  // that merely has no operators gets neither item. A merged column shows it when filtering is
  // possible but no member qualifies.
  const refuses_filter =
    column.kind === 'field'
      ? !serverPagination && column.descriptor.filterable === false
      : can_filter && filterable.length === 0;
  // The first column cannot be hidden, nor can any column of a table paged by the server. Members
  // marked `non_masquable` are left out, so a merged column may lose only some of its fields.
  const hideable =
    onHideColumn && index > 0 && !serverPagination ? members.filter((field) => !field.non_masquable) : [];

  // Sticky columns form a run from the first one. At index 2, pinning therefore counts 3 columns,
  // while unpinning counts 2 and also releases the sticky columns after it.
  const toggle_pin = () =>
    onStickyColumnCountChange?.(pinned_field_count(model.columns, is_sticky ? index : index + 1));
  const hide = () => {
    // A merged column calls the handler once for each hideable member within one event, so the
    // handler must cope with several calls in a row.
    for (const { key } of hideable) onHideColumn?.(key);
    onHidden();
  };
  return (
    <>
      {refuses_filter && <DropdownMenu.Item disabled>{t('core.table_view.filter_unavailable')}</DropdownMenu.Item>}
      {(onStickyColumnCountChange || offers_filter) && <DropdownMenu.Separator />}
      {onStickyColumnCountChange && (
        <DropdownMenu.Item onSelect={toggle_pin}>
          {t(is_sticky ? 'core.table_view.unpin' : 'core.table_view.pin')}
        </DropdownMenu.Item>
      )}
      {offers_filter && (
        <FieldAction column={column} fields={filterable} label={t('core.filter_builder.filter')} run={onFilter} />
      )}
      {hideable.length > 0 && (
        <>
          <DropdownMenu.Separator />
          <DropdownMenu.Item onSelect={hide}>{t('core.table_view.hide')}</DropdownMenu.Item>
        </>
      )}
    </>
  );
}

/** The caller's own entries: those of the column, then a submenu for each member that has some. */
function ExtraItems({ model: { table, rows }, column }: ItemsProps) {
  const own = table.columnMenuExtras?.(column.descriptor.key, rows);
  // A field's column is its own only member and was already asked above, so only merged columns
  // look further.
  const of_members = (column.kind === 'field' ? [] : column.sources)
    .map((member) => ({ member, content: table.columnMenuExtras?.(member.key, rows) }))
    .filter(({ content }) => has_renderable_content(content));
  // Leaving early also keeps the separator from standing alone at the end of the menu.
  if (!has_renderable_content(own) && of_members.length === 0) return null;
  return (
    <>
      <DropdownMenu.Separator />
      {own}
      {of_members.map(({ member, content }) => (
        <Submenu key={member.key} label={member.label}>
          {content}
        </Submenu>
      ))}
    </>
  );
}

type FieldActionProps = {
  column: TableColumnEntry;
  /**
   * The members that the action applies to, already narrowed by the caller.
   */
  fields: readonly FieldDescriptor[];
  label: string;
  run(key: string): void;
};

/** An action on one field: a plain item in a field's column, a choice among the members in a merged column. */
function FieldAction({ column, fields, label, run }: FieldActionProps) {
  // Here `fields` is not consulted, so the caller must leave the action out when its list is
  // empty, as both the sort and the filter items do.
  if (column.kind === 'field') {
    return <DropdownMenu.Item onSelect={() => run(column.descriptor.key)}>{label}</DropdownMenu.Item>;
  }
  return (
    <Submenu label={label}>
      {fields.map((field) => {
        const Glyph = column_icon(field);
        return (
          <DropdownMenu.Item key={field.key} onSelect={() => run(field.key)}>
            <Glyph className="size-4 text-text-secondary" />
            {field.label}
          </DropdownMenu.Item>
        );
      })}
    </Submenu>
  );
}

function Submenu({ label, children }: { label: string; children: ReactNode }) {
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger>{label}</DropdownMenu.SubTrigger>
      <DropdownMenu.SubContent>{children}</DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  );
}
