import type { FieldType } from '../types/field-type.ts';
import type { DeclaredEnumValue, ProjectionColumn } from '../types/projection.ts';

/** The values of an enumeration, one a row. */
export type EnumValueRow = [value: string, label: string, tone?: DeclaredEnumValue['tone']];

type ColumnOptions = Partial<Omit<ProjectionColumn, 'key' | 'label_key' | 'field_type' | 'enum_values'>> & {
  values?: EnumValueRow[];
};

/** `label` is the end of the label's message key, or another whole key. */
export type ColumnRow = [key: string, field_type: FieldType, label: string, options?: ColumnOptions];

export const READ_ONLY: ColumnOptions = { editable: false };
export const EDITABLE: ColumnOptions = { editable: true };
export const ALWAYS_SHOWN: ColumnOptions = { non_masquable: true };
/** For the column that names the rows: it takes the room that the others leave. */
export const FILL: ColumnOptions = { column_width: 'fill' };

const whole_key = (label_prefix: string, label: string) => (label.includes('.') ? label : `${label_prefix}.${label}`);

/** Builds the columns of a projection from rows. `common` applies to all of them. */
export function columns(label_prefix: string, rows: ColumnRow[], common: ColumnOptions = {}): ProjectionColumn[] {
  return rows.map(([key, field_type, label, row_options]) => {
    const { values, ...options } = { ...common, ...row_options };
    return {
      key,
      label_key: whole_key(label_prefix, label),
      field_type,
      ...options,
      ...(values && { enum_values: enum_values(label_prefix, values) }),
    };
  });
}

/** The same for columns that take no more room than their content, except those that are `FILL`. */
export function compact_columns(label_prefix: string, rows: ColumnRow[], common: ColumnOptions = {}) {
  return columns(label_prefix, rows, { column_width: 'compact', ...common });
}

/** A column whose values are declared with it; `label` and the values' labels share the prefix. */
export function enum_column(key: string, label: string, values: EnumValueRow[], options?: ColumnOptions): ColumnRow {
  return [key, 'enum', label, { ...options, values }];
}

export function enum_values(label_prefix: string, rows: EnumValueRow[]): DeclaredEnumValue[] {
  return rows.map(([value, label, tone]) => ({
    value,
    label_key: whole_key(label_prefix, label),
    ...(tone && { tone }),
  }));
}
