/*
 * Derives a life state from the stored attributes of a record, without writing anything. The
 * nature of the record selects a function in a table, and a nature without one gets a fixed
 * answer. Each state passes through one function that adds whether a warning must be acknowledged.
 */
import { LIFE_STATE_CALL, type LifeStateResponse } from '#contract/directory/entity-records.ts';
import { define_operation } from '../../http/operation.ts';
import type { Values } from './attribute-values.ts';

/**
 * The part that depends on the nature; answer adds the rest.
 */
type LifeState = Pick<LifeStateResponse, 'etat' | 'certain' | 'date' | 'precision'>;

/** Whether a person lives, or a company still exists, as far as the record tells. */
export const life_state = define_operation({
  ...LIFE_STATE_CALL,
  rights: 'member',
  action: 'entites.evaluer_cycle_de_vie',
}).run(async ({ request: { noeud_id }, tx }) => {
  // Asks only whether a protected death date exists and does not read it. Records in the bin are
  // evaluated too, as nothing filters them out.
  const node = await tx.row<{ nature: string; payload: Values; has_sealed_death: boolean }>(
    `select type.code as nature, payload, exists (
       select from noeuds_sensibles where noeud_id = noeuds.id and attribut_code = 'date_deces'
     ) as has_sealed_death
     from noeuds join types_entites as type on type.id = type_id where noeuds.id = $1`,
    [noeud_id],
  );
  if (!node) return answer(null, null, { etat: 'inconnu', certain: false, date: null, precision: 'noeud_introuvable' });
  // The optional call gives undefined for a nature absent from the table, which then falls back to
  // the fixed state.
  const state = STATES[node.nature]?.(node.payload, node.has_sealed_death) ?? WITHOUT_LIFE;
  return answer(noeud_id, node.nature, state);
});

/** The user must acknowledge a warning before writing to a dead person or a closed company. */
const answer = (noeud_id: string | null, nature: string | null, state: LifeState): LifeStateResponse => ({
  noeud_id,
  nature,
  ...state,
  acquittement_requis: state.etat === 'decede' || state.etat === 'cesse',
});

const WITHOUT_LIFE: LifeState = {
  etat: 'sans_objet',
  certain: true,
  date: null,
  precision: 'nature_sans_cycle_de_vie',
};

/**
 * Keys are nature codes; a new nature with a life cycle needs an entry here.
 */
const STATES: Readonly<Record<string, (values: Values, has_sealed_death: boolean) => LifeState>> = {
  personne_physique({ date_deces }, has_sealed_death) {
    // Tested before the payload, where the missing date would otherwise make the person look
    // alive.
    if (has_sealed_death) return { etat: 'decede', certain: true, date: null, precision: 'date_deces_protegee' };
    // No date of death proves nothing, so the state is 'actif' but not certain.
    if (typeof date_deces !== 'string') {
      return { etat: 'actif', certain: false, date: null, precision: 'sans_date_deces' };
    }
    return { etat: 'decede', certain: true, date: date_deces, precision: 'complet' };
  },
  personne_morale({ etat_administratif, date_cessation }) {
    if (etat_administratif === 'actif') return { etat: 'actif', certain: true, date: null, precision: 'complet' };
    // Any value other than the two known ones, including none, leaves the state unknown.
    if (etat_administratif !== 'cesse') {
      return { etat: 'inconnu', certain: false, date: null, precision: 'etat_administratif_absent' };
    }
    // A closed company stays certain without its date: date is null, precision is
    // 'sans_date_cessation', and acknowledgement is still required.
    const date = typeof date_cessation === 'string' ? date_cessation : null;
    return { etat: 'cesse', certain: true, date, precision: date === null ? 'sans_date_cessation' : 'complet' };
  },
};
