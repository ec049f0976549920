import { normalized_designation } from '#contract/directory/designations.ts';
import {
  ENTITY_DUPLICATES_CALL,
  type EntityDuplicatesRequest,
  type EntityDuplicatesResponse,
} from '#contract/directory/entity-creation.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import type { ContactChannel } from './comparable-values.ts';
import { evaluated_keys } from './duplicate-check.ts';
import { type ComparedKeys, find_duplicates, NAME_SIMILARITY_MIN } from './entity-duplicates.ts';
import { find_nature } from './nature-profile.ts';

const RESULTS_DEFAULT = 20;

type NameScore = EntityDuplicatesResponse['score_suggestif'];

/** Finds possible duplicates of a record that is about to be created. */
export const detect_duplicates = define_operation({
  ...ENTITY_DUPLICATES_CALL,
  rights: 'member',
  action: 'entites.detecter_doublons',
}).run(async ({ request, tx }) => {
  const nature = await find_nature(tx, request.nature);
  const { keys, cles_ignorees } = await sort_keys(tx, nature.id, request);
  const { candidates, scan_plafonne } = await find_duplicates(tx, nature.id, keys);
  const limit = request.limite ?? RESULTS_DEFAULT;
  return {
    nature: nature.code,
    candidats: candidates.slice(0, limit),
    tronque: candidates.length > limit,
    scan_plafonne,
    cles_ignorees,
    acquittement_requis: candidates.some(({ degre }) => degre === 'dure'),
    cles_evaluees: evaluated_keys(keys),
    score_suggestif: name_score(keys.designation),
  };
});

async function sort_keys(tx: FirmTransaction, nature_id: string, request: EntityDuplicatesRequest) {
  const compared = await tx.rows<{ code: string; miroir: ContactChannel | 'identifiant' | 'nom' }>(
    `select distinct code, miroir from profils_attributs join types_attributs on types_attributs.id = attribut_id
     where nature_id = $1 and miroir is not null and not sensible`,
    [nature_id],
  );
  const mirrors = new Map(compared.map(({ code, miroir }) => [code, miroir]));
  const { prenoms, nom, designation, date_naissance, adresse_id } = request;
  const keys: ComparedKeys = {
    identifiers: [],
    contacts: [],
    designation: designation || normalized_designation({ prenoms, nom }),
    ...(nom && { date_naissance: date_naissance ?? null, has_given_names: Boolean(prenoms) }),
    ...(adresse_id && { adresse_id }),
  };
  const cles_ignorees: EntityDuplicatesResponse['cles_ignorees'] = [];
  for (const { cle, valeur } of request.cles) {
    const mirror = mirrors.get(cle);
    if (mirror === undefined || mirror === 'nom') {
      cles_ignorees.push({ cle, motif: 'cle_non_declaree_pour_cette_nature' });
    } else if (mirror === 'identifiant') keys.identifiers.push({ cle, valeur });
    else keys.contacts.push({ cle, channel: mirror, valeur });
  }
  return { keys, cles_ignorees };
}

function name_score(designation: string | null): NameScore {
  const motif = !designation
    ? 'aucune_designation_fournie'
    : normalised_text(designation) === ''
      ? 'designation_vide_apres_normalisation'
      : null;
  return { disponible: motif === null, motif, seuil: NAME_SIMILARITY_MIN };
}
