import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { is_blank_value, is_list, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { constraint_help, FORMAT_EXAMPLES, satisfies_constraints } from './creation-checks.ts';

type Fields = readonly FieldDescriptor[];

const LABEL_KEY = 'label';

/** A field that can name the new record. */
export function is_designation_field({ creation, sensible, type }: FieldDescriptor): boolean {
  return creation === 'requis' && sensible !== true && (type === 'text' || type === 'text_multiline');
}

function applies({ condition }: FieldDescriptor, values: Row): boolean {
  if (!condition) return true;
  const value = values[condition.attribut_code];
  return is_list(value) ? value.includes(condition.valeur) : value === condition.valeur;
}

/** The fields to enter, required ones first. "label" is only asked for when it is required or nothing else names the record. */
export function shown_creation_fields(fields: Fields, values: Row): FieldDescriptor[] {
  const has_other_name = fields.some((field) => field.key !== LABEL_KEY && is_designation_field(field));
  const rank = ({ key, creation }: FieldDescriptor) => (key === LABEL_KEY ? 0 : creation === 'requis' ? 1 : 2);
  return fields
    .filter((field) => field.creation !== undefined && applies(field, values))
    .filter(({ key, creation }) => key !== LABEL_KEY || creation === 'requis' || !has_other_name)
    .map((field) => ({
      ...field,
      creation: field.key === LABEL_KEY ? 'requis' : field.creation,
      aide: constraint_help(field.contraintes) ?? field.aide,
      editable: true,
    }))
    .sort((a, b) => rank(a) - rank(b));
}

export function designation_key(shown: Fields): string | undefined {
  return (shown.find(({ key, sensible }) => key === LABEL_KEY && !sensible) ?? shown.find(is_designation_field))?.key;
}

/** Stores an edit, and forgets the values of the fields that no longer apply. `defaults` count for the conditions. */
export function with_edited_value(values: Row, edit: Row, fields: Fields, defaults: Row = {}): Row {
  const edited = { ...values, ...edit };
  const dropped = fields.filter((field) => !applies(field, { ...defaults, ...edited })).map(({ key }) => key);
  return Object.fromEntries(Object.entries(edited).filter(([key]) => !dropped.includes(key)));
}

export type CreationPayload =
  { ok: true; payload: Record<string, unknown> } | { ok: false; key: string; error: MessageDescriptor };

/** The values to send, or what is wrong with the first faulty field. */
export function creation_payload(shown: Fields, values: Row): CreationPayload {
  const payload: Record<string, unknown> = {};
  for (const { key, label, creation, contraintes } of shown) {
    const value = values[key];
    const field = label.replace(/ \*$/, '');
    if (is_blank_value(value)) {
      if (creation !== 'requis') continue;
      return { ok: false, key, error: describe_message('generated.creation.required_field', { field }) };
    }
    if (!satisfies_constraints(value, contraintes)) {
      const example = own_entry(FORMAT_EXAMPLES, key);
      const error = example
        ? describe_message('generated.creation.format_example', { field, example })
        : describe_message('generated.creation.format_invalid', { field });
      return { ok: false, key, error };
    }
    payload[key] = value;
  }
  return { ok: true, payload };
}
