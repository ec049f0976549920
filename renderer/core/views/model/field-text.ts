import { translate } from '#renderer/i18n/translate.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { on_local_clock } from './calendar-days.ts';
import { format_date_precision, parse_date_precision } from './date-precision.ts';
import { field_value, has_enum_values, has_several_values } from './field-descriptor.ts';
import type { FieldDescriptor, Row } from './types.ts';
import { is_blank_value, is_list, is_record, value_text } from './unknown-values.ts';

type TextReader = (value: unknown) => string;

/** For values held as records: the members that may hold the main text, in order of preference. */
export const MAIN_MEMBERS: Partial<Record<FieldType, readonly string[]>> = {
  adresse: ['label_litteral', 'litteral', 'label', 'valeur'],
  identifiant: ['valeur', 'value', 'numero'],
  role: ['role_label', 'role', 'libelle', 'label', 'code'],
  record_ref: ['label'],
};

/** The default row accessor: the item is the row. */
export function same_row(item: unknown): Row {
  return is_record(item) ? item : {};
}

/** The value that filters, sorts and groups compare: masked where the cell masks it, a cut list without its total. */
export function compared_value(descriptor: FieldDescriptor, row: Row): unknown {
  const value = field_value(descriptor, row);
  return descriptor.cardinalite === 'multiple' && is_record(value) && is_list(value.valeurs) ? value.valeurs : value;
}

/** The text of a stored value. An address, identifier, role or reference held as a record gives its main text. */
export function stored_text(descriptor: FieldDescriptor, value: unknown): string {
  if (typeof value === 'string') return value;
  const members = MAIN_MEMBERS[descriptor.type];
  if (!members) return value_text(value);
  return (is_list(value) ? value : [value]).map((item) => main_text(item, members)).join(',');
}

export function enum_value_label(descriptor: FieldDescriptor, value: unknown): string {
  return enum_label_reader(descriptor)(value);
}

/** The text in which text filters and the quick search look. */
export function value_display_text(descriptor: FieldDescriptor, value: unknown): string {
  return display_text_reader(descriptor)(value);
}

/** `enum_value_label` for many values. Options and labels may be translated at each read, so each is read once. */
export function enum_label_reader(descriptor: FieldDescriptor): TextReader {
  const options = descriptor.enumValues;
  const labels = new Map<string, string>();
  const label_of = (value: unknown) => {
    const text = stored_text(descriptor, value);
    let label = labels.get(text);
    if (label === undefined) {
      label = options?.find((option) => option.value === text)?.label ?? text;
      labels.set(text, label);
    }
    return label;
  };
  if (descriptor.type !== 'text_array') return label_of;
  return (value) => (is_list(value) ? value.map(label_of).join(', ') : label_of(value));
}

/** `value_display_text` for many values. */
export function display_text_reader(descriptor: FieldDescriptor): TextReader {
  const read = typed_text_reader(descriptor);
  return reader_of_each(descriptor, (value) => (value === null || value === undefined ? '' : read(value)));
}

/** Reads all the values of a field that has several. */
export function reader_of_each(descriptor: FieldDescriptor, text_of: TextReader): TextReader {
  if (!has_several_values(descriptor)) return text_of;
  return (value) => (is_list(value) ? value.map(text_of).join(' ') : text_of(value));
}

function typed_text_reader(descriptor: FieldDescriptor): TextReader {
  const { type } = descriptor;
  if (type === 'enum' || has_enum_values(descriptor)) return enum_label_reader(descriptor);
  if (type === 'text_array') return (value) => (is_list(value) ? value.map((item) => value_text(item)).join(' ') : '');
  if (type === 'timestamp') return (value) => on_local_clock(value).slice(0, 16).replace('T', ' ');
  if (type === 'date') return (value) => value_text(value).slice(0, 10);
  if (type === 'date_precision') return date_precision_text;
  if (type !== 'boolean') return (value) => stored_text(descriptor, value);

  const [yes, no] = [translate('core.view_rows.yes'), translate('core.view_rows.no')];
  return (value) => (value === false || value === 0 || value === '' ? no : yes);
}

function date_precision_text(value: unknown): string {
  const parsed = parse_date_precision(value);
  return parsed ? `${format_date_precision(parsed)} ${parsed.date}` : '';
}

function main_text(value: unknown, members: readonly string[]): string {
  if (!is_record(value)) return value_text(value);
  return value_text(members.map((member) => value[member]).find((member) => !is_blank_value(member)));
}
