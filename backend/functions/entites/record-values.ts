import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { refuse } from '../../http/refusals.ts';
import { applies, attribute_fault, kept_value, missing, outside_system, type Values } from './attribute-values.ts';
import { derived_values, is_derived } from './derived-values.ts';

/** Some lists are long, such as that of the countries. */
const CHOICES_NAMED_MAX = 300;

export const not_applicable = (code: string, reason: string, details = {}) =>
  refuse('attribut_non_applicable', `L’attribut « ${code} » ${reason}`, { attribut_code: code, ...details });

/** Returns the attribute with this code if it is writable. */
export function writable_attribute(profile: readonly ProfileAttribute[], code: string): ProfileAttribute {
  const attribute = profile.find((candidate) => candidate.code === code);
  if (!attribute) {
    // An external assistant has no form that shows them.
    const attributs = profile.filter((other) => !is_derived(other)).map((other) => other.code);
    throw not_applicable(code, 'n’existe pas pour cette nature dans ce système juridique.', { attributs });
  }
  if (is_derived(attribute)) throw not_applicable(code, 'est calculé à partir des autres.');
  return attribute;
}

/** Validates the values of a whole record, individually and against each other. */
export async function checked_record(
  tx: FirmTransaction,
  profile: readonly ProfileAttribute[],
  given: Values,
): Promise<Values> {
  const values = Object.fromEntries(
    Object.entries(given).map(([code, value]) => [code, kept_value(writable_attribute(profile, code), value)]),
  );
  for (const attribute of profile) {
    const is_filled = (values[attribute.code] ?? null) !== null;
    if (is_filled && !applies(attribute, values)) {
      throw not_applicable(attribute.code, 'ne s’applique pas à cette fiche.');
    }
    if (!is_filled && attribute.obligatoire && !is_derived(attribute) && applies(attribute, values)) {
      throw missing(attribute);
    }
  }
  await check_list_values(tx, profile, values);
  return { ...values, ...(await derived_values(tx, profile, values)) };
}

/** Refuses values that their list doesn't hold, or has deactivated. */
export async function check_list_values(tx: FirmTransaction, profile: readonly ProfileAttribute[], values: Values) {
  const refused = (await read_list_values(tx, profile, values)).find(({ state }) => state !== 'active');
  if (!refused) return;
  const choices = await tx.rows<{ code: string }>(
    'select distinct code from lists_valeurs where referentiel_id = $1 and actif order by code limit $2',
    [refused.attribute.referentiel_id, CHOICES_NAMED_MAX],
  );
  throw outside_system(
    refused.attribute,
    choices.map(({ code }) => code),
  );
}

/** Refuses to change a record that carries a deactivated list value, unless the change is to that very attribute. */
export async function check_no_deactivated_value(
  tx: FirmTransaction,
  profile: readonly ProfileAttribute[],
  stored: Values,
  changed_code: string,
) {
  const deactivated = (await read_list_values(tx, profile, stored)).filter(({ state }) => state === 'deactivated');
  const [first] = deactivated;
  if (!first || deactivated.some(({ attribute }) => attribute.code === changed_code)) return;
  const { code, label } = first.attribute;
  const sentence = `porte une valeur désactivée (${label}) : remplacez-la avant de modifier cette fiche.`;
  throw attribute_fault('ATTRIBUT_VALEUR_HORS_SYSTEME', code, sentence);
}

type ListValue = { attribute: ProfileAttribute; state: 'active' | 'deactivated' | 'unknown' };

/** The state of each value that is taken from a list. */
async function read_list_values(
  tx: FirmTransaction,
  profile: readonly ProfileAttribute[],
  values: Values,
): Promise<ListValue[]> {
  const chosen = profile.flatMap((attribute) => {
    const value = values[attribute.code];
    if (attribute.referentiel_id === null || value === null || value === undefined) return [];
    return (Array.isArray(value) ? value : [value]).map((code) => ({ attribute, code }));
  });
  if (chosen.length === 0) return [];
  const known = await tx.rows<{ place: number; state: ListValue['state'] }>(
    `select place, case when bool_or(actif) then 'active' else 'deactivated' end as state
     from jsonb_to_recordset($1) as chosen (place integer, list uuid, code text)
     join lists_valeurs as valeur on valeur.referentiel_id = chosen.list and valeur.code = chosen.code
     group by place`,
    [chosen.map(({ attribute, code }, place) => ({ place, list: attribute.referentiel_id, code }))],
  );
  const states = new Map(known.map(({ place, state }) => [place, state]));
  return chosen.map(({ attribute }, place) => ({ attribute, state: states.get(place) ?? 'unknown' }));
}
