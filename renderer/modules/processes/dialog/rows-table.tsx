/*
 * Shows the rows of a batch in the shared table view and connects its gestures to the form. Rows
 * may be filtered before display, so each visible row carries row_index, its position in the
 * form's full lists, and every lookup or callback uses that instead of the position on screen.
 * Selection, cell edits and removal go out through form callbacks, and the column menu adds the
 * items that copy one value to other rows.
 */
import { TableView } from '#renderer/core/views/table/table-view.tsx';
import { fill_placeholders } from '#renderer/i18n/translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { ApplyScope } from './dialog-props.ts';
import type { FormRowsTable } from './form-props.ts';
import {
  is_row_locked,
  type RowsForm,
  row_column_descriptors,
  rows_table_height,
  type VisibleRow,
  visible_rows,
} from './form-rows.ts';

/** The sources of a batch, one editable row each. */
export function RowsTable({ form, table }: { form: RowsForm; table: FormRowsTable }) {
  const { rows_input, file_input, creation, slot } = form;
  const rows = visible_rows(form);
  // The height follows the number of rows left after filtering, not the size of the batch. It is
  // set as both height and minimum height, so a flex parent cannot squeeze the table below it.
  const height = rows_table_height(rows.length, table.visible_rows);
  const remove_label = creation?.table?.remove_label;
  const onRemoveFile = file_input?.onRemoveFile;

  // Removal goes by the row's key, which stays valid when positions shift; a row without one gets
  // no button. The table offers this action only when both a label and a removal callback are
  // supplied.
  function remove_button({ row_index, source_label }: VisibleRow) {
    const key = rows_input.keys?.[row_index];
    if (key === undefined) return null;
    return (
      <Button
        variant="icon"
        aria-label={fill_placeholders(remove_label ?? '', { name: source_label })}
        disabled={file_input?.remove_disabled ?? form.disabled}
        onClick={() => onRemoveFile?.(key)}
      >
        <Icon.X className="size-4" />
      </Button>
    );
  }

  return (
    <div data-slot={`${slot}-table`} className="flex flex-col" style={{ height, minHeight: height }}>
      <TableView<VisibleRow>
        showToolbar={false}
        descriptors={row_column_descriptors(form)}
        data={rows}
        getRowId={({ row_index }) => rows_input.keys?.[row_index] ?? String(row_index)}
        rowIdentityLabel={({ row_index, source_label }) => source_label || String(row_index + 1)}
        relation_inputs={rows_input.relations}
        rowActions={remove_label && onRemoveFile ? remove_button : undefined}
        rowActionsCount={1}
        onSelectionChange={table.onSelectionChange}
        onCommitCell={({ row_index }, key, value) => {
          // The table as a whole stays active, so the lock is tested for the row being edited; a
          // commit to a locked row is discarded.
          if (!is_row_locked(form, row_index)) rows_input.onCommit(row_index, key, value);
        }}
        columnMenuExtras={(key, shown) => apply_menu_items(form, key, shown)}
      />
    </div>
  );
}

/** The items of a column's menu that copy one row's value to the others; null when the column offers none. */
export function apply_menu_items(form: RowsForm, key: string, shown: readonly VisibleRow[]) {
  const { table, champs, keys } = form.rows_input;
  const descriptor = champs.find((field) => field.key === key);
  // Three separate things withhold the items: a column that is not declared for copying, a
  // disabled form and disabled input. The next line adds fields that cannot be edited.
  if (!table?.apply_fields.includes(key) || form.disabled || form.input_disabled) return null;
  if (!descriptor || descriptor.editable === false || descriptor.readOnly) return null;
  // Counts the rows left by the form's filter, whereas `shown` comes from the table and sets the
  // order in which a source value is sought. If every one is locked, the menu offers nothing.
  const unlocked = visible_rows(form).filter(({ row_index }) => !is_row_locked(form, row_index));
  if (unlocked.length === 0) return null;
  // Screen order is passed on as form positions: if the table shows the third row above the first,
  // the callback gets [2, 0]. The selection item appears only when an unlocked row is selected,
  // and its key lookup must use the same fallback to the index as getRowId, or rows without keys
  // would never match.
  const apply = (scope: ApplyScope) =>
    table.onApply(
      key,
      scope,
      shown.map(({ row_index }) => row_index),
    );
  return (
    <>
      {unlocked.some(({ row_index }) => table.selected_keys.includes(keys?.[row_index] ?? String(row_index))) && (
        <DropdownMenu.Item onSelect={() => apply('selection')}>{table.selection_label}</DropdownMenu.Item>
      )}
      <DropdownMenu.Item onSelect={() => apply('all')}>{table.all_label}</DropdownMenu.Item>
    </>
  );
}
