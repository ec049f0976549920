import type { EntityDuplicatesResponse } from '#contract/directory/entity-creation.ts';
import { COMPARED_VALUE_MAX } from '#contract/directory/entity-creation.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type ContactChannel, comparable_contact, comparable_identifier } from './comparable-values.ts';

export type DuplicateCandidate = EntityDuplicatesResponse['candidats'][number];
type Degree = DuplicateCandidate['degre'];

/** The values used to find duplicates. `cle` is the attribute, or the kind of identifier. */
export type ComparedKeys = {
  identifiers: { cle: string; valeur: string }[];
  contacts: { cle: string; channel: ContactChannel; valeur: string }[];
  designation: string | null;
  /** For persons: different dates of birth rule out a duplicate. */
  date_naissance?: string | null;
  /** Whether the person to compare has given names: without them a shared surname is weaker evidence. */
  has_given_names?: boolean;
  adresse_id?: string;
};

export type FoundDuplicates = {
  /** Each entity once, under its strongest matching key, the most likely first. */
  candidates: DuplicateCandidate[];
  scan_plafonne: boolean;
};

/** The lowest similarity at which two names count as close. */
export const NAME_SIMILARITY_MIN = 0.6;
const NAMES_SCANNED_MAX = 50;
const DEGREES: readonly Degree[] = ['dure', 'secondaire', 'suggestif'];

/** Entities of one nature that may be the same as a given one. */
export async function find_duplicates(
  tx: FirmTransaction,
  nature_id: string,
  keys: ComparedKeys,
): Promise<FoundDuplicates> {
  const by_name = await with_close_name(tx, nature_id, keys);
  const found = [
    ...(await with_same_identifier(tx, nature_id, keys)),
    ...(await with_same_contact(tx, nature_id, keys)),
    ...(await at_same_address(tx, nature_id, keys)),
    ...by_name,
  ];
  const surest = found.sort((one, other) => DEGREES.indexOf(one.degre) - DEGREES.indexOf(other.degre));
  const candidates = new Map<string, DuplicateCandidate>();
  for (const candidate of surest) {
    const valeur_confrontee = cut_text(candidate.valeur_confrontee, COMPARED_VALUE_MAX);
    if (!candidates.has(candidate.noeud_id)) candidates.set(candidate.noeud_id, { ...candidate, valeur_confrontee });
  }
  return { candidates: [...candidates.values()], scan_plafonne: by_name.length >= NAMES_SCANNED_MAX };
}

const WITHOUT_SCORE = `null::real as score, null as precision`;

function with_same_identifier(tx: FirmTransaction, nature_id: string, { identifiers }: ComparedKeys) {
  if (identifiers.length === 0) return [];
  const compared = identifiers.map(({ cle, valeur }) => ({ cle, valeur: comparable_identifier(valeur) }));
  return tx.rows<DuplicateCandidate>(
    `select noeud_id, compare.cle, connu.valeur as valeur_confrontee, ${WITHOUT_SCORE},
       case when exists (
         select from lists_valeurs as genre join lists_referentiels as liste on liste.id = referentiel_id
         where liste.code = 'types_identifiants' and genre.code = compare.cle and genre.metadata @> '{"unique": true}'
       ) then 'dure' else 'secondaire' end as degre
     from jsonb_to_recordset($2) as compare (cle text, valeur text)
     join noeuds_identifiants as connu on type_code = compare.cle and valeur_norm = compare.valeur and date_fin is null
     join noeuds on noeuds.id = noeud_id and type_id = $1 and deleted_at is null
     order by noeud_id limit 50`,
    [nature_id, compared],
  );
}

function with_same_contact(tx: FirmTransaction, nature_id: string, { contacts }: ComparedKeys) {
  if (contacts.length === 0) return [];
  const compared = contacts.map(({ cle, channel, valeur }) => ({
    cle,
    canal: channel,
    valeur: comparable_contact(channel, valeur),
  }));
  return tx.rows<DuplicateCandidate>(
    `select noeud_id, compare.cle, connu.valeur as valeur_confrontee, ${WITHOUT_SCORE}, 'secondaire' as degre
     from jsonb_to_recordset($2) as compare (cle text, canal text, valeur text)
     join noeuds_coordonnees as connu on connu.canal = compare.canal and valeur_norm = compare.valeur
     join noeuds on noeuds.id = noeud_id and type_id = $1 and deleted_at is null
     order by noeud_id limit 50`,
    [nature_id, compared],
  );
}

function at_same_address(tx: FirmTransaction, nature_id: string, { adresse_id }: ComparedKeys) {
  if (adresse_id === undefined) return [];
  return tx.rows<DuplicateCandidate>(
    `select distinct noeuds.id as noeud_id, 'adresse' as cle, adresse.label as valeur_confrontee,
       ${WITHOUT_SCORE}, 'secondaire' as degre
     from relations join noeuds on noeuds.id = source_id and noeuds.type_id = $1 and noeuds.deleted_at is null
     join noeuds as adresse on adresse.id = target_id
     where target_id = $2 and date_fin is null and recu_id is null
     order by noeud_id limit 50`,
    [nature_id, adresse_id],
  );
}

type NamedRow = { noeud_id: string; similarite: number; label: string; payload: Record<string, unknown> };

async function with_close_name(tx: FirmTransaction, nature_id: string, keys: ComparedKeys) {
  const name = normalised_text(keys.designation ?? '');
  if (name === '') return [];
  // A person may be entered with all first names, or with the usual one.
  const words = keys.has_given_names ? name.split(' ') : null;
  const rows = await tx.rows<NamedRow>(
    `select noeud_id, similarite, label, payload from entites_par_nom($1, $2, array[$3::uuid])
     join noeuds on noeuds.id = noeud_id
     where similarite >= $4 or string_to_array(nom, ' ') @> $5 or string_to_array(nom, ' ') <@ $5
     order by similarite desc, noeud_id`,
    [name, NAMES_SCANNED_MAX, nature_id, NAME_SIMILARITY_MIN, words],
  );
  return rows.flatMap(({ noeud_id, similarite, label, payload }): DuplicateCandidate[] => {
    const birth_dates = [keys.date_naissance, payload['date_naissance']];
    if (birth_dates.every(Boolean) && birth_dates[0] !== birth_dates[1]) return [];
    return [
      {
        noeud_id,
        cle: 'designation',
        degre: similarite === 1 ? 'secondaire' : 'suggestif',
        valeur_confrontee: label,
        score: similarite,
        precision: precision_of(keys, birth_dates),
      },
    ];
  });
}

/** Which data was missing when two persons were compared. */
function precision_of({ has_given_names, date_naissance }: ComparedKeys, birth_dates: unknown[]) {
  if (has_given_names === false) return 'sans_prenoms';
  return date_naissance !== undefined && !birth_dates.every(Boolean) ? 'sans_date_naissance' : null;
}
