import { declared_enum_options } from '#renderer/core/processes/projection-columns.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { declared_key, type MessageParameters, translate } from '#renderer/i18n/translate.ts';
import type { ProcessFormField } from '#renderer/manifest/types/projection.ts';
import type { ProcessusConfirmeDeclareProps } from './dialog-props.ts';

type FieldInputs = Pick<ProcessusConfirmeDeclareProps, 'options' | 'field_states'>;

/** The text of a key that a declaration carries. */
export function declared_text(key: string, parameters?: MessageParameters): string {
  return translate(declared_key(key), parameters);
}

export function optional_text(key: string | undefined): string | undefined {
  return key === undefined ? undefined : declared_text(key);
}

/** The field with the label and placeholder that suit what the form holds now. */
export function worded_field(field: ProcessFormField, values: Readonly<Record<string, unknown>>): ProcessFormField {
  const other = field.wording_when;
  if (!other || values[other.field] !== other.value) return field;
  return { ...field, label_key: other.label_key, placeholder_key: other.placeholder_key };
}

export function process_field_descriptor(field: ProcessFormField, inputs: FieldInputs): FieldDescriptor {
  const state = inputs.field_states?.[field.state_context ?? field.key];
  const has_live_state = state !== undefined || field.state_context !== undefined;
  return {
    key: field.key,
    label: declared_text(field.label_key),
    type: field.field_type === 'relation' ? 'text_array' : field.field_type,
    ...(field.read_only && { readOnly: true, readEmptyText: optional_text(field.placeholder_key) }),
    localeDate: field.field_type === 'date',
    columnWidth: field.column_width,
    numberFormat: field.number_format,
    numberUnit: optional_text(field.number_unit_key),
    enumValues: field_choices(field, inputs),
    write_only_secret: field.write_only_secret,
    creation: field.required ? 'requis' : 'facultatif',
    aide: optional_text(field.help_key),
    ...state,
    // A field that waits for its state is locked until the state arrives.
    ...(has_live_state && { editable: !field.read_only && state !== undefined && !state.lockedReason }),
  };
}

function field_choices(field: ProcessFormField, { options }: FieldInputs): readonly EnumOption[] | undefined {
  const { options_context, enum_values, empty_value, empty_label_key } = field;
  if (!options_context) return enum_values && declared_enum_options(enum_values);
  const given = options?.[options_context] ?? [];
  if (empty_value === undefined || !empty_label_key) return given;
  return [{ value: empty_value, label: declared_text(empty_label_key) }, ...given];
}
