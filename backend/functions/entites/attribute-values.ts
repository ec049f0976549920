import { COMPARED_VALUE_MAX } from '#contract/directory/entity-creation.ts';
import { REVEALED_VALUE_MAX } from '#contract/directory/entity-records.ts';
import { is_full_date } from '#contract/kit/full-dates.ts';
import { json_bounds_violation } from '#contract/kit/json-bounds.ts';
import { tidy_name } from '#contract/kit/text-limits.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { refuse } from '../../http/refusals.ts';

/** By attribute code; null where there is no value. */
export type Values = Record<string, unknown>;

/** The creation form matches these codes, and reads the attribute between the quotation marks. */
type FaultCode = 'ATTRIBUT_OBLIGATOIRE_MANQUANT' | 'ATTRIBUT_FORMAT_INVALIDE' | 'ATTRIBUT_VALEUR_HORS_SYSTEME';

export const attribute_fault = (
  fault: FaultCode | 'PARCELLE_FORMAT_FR_INVALIDE',
  code: string,
  sentence: string,
  details = {},
) => refuse('refus_metier', `${fault} : « ${code} » ${sentence}`, { attribut_code: code, ...details });

/**
 * Normalises a value for storage: trimmed, upper-cased where the attribute requires it, null when empty. Throws when
 * its type or an enforced constraint rejects it.
 */
export function kept_value(attribute: ProfileAttribute, given: unknown): unknown {
  if (json_bounds_violation({ given })) throw too_long(attribute);
  const value = typed_value(attribute, given);
  if (attribute.sensible && JSON.stringify(value).length > REVEALED_VALUE_MAX) throw too_long(attribute);
  // Contacts, identifiers and other names are also kept in tables of their own, which hold shorter values.
  const is_compared = attribute.miroir !== null || attribute.stockage === 'name_variant';
  if (is_compared && [value].flat().some((item) => String(item).length > COMPARED_VALUE_MAX)) throw too_long(attribute);
  return value;
}

function typed_value(attribute: ProfileAttribute, given: unknown): unknown {
  if (attribute.cardinalite === 'unique' || attribute.type_champ === 'text_array')
    return single_value(attribute, given);
  if (given === null || given === undefined) return null;
  if (!Array.isArray(given)) throw wrong_format(attribute);
  const values = given.map((item) => single_value(attribute, item)).filter((item) => item !== null);
  return values.length === 0 ? null : values;
}

function single_value(attribute: ProfileAttribute, given: unknown): unknown {
  const value = cleaned(given);
  if (value === null) return null;
  const reads = VALUE_READERS[attribute.type_champ];
  const read = reads ? reads(value) : value;
  if (read === undefined) throw wrong_format(attribute);
  return constrained(attribute, read);
}

function cleaned(given: unknown): unknown {
  if (given === undefined || given === null) return null;
  if (typeof given === 'string') return tidy_name(given) || null;
  if (!Array.isArray(given)) return given;
  const items = given.map(cleaned).filter((item) => item !== null);
  return items.length === 0 ? null : items;
}

const text = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** Parsers by field type; each returns undefined for an invalid value. Types without a parser accept any JSON. */
const VALUE_READERS: Readonly<Record<string, (value: unknown) => unknown>> = {
  text,
  text_multiline: text,
  enum: text,
  text_array: (value) =>
    Array.isArray(value) ? (value.every((item) => typeof item === 'string') ? value : undefined) : text_list(value),
  number: (value) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined),
  boolean: (value) => (typeof value === 'boolean' ? value : undefined),
  date: (value) => (is_full_date(value) ? value : undefined),
  timestamp: (value) => (typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : undefined),
};

const text_list = (value: unknown) => (typeof value === 'string' ? [value] : undefined);

function constrained(attribute: ProfileAttribute, value: unknown): unknown {
  const { regex, uppercase, allowed_values, enforced = [] } = attribute.contraintes;
  if (typeof value !== 'string') return value;
  const kept = uppercase ? value.toUpperCase() : value;
  // bounded: the vocabulary's patterns are linear, as `npm run check` makes sure
  if (regex !== undefined && enforced.includes('regex') && !new RegExp(regex).test(kept)) {
    throw wrong_format(attribute);
  }
  const is_allowed = allowed_values?.some((allowed) => allowed.toLowerCase() === kept.toLowerCase()) ?? true;
  if (enforced.includes('allowed_values') && !is_allowed) throw outside_system(attribute, allowed_values);
  return kept;
}

export const missing = ({ code, label }: ProfileAttribute) =>
  attribute_fault('ATTRIBUT_OBLIGATOIRE_MANQUANT', code, `est obligatoire (${label}).`);

const wrong_format = ({ code, label }: ProfileAttribute) =>
  attribute_fault('ATTRIBUT_FORMAT_INVALIDE', code, `a un format invalide (${label}).`);

const too_long = ({ code, label }: ProfileAttribute) =>
  attribute_fault('ATTRIBUT_FORMAT_INVALIDE', code, `a une valeur trop longue (${label}).`);

/** `valeurs` are the codes to choose from: an external assistant sees no list. */
export const outside_system = ({ code, label }: ProfileAttribute, valeurs?: readonly string[]) =>
  attribute_fault('ATTRIBUT_VALEUR_HORS_SYSTEME', code, `a une valeur que sa liste ne propose pas (${label}).`, {
    valeurs,
  });

/** Whether the attribute's condition is met by the other values. */
export function applies(attribute: ProfileAttribute, values: Values): boolean {
  if (attribute.condition_code === null) return true;
  const deciding = values[attribute.condition_code];
  return Array.isArray(deciding)
    ? deciding.includes(attribute.condition_valeur)
    : deciding === attribute.condition_valeur;
}
