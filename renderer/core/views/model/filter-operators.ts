import type { TextKey } from '#renderer/i18n/translate.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { has_enum_values, visible_fields } from './field-descriptor.ts';
import { compared_value, same_row } from './field-text.ts';
import type { FieldDescriptor, FilterOperator, FilterValue, RowAccessor } from './types.ts';
import { is_list, value_text } from './unknown-values.ts';

export type OperatorValueEditor = 'none' | 'select' | 'multiselect' | 'number' | 'date' | 'text';
export type FilterValueOption = { value: string; label: string };

export const FILTER_OPERATORS: readonly FilterOperator[] = [
  'contains',
  'not_contains',
  'is',
  'is_not',
  'is_any_of',
  'has_any_of',
  'has_none_of',
  'eq',
  'neq',
  'gt',
  'lt',
  'gte',
  'lte',
  'before',
  'after',
  'is_true',
  'is_false',
  'is_empty',
  'is_not_empty',
  'is_linked_to',
  'starts_with',
  'not_starts_with',
  'ends_with',
  'not_ends_with',
  'has_all_of',
  'on_or_before',
  'on_or_after',
];

export const OPERATOR_LABELS = {
  contains: 'core.filter_builder.operator_contains',
  not_contains: 'core.filter_builder.operator_not_contains',
  is: 'core.filter_builder.operator_is',
  is_not: 'core.filter_builder.operator_is_not',
  is_any_of: 'core.filter_builder.operator_is_any_of',
  has_any_of: 'core.filter_builder.operator_has_any_of',
  has_none_of: 'core.filter_builder.operator_has_none_of',
  eq: 'core.filter_builder.operator_equal',
  neq: 'core.filter_builder.operator_not_equal',
  gt: 'core.filter_builder.operator_greater',
  lt: 'core.filter_builder.operator_less',
  gte: 'core.filter_builder.operator_greater_or_equal',
  lte: 'core.filter_builder.operator_less_or_equal',
  before: 'core.filter_builder.operator_before',
  after: 'core.filter_builder.operator_after',
  is_true: 'core.filter_builder.operator_is_true',
  is_false: 'core.filter_builder.operator_is_false',
  is_empty: 'core.filter_builder.operator_is_empty',
  is_not_empty: 'core.filter_builder.operator_is_not_empty',
  is_linked_to: 'core.filter_builder.operator_is_linked_to',
  starts_with: 'core.filter_builder.operator_starts_with',
  not_starts_with: 'core.filter_builder.operator_not_starts_with',
  ends_with: 'core.filter_builder.operator_ends_with',
  not_ends_with: 'core.filter_builder.operator_not_ends_with',
  has_all_of: 'core.filter_builder.operator_has_all_of',
  on_or_before: 'core.filter_builder.operator_on_or_before',
  on_or_after: 'core.filter_builder.operator_on_or_after',
} as const satisfies Record<FilterOperator, TextKey>;

export const VALUELESS_OPERATORS: readonly FilterOperator[] = ['is_true', 'is_false', 'is_empty', 'is_not_empty'];

const PRESENCE = ['is_empty', 'is_not_empty'] as const;
const IDENTITY = ['is', 'is_not', ...PRESENCE] as const;
const CHOICE = ['is', 'is_not', 'is_any_of', ...PRESENCE] as const;
const DAY = ['is', 'before', 'on_or_before', 'after', 'on_or_after', ...PRESENCE] as const;
const TEXT = [
  'is',
  'is_not',
  'contains',
  'not_contains',
  'starts_with',
  'not_starts_with',
  'ends_with',
  'not_ends_with',
  ...PRESENCE,
] as const;

