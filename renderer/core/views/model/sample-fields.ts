import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import type { EnumOption, FieldDescriptor, FilterCondition, FilterOperator, FilterValue, Row } from './types.ts';

/** For tests: a field labelled "Valeur" under the key "v". */
export function field(type: FieldType, members: Partial<FieldDescriptor> = {}): FieldDescriptor {
  return { key: 'v', label: 'Valeur', type, ...members };
}

/** For tests: one row per value, under the key "v". */
export function rows_of(...values: unknown[]): Row[] {
  return values.map((v) => ({ v }));
}

export function options(labels: Record<string, string>): EnumOption[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}

export function condition(operator: FilterOperator, value: FilterValue = null, id = 'c'): FilterCondition {
  return { id, field: 'v', operator, value };
}
