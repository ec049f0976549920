import { DERIVED_ATTRIBUTE_ORDER } from '#contract/directory/attribute-profile.ts';
import { cadastral_reference } from '#contract/directory/designations.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { attribute_fault, type Values } from './attribute-values.ts';

export const is_derived = ({ ordre }: ProfileAttribute) => ordre >= DERIVED_ATTRIBUTE_ORDER;

type Derive = (tx: FirmTransaction, values: Values) => unknown;

/** How derived attributes are computed from the others. One that is not listed stays empty. */
const DERIVATIONS: Readonly<Record<string, Derive>> = {
  async label(tx, { voie, code_postal, localite, pays }) {
    const town = [code_postal, localite].filter(Boolean).join(' ');
    return [voie, town, await foreign_country(tx, pays)].filter(Boolean).join(', ');
  },
  reference_cadastrale(_tx, values) {
    const reference = cadastral_reference(values);
    if (reference !== null) return reference;
    throw attribute_fault('PARCELLE_FORMAT_FR_INVALIDE', 'numero_parcelle', 'ne forme pas une référence cadastrale.');
  },
};

export async function derived_values(tx: FirmTransaction, profile: readonly ProfileAttribute[], values: Values) {
  const made: Values = {};
  for (const { code } of profile.filter(is_derived)) made[code] = (await DERIVATIONS[code]?.(tx, values)) ?? null;
  return made;
}

async function foreign_country(tx: FirmTransaction, code: unknown): Promise<string | null> {
  if (typeof code !== 'string') return null;
  const country = await tx.row<{ label: string }>(
    `select valeur.label from lists_valeurs as valeur join lists_referentiels as liste on liste.id = referentiel_id
     where liste.code = 'pays' and valeur.code = $1 and valeur.code <> (select split_part(country, '-', 1) from company_settings)`,
    [code],
  );
  return country?.label ?? null;
}