/** In the order in which editors offer them; a new condition starts with the first. */
export const OPERATORS_BY_TYPE: Readonly<Record<FieldType, readonly FilterOperator[]>> = {
  text: TEXT,
  text_multiline: TEXT,
  adresse: TEXT,
  identifiant: TEXT,
  text_array: ['has_any_of', 'has_all_of', 'has_none_of', ...PRESENCE],
  enum: CHOICE,
  role: CHOICE,
  provenance: CHOICE,
  statut: CHOICE,
  number: ['eq', 'neq', 'gt', 'lt', 'gte', 'lte', ...PRESENCE],
  boolean: ['is_true', 'is_false'],
  date: DAY,
  timestamp: DAY,
  uuid: IDENTITY,
  relation: IDENTITY,
  link: [],
  record_ref: [],
  long_text: [],
  jsonb: [],
  date_precision: [],
};

const EDITORS_BY_TYPE: Partial<Record<FieldType, OperatorValueEditor>> = {
  text_array: 'multiselect',
  number: 'number',
  date: 'date',
  timestamp: 'date',
  boolean: 'none',
};

export function operator_takes_value(operator: FilterOperator): boolean {
  return !VALUELESS_OPERATORS.includes(operator);
}

export function field_operators(descriptor: FieldDescriptor): readonly FilterOperator[] {
  const of_type = OPERATORS_BY_TYPE[descriptor.type];
  return (
    descriptor.lectureGlobale?.operateurs ??
    descriptor.filterOperators?.filter((operator) => of_type.includes(operator)) ??
    of_type
  );
}

export function filterable_fields(descriptors: readonly FieldDescriptor[]): FieldDescriptor[] {
  return visible_fields(descriptors).filter(
    ({ filterable, type }) => filterable !== false && OPERATORS_BY_TYPE[type].length > 0,
  );
}

/** The kind of input in which the value of a condition is entered. */
export function operator_value_editor(descriptor: FieldDescriptor, operator: FilterOperator): OperatorValueEditor {
  if (!operator_takes_value(operator)) return 'none';
  if (operator === 'is_linked_to') return 'select';
  // A relation column is a list, but the back end searches it for a text.
  if (operator === 'contains' && descriptor.lectureGlobale) return 'text';
  if (descriptor.type === 'enum' || has_enum_values(descriptor)) {
    // The operators of a list field compare lists, whether or not its values are declared.
    return operator === 'is_any_of' || descriptor.type === 'text_array' ? 'multiselect' : 'select';
  }
  return EDITORS_BY_TYPE[descriptor.type] ?? 'text';
}

export function empty_operand_for(descriptor: FieldDescriptor, operator: FilterOperator): string | string[] | null {
  const editor = operator_value_editor(descriptor, operator);
  if (editor === 'none') return null;
  return editor === 'multiselect' ? [] : '';
}

/** Keeps the value when both operators use the same kind of input. */
export function carry_operand_on_operator_change<Value extends FilterValue>(
  descriptor: FieldDescriptor,
  old_operator: FilterOperator,
  new_operator: FilterOperator,
  value: Value,
): Value | string | string[] | null {
  const same_input =
    operator_value_editor(descriptor, old_operator) === operator_value_editor(descriptor, new_operator);
  return same_input ? value : empty_operand_for(descriptor, new_operator);
}

/** The choices of a select input: the declared ones, else the items that the rows hold. */
export function filter_value_options<Item>(
  descriptor: FieldDescriptor,
  rows: readonly Item[],
  row_of: RowAccessor<Item> = same_row,
): FilterValueOption[] {
  const is_list_field = descriptor.type === 'text_array';
  const declared = has_enum_values(descriptor) || !is_list_field ? descriptor.enumValues : descriptor.dynamicOptions;
  if (declared?.length) return declared.map(({ value, label }) => ({ value, label }));
  if (!is_list_field) return [];

  const items = new Set<string>();
  for (const row of rows) {
    const value = compared_value(descriptor, row_of(row));
    if (is_list(value)) for (const item of value) items.add(value_text(item).trim());
  }
  items.delete('');
  const { compare } = new Intl.Collator('fr', { sensitivity: 'base' });
  return [...items].sort(compare).map((value) => ({ value, label: value }));
}
