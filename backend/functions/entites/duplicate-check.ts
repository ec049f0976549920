import { normalized_designation } from '#contract/directory/designations.ts';
import type { EntityCreateRequest, EntityDuplicateSummary } from '#contract/directory/entity-creation.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { refuse } from '../../http/refusals.ts';
import type { Values } from './attribute-values.ts';
import type { ContactChannel } from './comparable-values.ts';
import { type ComparedKeys, find_duplicates } from './entity-duplicates.ts';

type Acknowledgement = EntityCreateRequest['acquittement'];

/** The keys by which a new record is compared with the existing ones. */
export function keys_of(
  profile: readonly ProfileAttribute[],
  values: Values,
  request: EntityCreateRequest,
): ComparedKeys {
  const { identifiants = [], coordonnees = [] } = request;
  const filled = profile.filter(({ code, sensible }) => !sensible && (values[code] ?? null) !== null);
  const of_attribute = ({ code }: ProfileAttribute) => ({ cle: code, valeur: String(values[code]) });
  return {
    identifiers: [
      ...filled.filter(({ miroir }) => miroir === 'identifiant').map(of_attribute),
      ...identifiants.map(({ type_code, valeur }) => ({ cle: type_code, valeur })),
    ],
    contacts: [
      ...filled.flatMap((attribute) => {
        const channel = channel_of(attribute);
        return channel ? [{ ...of_attribute(attribute), channel }] : [];
      }),
      ...coordonnees.map(({ canal, valeur }) => ({ cle: canal, channel: canal, valeur })),
    ],
    designation: normalized_designation(values),
    ...(profile.some(({ code }) => code === 'date_naissance') && {
      date_naissance: typeof values['date_naissance'] === 'string' ? values['date_naissance'] : null,
      has_given_names: (values['prenoms'] ?? null) !== null,
    }),
  };
}

export const channel_of = ({ miroir }: ProfileAttribute): ContactChannel | undefined =>
  miroir === 'email' || miroir === 'telephone' || miroir === 'web' ? miroir : undefined;

/**
 * Only a shared identifier blocks the creation, until the user confirms that the records differ: people may share a
 * name, and companies a telephone number.
 */
export async function check_duplicates(
  tx: FirmTransaction,
  nature_id: string,
  keys: ComparedKeys,
  acknowledgement: Acknowledgement,
  own_id?: string,
): Promise<EntityDuplicateSummary> {
  const { candidates: found, scan_plafonne } = await find_duplicates(tx, nature_id, keys);
  const candidates = found.filter(({ noeud_id }) => noeud_id !== own_id);
  const hard = candidates.filter(({ degre }) => degre === 'dure');
  const summary: EntityDuplicateSummary = {
    moteur: 'applique',
    acquittement_requis: hard.length > 0,
    tronque: false,
    scan_plafonne,
    nb_durs: hard.length,
    nb_secondaires: candidates.filter(({ degre }) => degre === 'secondaire').length,
    nb_suggestifs: candidates.filter(({ degre }) => degre === 'suggestif').length,
    noeuds_durs: hard.map(({ noeud_id }) => noeud_id),
    cles_evaluees: evaluated_keys(keys),
    cles_ignorees: [],
  };
  const seen = acknowledgement?.noeuds_ecartes ?? [];
  const unseen = hard.filter(({ noeud_id }) => !seen.includes(noeud_id));
  if (unseen.length === 0)
    return hard.length === 0 && acknowledgement ? { ...summary, acquittement_ignore: true } : summary;

  const named = unseen.slice(0, 3).map(({ cle, valeur_confrontee }) => `${cle} ${valeur_confrontee}`);
  throw refuse('doublon_signale', `Une fiche porte déjà le même identifiant : ${named.join(', ')}.`, summary);
}

export function evaluated_keys({ identifiers, contacts, designation, adresse_id }: ComparedKeys): string[] {
  const keys = [...identifiers, ...contacts].map(({ cle }) => cle);
  return [...new Set([...keys, ...(adresse_id ? ['adresse'] : []), ...(designation ? ['designation'] : [])])];
}
