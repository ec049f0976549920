import { EntitesCapabilityError } from '#renderer/app/clients/directory.ts';
import { error_text, refusal_sentence } from '#renderer/app/errors/capability-error.ts';
import { RefusedCall } from '#renderer/app/errors/refused-call.ts';
import { thrown_message } from '#renderer/app/errors/thrown-message.ts';
import { find_field } from '#renderer/core/views/model/field-descriptor.ts';
import type { FieldConstraints, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

type Fields = readonly FieldDescriptor[];

/** A value that each format accepts, by attribute: a format is easier to see than to describe. */
export const FORMAT_EXAMPLES: Readonly<Record<string, string>> = {
  numero_securite_sociale: '1 84 12 76 451 089 46',
  iban: 'FR76 3000 1007 9412 3456 7890 185',
  siren: '123 456 789',
  siret: '123 456 789 00012',
  rna: 'W123456789',
  tva_intra: 'FR 12 123456789',
  lei: '969500ABCDEF12345678',
  neq: '1234567890',
  code_naf: '69.10Z',
  cadastral_municipality_code: '69123',
  prefixe_cadastral: '000',
  section_cadastrale: 'AB',
  numero_parcelle: '123',
  numero_copropriete: 'AB1-234-567',
};

const FORMAT_REFUSAL = /ATTRIBUT_FORMAT_INVALIDE|ATTRIBUT_VALEUR_HORS_SYSTEME|PARCELLE_FORMAT_FR_INVALIDE/;
const OUTSIDE_LIST = 'ATTRIBUT_VALEUR_HORS_SYSTEME : ';
const QUOTED_CODE = /«\s([^«\n]*?)\s»/;

/** The names of the constraints that the server checks. The others are only advice. */
export function enforced_constraints(contraintes: FieldConstraints | undefined): ReadonlySet<string> {
  const listed = is_list(contraintes?.enforced) ? contraintes.enforced : [];
  return new Set(listed.filter((name) => typeof name === 'string'));
}

export function satisfies_constraints(value: unknown, contraintes: FieldConstraints | undefined): boolean {
  if (!contraintes) return true;
  const { regex, uppercase, allowed_values } = contraintes;
  const enforced = enforced_constraints(contraintes);
  const text = typeof value === 'string' ? value.trim() : undefined;

  if (enforced.has('regex') && typeof regex === 'string') {
    if (text === undefined || !matches_pattern(regex, uppercase === true ? text.toUpperCase() : text)) return false;
  }
  if (enforced.has('allowed_values') && is_list(allowed_values)) {
    return allowed_values.some((entry) => typeof entry === 'string' && entry.toLowerCase() === text?.toLowerCase());
  }
  return true;
}

function matches_pattern(pattern: string, text: string): boolean {
  try {
    // bounded: the vocabulary's patterns are linear, as `npm run check` makes sure
    return new RegExp(pattern).test(text);
  } catch {
    // The pattern is in a dialect that only the server reads: it checks the value itself.
    return true;
  }
}

/** The declared help, for a field with a constraint that nothing enforces. */
export function constraint_help(contraintes: FieldConstraints | undefined): string | undefined {
  if (typeof contraintes?.aide !== 'string') return undefined;
  const enforced = enforced_constraints(contraintes);
  const is_advice = (name: 'regex' | 'allowed_values') => (contraintes[name] ?? null) !== null && !enforced.has(name);
  return (['regex', 'allowed_values'] as const).some(is_advice) ? contraintes.aide.trim() || undefined : undefined;
}

/**
 * Why an entity could not be changed. The value at fault may be another than the edited one, such as one that its list
 * has deactivated: then the server's own sentence says which, and what to do.
 */
export function edit_error_message(error: unknown, t: Translate, fields: Fields): string {
  const text = thrown_message(error);
  if (!text.startsWith(OUTSIDE_LIST)) return creation_error_message(error, t, fields);
  const sentence = text.slice(OUTSIDE_LIST.length);
  const label = field_label(fields, QUOTED_CODE.exec(sentence)?.[1] ?? '');
  return with_field_label(sentence, fields).replace(` (${label})`, '');
}

/** Why an entity could not be created. */
export function creation_error_message(error: unknown, t: Translate, fields: Fields): string {
  const text = thrown_message(error);
  if (!(error instanceof EntitesCapabilityError)) return error_text(error);
  if (error.code === 'nature_hors_perimetre') return t('generated.creation.nature_out_of_scope');
  // The server says which identifier it is: the form compares by name only.
  if (error.code === 'doublon_signale') return `${t('generated.creation.duplicate_warning')}. ${text}`;
  if (error.code === 'attribut_non_applicable') return with_field_label(text, fields);
  if (error.code !== 'refus_metier') return text;
  if (text.includes('ATTRIBUT_OBLIGATOIRE_MANQUANT')) return t('generated.creation.required_missing');
  if (!FORMAT_REFUSAL.test(text)) return with_field_label(text, fields);
  return t('generated.creation.format_invalid', { field: field_label(fields, QUOTED_CODE.exec(text)?.[1] ?? '') });
}

const refused_with = (error: unknown, code: string) => error instanceof RefusedCall && error.code === code;

/** The column whose missing value kept a row from being created; the server's sentence begins with it. */
export const missing_column = (error: unknown) =>
  refused_with(error, 'REQUIRED_VALUE') ? /^[\w-]+/.exec(thrown_message(error))?.[0] : undefined;

/** Why a row of one of the firm's own tables could not be created. */
export function row_creation_error_message(error: unknown, t: Translate, fields: Fields): string {
  const required_key = missing_column(error);
  if (required_key) return t('generated.creation.required_field', { field: field_label(fields, required_key) });
  if (thrown_message(error).includes('OBLIGATOIRE')) return t('generated.creation.required_missing');
  // The row may exist all the same.
  if (refused_with(error, 'network_error')) return t('app.invoke_errors.unreachable');
  return with_field_label(notebook_failure_text(error, t, 'notebook.assistant.creation_error'), fields);
}

/** Why a change to the firm's own tables was not made. `general` is shown when nothing better is known. */
export function notebook_failure_text(error: unknown, t: Translate, general: TextKey): string {
  const refusal = error instanceof RefusedCall ? refusal_sentence(error) : undefined;
  return refusal ?? t(is_malformed(error) ? 'notebook.assistant.validation_error' : general);
}

/** A request or an answer that breaks its contract. */
const is_malformed = (error: unknown) => error instanceof Error && error.name === 'ZodError';

/** The server names an attribute by its code, which the user has never seen. */
function with_field_label(text: string, fields: Fields): string {
  return text.replace(QUOTED_CODE, (quoted, code: string) => quoted.replace(code, () => field_label(fields, code)));
}

function field_label(fields: Fields, key: string): string {
  return find_field(fields, key)?.label ?? key;
}
