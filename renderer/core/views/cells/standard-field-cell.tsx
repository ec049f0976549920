import { useLocale } from '#renderer/i18n/use-translate.ts';
import { box_attributes, value_props } from './cell-box.ts';
import type { FieldCellProps } from './cell-props.ts';
import { cell_editability } from './edit-values.ts';
import { BooleanCell, EditableCell } from './editable-cell.tsx';
import { FieldValue } from './field-value.tsx';
import { can_expand, FocusableReadCell } from './read-only-cell.tsx';

/** The cell of a field that is neither a secret nor sensitive: editable, locked or read-only. */
export function StandardFieldCell(cell: FieldCellProps) {
  useLocale();
  const editability = cell_editability(cell.descriptor, cell.value, cell.onCommit !== undefined);
  if (editability.editable) {
    return cell.descriptor.type === 'boolean' ? <BooleanCell cell={cell} /> : <EditableCell cell={cell} />;
  }
  if (editability.locked) return <FocusableReadCell cell={cell} lock={editability} />;
  if (can_expand(cell)) return <FocusableReadCell cell={cell} />;
  return (
    <div {...box_attributes(cell, 'read-only')}>
      <FieldValue {...value_props(cell)} />
    </div>
  );
}
