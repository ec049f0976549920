import type { AttributeConstraints } from '#contract/directory/legal-systems.ts';
import type { FirmTransaction } from '../transaction.ts';
import { UNIVERSAL_SYSTEM } from './legal-systems.ts';

/** The name of the universal legal system in attribute profiles. */
const UNIVERSAL_PACK = 'universel';

/** An attribute's definition for one nature in one legal system. */
export type ProfileAttribute = {
  attribut_id: string;
  code: string;
  label: string;
  type_champ: string;
  cardinalite: 'unique' | 'multiple';
  sensible: boolean;
  stockage: 'payload' | 'coordonnee' | 'identifiant' | 'name_variant';
  /** The side table that holds a copy of the value, for search and comparison. */
  miroir: 'identifiant' | 'email' | 'telephone' | 'web' | 'nom' | null;
  referentiel_id: string | null;
  obligatoire: boolean;
  ordre: number;
  contraintes: AttributeConstraints;
  condition_code: string | null;
  condition_valeur: string | null;
};

export const packs_of = (chain: readonly string[]) =>
  chain.map((code) => (code === UNIVERSAL_SYSTEM ? UNIVERSAL_PACK : code));

/** The attributes of a nature. For each, the closest legal system wins, and within it the firm's own definition. */
export function read_profile(tx: FirmTransaction, nature_id: string, chain: readonly string[]) {
  return tx.rows<ProfileAttribute>(
    `select * from (
       select distinct on (attribut.code) attribut.id as attribut_id, attribut.code, attribut.label,
         attribut.type_champ, attribut.cardinalite, attribut.sensible, attribut.stockage, attribut.miroir,
         attribut.referentiel_id, obligatoire, ordre,
         attribut.contraintes || profil.contraintes as contraintes,
         condition.code as condition_code, condition_valeur
       from profils_attributs as profil
       join types_attributs as attribut on attribut.id = profil.attribut_id
       left join types_attributs as condition on condition.id = profil.condition_attribut_id
       where profil.nature_id = $1 and pack = any ($2)
       order by attribut.code, array_position($2, pack), profil.company_id is null
     ) as line order by ordre, code`,
    [nature_id, packs_of(chain)],
  );
}
