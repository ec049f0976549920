/*
 * Reads loosely shaped values, either a bare text or a record with varying member names, into
 * small objects that a cell can draw. The single-value parsers share one path: `clean_text_part`
 * accepts a bare text, and `first_text_member` searches a record when there is none. The list
 * readers also cut what is shown and report how many values remain. Unusable input gives
 * undefined, null or an empty list instead of an exception.
 */
import { parse_date_precision } from '../model/date-precision.ts';
import { MAIN_MEMBERS } from '../model/field-text.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { is_record } from '../model/unknown-values.ts';

/** Most items shown of a list of values or identifiers. */
export const MAX_SHOWN_VALUES = 12;
export const MAX_TEXT_PART_LENGTH = 256;

export function clean_text_part(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  // The ellipsis comes on top of the limit, so a cut text is 257 characters long. A blank text
  // becomes undefined, which lets callers go on to their next source with `??`.
  return text.length > MAX_TEXT_PART_LENGTH ? `${text.slice(0, MAX_TEXT_PART_LENGTH)}…` : text || undefined;
}

/** Sources name the same part differently: the first of these members that holds a text wins. */
export function first_text_member(value: unknown, names: readonly string[] = []): string | undefined {
  if (!is_record(value)) return undefined;
  // The order of `names` is the priority. A member that holds a number or a blank text is passed
  // over like an absent one.
  return names.map((name) => clean_text_part(value[name])).find((text) => text !== undefined);
}

export type Identifier = { value?: string; kind?: string; country?: string; start?: string; end?: string };

export function parse_identifier(item: unknown): Identifier | null {
  const value = clean_text_part(item) ?? first_text_member(item, MAIN_MEMBERS.identifiant);
  const kind = first_text_member(item, ['type_label', 'type', 'type_code']);
  // A kind without a value is still worth showing; a country or dates alone are not.
  if (value === undefined && kind === undefined) return null;
  return {
    value,
    kind,
    country: first_text_member(item, ['pays', 'pays_code']),
    start: first_text_member(item, ['valide_du', 'debut', 'date_debut']),
    end: first_text_member(item, ['valide_au', 'fin', 'date_fin']),
  };
}

export function parse_identifiers(value: unknown): Identifier[] {
  // A single value is treated as a list of one. The cut comes before parsing, so an unreadable
  // item is not replaced by a later one: 14 items with one unreadable among the first 12 give 11
  // identifiers.
  const items = Array.isArray(value) ? value.slice(0, MAX_SHOWN_VALUES) : [value];
  return items.map(parse_identifier).filter((identifier) => identifier !== null);
}

export function extra_identifier_count(value: unknown): number {
  // Counts raw items past the same limit that `parse_identifiers` applies, so 15 items give 3.
  // Both must be given the same value.
  return Array.isArray(value) ? Math.max(0, value.length - MAX_SHOWN_VALUES) : 0;
}

export function parse_address(value: unknown): { literal?: string; country?: string } | null {
  const literal = clean_text_part(value) ?? first_text_member(value, MAIN_MEMBERS.adresse);
  const country = first_text_member(value, ['pays', 'pays_code', 'country']);
  // Either part is enough; null means that there is nothing to draw.
  return literal || country ? { literal, country } : null;
}

export function parse_role(value: unknown): { role?: string; level?: string } | null {
  const role = clean_text_part(value) ?? first_text_member(value, MAIN_MEMBERS.role);
  const level = first_text_member(value, ['niveau_label', 'niveau', 'categorie', 'level']);
  return role || level ? { role, level } : null;
}

/** Some values of a list, and how many more it holds. */
export type ValueList = { items: readonly unknown[]; more: number };

/** The first values of a field with several. Null when the value is no such list or contradicts itself. */
export function read_several_values(type: FieldDescriptor['type'], value: unknown): ValueList | null {
  // Accepts a bare list as well as a record that holds the list in `valeurs`.
  const list: unknown = is_record(value) ? value.valeurs : value;
  if (!Array.isArray(list)) return null;
  if (list.length === 0) return { items: [], more: 0 };

  const items = list.slice(0, MAX_SHOWN_VALUES);
  // Only the items kept for display are checked, and one unreadable item makes the whole result
  // null.
  const is_readable = (item: unknown) =>
    type === 'date_precision'
      ? parse_date_precision(item) !== null
      : typeof item === 'string' || typeof item === 'number' || typeof item === 'boolean';
  // With 20 values and a total of 50, 12 are shown and 38 remain. A total of 15 for those 20
  // contradicts the list and gives null. A total that is no integer is ignored in favour of the
  // list's length.
  const total = is_record(value) && Number.isInteger(value.total) ? Number(value.total) : list.length;
  return items.every(is_readable) && total >= list.length ? { items, more: total - items.length } : null;
}

/** The values of a `text_array`, which arrive as `{ valeurs, total }` when the server may have cut the list. */
export function read_text_list(descriptor: FieldDescriptor, value: unknown): ValueList {
  if (descriptor.cardinalite !== 'multiple' || !is_record(value)) {
    return { items: Array.isArray(value) ? value : [], more: 0 };
  }
  const items = Array.isArray(value.valeurs) ? value.valeurs : [];
  // The list is not cut here: 10 values with a total of 30 give all 10 and 20 more. A total below
  // the number of values counts as none left.
  return { items, more: typeof value.total === 'number' ? Math.max(0, value.total - items.length) : 0 };
}
