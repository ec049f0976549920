import type { FieldType } from '../types/field-type.ts';
import type { DeclaredEnumValue, ProjectionColumn } from '../types/projection.ts';

type ColumnOptions = Partial<Omit<ProjectionColumn, 'key' | 'field_type'>>;

/** `label` is the end of the label's message key; an own `label_key` among the options replaces the whole key. */
export type ColumnRow = [key: string, field_type: FieldType, label: string, options?: ColumnOptions];

export const READ_ONLY: ColumnOptions = { editable: false };

/** The columns of a projection, one a row. `common` holds for all of them. */
export function columns(label_prefix: string, rows: ColumnRow[], common: ColumnOptions = {}): ProjectionColumn[] {
  return rows.map(([key, field_type, label, options]) => ({
    key,
    label_key: `${label_prefix}.${label}`,
    field_type,
    ...common,
    ...options,
  }));
}

export type EnumValueRow = [value: string, label: string, tone?: DeclaredEnumValue['tone']];

/** The values of an enumeration, one a row. */
export function enum_values(label_prefix: string, rows: EnumValueRow[]): DeclaredEnumValue[] {
  return rows.map(([value, label, tone]) => ({ value, label_key: `${label_prefix}.${label}`, ...(tone && { tone }) }));
}
