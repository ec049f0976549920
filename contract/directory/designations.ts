import { trim_spaces } from '#contract/kit/text-limits.ts';

/** Values of a record by attribute code, as they are stored. */
export type AttributeValues = Readonly<Record<string, unknown>>;

/** The attributes that hold the whole name, best first. */
export const NAME_DESIGNATION_KEYS = ['denomination', 'label', 'title'] as const;
export const CADASTRAL_REFERENCE_KEY = 'reference_cadastrale';

/** All attributes that a designation is made of. */
export const DESIGNATION_KEYS = [
  ...NAME_DESIGNATION_KEYS,
  'cadastral_municipality_code',
  'prefixe_cadastral',
  'section_cadastrale',
  'numero_parcelle',
  'pays',
  CADASTRAL_REFERENCE_KEY,
  'prenoms',
  'nom',
] as const;

/** In Unicode code points. */
export const DESIGNATION_MAX = 256;

/** The name by which a person, a company or a place is known. */
export function entity_designation(values: AttributeValues): string | null {
  const designation = trim_spaces(whole_name(values) ?? person_name(values));
  if (designation.length <= DESIGNATION_MAX) return designation || null;
  return [...designation].slice(0, DESIGNATION_MAX).join('');
}

/** The form in which two designations are compared: French parcels by their compact reference. */
export function normalized_designation(values: AttributeValues): string | null {
  return cadastral_reference(values) ?? entity_designation(values);
}

const REFERENCE_PARTS = {
  commune: /^(?:[0-9]{2}|2A|2B)[0-9]{3}$/,
  prefix: /^[0-9]{1,3}$/,
  section: /^[A-Z0-9]{1,2}$/,
  number: /^[0-9]{1,4}$/,
};

/** The 14-character French cadastral reference of a parcel. There is none if a part is missing, invalid or foreign. */
export function cadastral_reference(values: AttributeValues): string | null {
  return reference_parts(values)?.join('') ?? null;
}

function reference_parts(values: AttributeValues): string[] | null {
  const country = trimmed_text_of(values['pays'])?.toLowerCase() ?? '';
  if (country !== '' && country !== 'fr') return null;
  const commune = upper_keep_eszett(trimmed_text_of(values['cadastral_municipality_code']) ?? '');
  const prefix = trimmed_text_of(values['prefixe_cadastral']) || '000';
  const section = upper_keep_eszett(trimmed_text_of(values['section_cadastrale']) ?? '');
  const number = trimmed_text_of(values['numero_parcelle']) ?? '';
  const is_valid =
    REFERENCE_PARTS.commune.test(commune) &&
    REFERENCE_PARTS.prefix.test(prefix) &&
    REFERENCE_PARTS.section.test(section) &&
    REFERENCE_PARTS.number.test(number);
  return is_valid ? [commune, prefix.padStart(3, '0'), section.padStart(2, '0'), number.padStart(4, '0')] : null;
}

function whole_name(values: AttributeValues): string | null {
  const name = NAME_DESIGNATION_KEYS.map((key) => value_text(values[key])).find(is_filled);
  const reference = value_text(values[CADASTRAL_REFERENCE_KEY]);
  return name ?? reference_parts(values)?.join(' ') ?? (is_filled(reference) ? reference : null);
}

function person_name(values: AttributeValues): string {
  const surname = value_text(values['nom']);
  const parts = [given_names_text(values['prenoms']), surname === null ? null : upper_keep_eszett(surname)];
  return parts.filter((part) => part !== null).join(' ');
}

/** Given names are a text, or a list of texts. */
export function given_names_text(value: unknown): string | null {
  const names = Array.isArray(value) ? value : [value];
  const texts = names.filter((name) => typeof name === 'string').map(trim_spaces);
  return trim_spaces(texts.filter((text) => text !== '').join(' ')) || null;
}

/** Values that aren't strings are converted to JSON. */
export function value_text(value: unknown): string | null {
  if (value === null || value === undefined) return null;
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** "ß" stays: in capitals it would become "SS", another name. */
export function upper_keep_eszett(text: string): string {
  return text
    .split('ß')
    .map((part) => part.toUpperCase())
    .join('ß');
}

function trimmed_text_of(value: unknown): string | null {
  const text = value_text(value);
  return text === null ? null : trim_spaces(text);
}

const is_filled = (text: string | null): text is string => text !== null && trim_spaces(text) !== '';
