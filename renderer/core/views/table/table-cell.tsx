import { useCellEditors } from '../cells/cell-editors.tsx';
import { FieldCell } from '../cells/field-cell.tsx';
import { color_rule_cell_style, match_cell_color_rule } from '../model/color-rules.ts';
import { field_value, resolve_descriptor_for_row, row_as_seen } from '../model/field-descriptor.ts';
import { field_family } from '../model/field-families.ts';
import type { ColumnFormat, FieldDescriptor, FieldFamily, Row } from '../model/types.ts';
import { FamilyCell } from './family-cell.tsx';
import type { InteractiveTableProps, TableColumnEntry } from './types.ts';

/** What all cells of a table have in common. */
export type CellSettings = Pick<InteractiveTableProps, 'onCommitCell' | 'relation_inputs' | 'colorRules'> & {
  /** Rows take the height of their content. */
  hauteurAuContenu: boolean;
};

type ColumnCellProps = { column: TableColumnEntry; row: Row; rowLabel: string; settings: CellSettings };

/** The content of one row in one column, whatever the column's kind. */
export function column_cell({ column, row, rowLabel, settings }: ColumnCellProps) {
  const family_cell = (famille: FieldFamily, sources: readonly FieldDescriptor[]) => (
    <FamilyCell
      famille={famille}
      sources={sources}
      row={row}
      onCommitCell={settings.onCommitCell}
      hauteurAuContenu={settings.hauteurAuContenu}
      rowLabel={rowLabel}
    />
  );
  switch (column.kind) {
    case 'field':
      return <TableCell row={row} descriptor={column.descriptor} format={column.display_format} settings={settings} />;
    case 'group':
      // A table has up to ten relation columns: side by side in one cell, none would have room for a chip.
      if (column.display_format === 'chips' && column.sources.every((member) => field_family(member) === 'relations')) {
        return family_cell('relations', column.sources);
      }
      return column.sources.map((member) => (
        <div
          key={member.key}
          role="group"
          aria-label={member.label}
          title={member.label}
          className="flex min-w-0 flex-1 overflow-clip border-border-subtle not-last:border-e"
        >
          <TableCell row={row} descriptor={member} format={column.display_format} settings={settings} />
        </div>
      ));
    case 'family':
      return family_cell(column.famille, column.sources);
  }
}

type TableCellProps = { row: Row; descriptor: FieldDescriptor; format?: ColumnFormat; settings: CellSettings };

/** One value of one field, coloured by the view's rules. */
export function TableCell({ row, descriptor, format, settings }: TableCellProps) {
  const { onCommitCell, colorRules, relation_inputs } = settings;
  const { RelationFieldEditor } = useCellEditors();
  const resolved = resolve_descriptor_for_row(descriptor, row);
  const value = field_value(descriptor, row);
  const commit =
    onCommitCell &&
    ((next: unknown, seen?: unknown) => onCommitCell(row_as_seen(row, descriptor.key, seen), descriptor.key, next));

  const declaration = relation_inputs?.[descriptor.key];
  if (declaration && RelationFieldEditor) {
    return (
      <RelationFieldEditor
        descriptor={resolved}
        declaration={declaration}
        value={Array.isArray(value) ? value : []}
        place="table"
        disabled={!commit || resolved.editable === false || resolved.readOnly === true}
        onCommit={commit}
      />
    );
  }

  const { tone, fill } = color_rule_cell_style(colorRules ? match_cell_color_rule(colorRules, descriptor, row) : null);
  return (
    <FieldCell
      value={value}
      descriptor={resolved}
      display_format={format}
      onCommit={commit}
      tone={tone}
      fill={fill}
      rangeeHaute={settings.hauteurAuContenu}
    />
  );
}
