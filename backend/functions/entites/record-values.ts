import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { refuse } from '../../http/refusals.ts';
import { applies, kept_value, missing, outside_system, type Values } from './attribute-values.ts';
import { derived_values, is_derived } from './derived-values.ts';

export const not_applicable = (code: string, reason: string) =>
  refuse('attribut_non_applicable', `L’attribut « ${code} » ${reason}`, { attribut_code: code });

/** The attribute of this code, if it can be given a value here. */
export function writable_attribute(profile: readonly ProfileAttribute[], code: string): ProfileAttribute {
  const attribute = profile.find((candidate) => candidate.code === code);
  if (!attribute) throw not_applicable(code, 'n’existe pas pour cette nature dans ce système juridique.');
  if (is_derived(attribute)) throw not_applicable(code, 'est calculé à partir des autres.');
  return attribute;
}

/** The values of a whole record, checked one by one and together. */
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

/** Refuses values that a list doesn't hold, or has withdrawn. */
export async function check_list_values(tx: FirmTransaction, profile: readonly ProfileAttribute[], values: Values) {
  const chosen = profile.flatMap((attribute) => {
    const value = values[attribute.code];
    if (attribute.referentiel_id === null || value === null || value === undefined) return [];
    return (Array.isArray(value) ? value : [value]).map((code) => ({ attribute, code }));
  });
  if (chosen.length === 0) return;
  const known = await tx.rows<{ place: number }>(
    `select distinct place from jsonb_to_recordset($1) as chosen (place integer, list uuid, code text)
     join lists_valeurs as valeur on valeur.referentiel_id = chosen.list and valeur.code = chosen.code and actif`,
    [chosen.map(({ attribute, code }, place) => ({ place, list: attribute.referentiel_id, code }))],
  );
  const found = new Set(known.map(({ place }) => place));
  const missing = chosen.find((_, place) => !found.has(place));
  if (missing) throw outside_system(missing.attribute);
}
