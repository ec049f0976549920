/*
 * Turns two tables of links between demonstration records into steps, one step for each pair. The
 * tables hold record keys rather than ids, and a key is resolved through id_of only when its step
 * runs. The steps that create the addresses, companies, courts, matters, parcels and people must
 * therefore come earlier in the full list. Pairs from the first table are sent as member calls,
 * while those from the second are written straight through pose_relation in a transaction. Both
 * routes pass the same three fields: type code, source id and target id.
 */
import { pose_relation } from '../processing/relations/pose-relation.ts';
import type { COMPANIES } from './companies.ts';
import type { COURTS } from './courts.ts';
import type { MATTERS } from './matters.ts';
import type { PEOPLE } from './people.ts';
import type { ADDRESSES, PARCELS } from './places.ts';
import type { Step } from './step.ts';

/**
 * An intersection of object types has the keys of all its parts, so keyof Records accepts a key
 * from any of the six tables. A misspelt or removed record key then fails the type check instead
 * of failing when the steps run.
 */
type Records = typeof ADDRESSES & typeof COMPANIES & typeof COURTS & typeof MATTERS & typeof PARCELS & typeof PEOPLE;
/**
 * Each pair is directed and reads as a sentence: under parent_de, marthe_delorme then paul_delorme
 * means that Marthe is the parent of Paul. Swapping the two ends still compiles but reverses the
 * meaning. The relation type is a plain string, so the compiler does not catch a misspelt one.
 */
type Links = Record<string, [from: keyof Records, to: keyof Records][]>;

/** The relations entered by members, by relation type. */
const NOTED: Links = {
  client_du_dossier: [
    ['librairie', 'bail'],
    ['solene_tournebise', 'bail'],
    ['paul_delorme', 'succession'],
    ['agnes_riveau', 'succession'],
    ['bastien_roquevert', 'licenciement'],
    ['elodie_marechal', 'divorce'],
    ['idriss_chaumeillan', 'cession'],
    ['prune_chaumeillan', 'cession'],
    ['boulangerie', 'redressement'],
    ['awa_sorelmane', 'chantier'],
    ['kenji_morvaud', 'chantier'],
    ['coteaux', 'permis'],
    ['tomasz_wielgrad', 'permis'],
  ],
  adversaire_du_dossier: [
    ['trois_tilleuls', 'bail'],
    ['galvarin', 'licenciement'],
    ['fabrice_quintin', 'divorce'],
    ['orsinvel', 'cession'],
    ['gentianes', 'chantier'],
    ['piscarelle', 'chantier'],
  ],
  avocat_adverse_du_dossier: [
    ['octave_vauquelune', 'bail'],
    ['berenice_ostracan', 'licenciement'],
    ['sylvain_grandcorbier', 'divorce'],
    ['nadege_pelleranne', 'cession'],
    ['octave_vauquelune', 'chantier'],
  ],
  expert_du_dossier: [
    ['lucien_ferrapied', 'chantier'],
    ['come_bornier', 'succession'],
    ['raoul_balancard', 'cession'],
  ],
  intervenant_du_dossier: [
    ['philibert_sauzet', 'succession'],
    ['irene_bellivierre', 'divorce'],
    ['odile_carrefranc', 'bail'],
    ['viviane_charpentrel', 'redressement'],
    ['moulins', 'redressement'],
    ['deux_fleuves', 'redressement'],
    ['vieux_cedre', 'chantier'],
    ['sept_equerres', 'chantier'],
  ],
  temoin_du_dossier: [['malo_kerguestin', 'licenciement']],
  porte_devant: [
    ['bail', 'tj_lyon'],
    ['succession', 'tj_bourg'],
    ['licenciement', 'cph_lyon'],
    ['divorce', 'tj_lyon'],
    ['redressement', 'tae_lyon'],
    ['chantier', 'tj_lyon'],
    ['permis', 'ta_lyon'],
  ],
  porte_sur: [
    ['bail', 'place_encrier'],
    ['succession', 'pre_long'],
    ['succession', 'bois_castan'],
    ['succession', 'cour_ferme'],
    ['chantier', 'chemin_gentianes'],
    ['permis', 'coteau'],
  ],
  releve_de: [
    ['tj_lyon', 'ca_lyon'],
    ['tj_bourg', 'ca_lyon'],
    ['cph_lyon', 'ca_lyon'],
    ['tae_lyon', 'ca_lyon'],
  ],
  parent_de: [
    ['marthe_delorme', 'paul_delorme'],
    ['marthe_delorme', 'agnes_riveau'],
    ['paul_delorme', 'lucie_delorme'],
    ['elodie_marechal', 'noe_quintin'],
    ['fabrice_quintin', 'noe_quintin'],
  ],
  conjoint_de: [
    ['elodie_marechal', 'fabrice_quintin'],
    ['theodore_miechaude', 'rosa_miechaude'],
    ['idriss_chaumeillan', 'prune_chaumeillan'],
  ],
  frere_ou_soeur_de: [['paul_delorme', 'agnes_riveau']],
  heritier_de: [
    ['paul_delorme', 'marthe_delorme'],
    ['agnes_riveau', 'marthe_delorme'],
  ],
  representant_legal_de: [['paul_delorme', 'lucie_delorme']],
  dirigeant_de: [
    ['solene_tournebise', 'librairie'],
    ['anselme_durieuvre', 'trois_tilleuls'],
    ['coralie_galvarin', 'galvarin'],
    ['idriss_chaumeillan', 'voltarille'],
    ['gaspard_orsinvel', 'orsinvel'],
    ['theodore_miechaude', 'boulangerie'],
    ['norbert_casteljac', 'gentianes'],
    ['colette_aubrespy', 'coteaux'],
    ['geraldine_montaclair', 'montaclair'],
  ],
  associe_de: [
    ['idriss_chaumeillan', 'voltarille'],
    ['prune_chaumeillan', 'voltarille'],
    ['rosa_miechaude', 'boulangerie'],
    ['marthe_delorme', 'mas_perche'],
  ],
  filiale_de: [
    ['galvarin_entrepots', 'galvarin'],
    ['orsinvel_participations', 'orsinvel'],
  ],
  avocat_de: [
    ['camille_aubry', 'librairie'],
    ['hugo_marcheterre', 'bastien_roquevert'],
    ['octave_vauquelune', 'trois_tilleuls'],
    ['berenice_ostracan', 'galvarin'],
  ],
  salarie_de: [
    ['yvan_pestrel', 'galvarin'],
    ['malo_kerguestin', 'galvarin'],
    ['pauline_entraygon', 'tae_lyon'],
  ],
  siege_a: [
    ['librairie', 'place_encrier'],
    ['galvarin', 'rue_aiguilleurs'],
    ['voltarille', 'quai_lanternes'],
    ['boulangerie', 'rue_levain'],
  ],
  proprietaire_de: [
    ['trois_tilleuls', 'place_encrier'],
    ['mas_perche', 'bois_castan'],
  ],
  locataire_de: [['librairie', 'place_encrier']],
  situee_a: [['terrain_gentianes', 'chemin_gentianes']],
};

/** The relations proposed by an analysis, which wait for approval. */
const SUPPOSED: Links = {
  domicilie_a: [
    ['solene_tournebise', 'rue_heron'],
    ['bastien_roquevert', 'impasse_bateliers'],
    ['awa_sorelmane', 'chemin_gentianes'],
    ['paul_delorme', 'ferme_castan'],
  ],
  beneficiaire_effectif_de: [
    ['anselme_durieuvre', 'trois_tilleuls'],
    ['gaspard_orsinvel', 'orsinvel_participations'],
    ['coralie_galvarin', 'galvarin_entrepots'],
  ],
  interlocuteur_chez: [
    ['philibert_sauzet', 'notaires'],
    ['irene_bellivierre', 'notaires'],
    ['raoul_balancard', 'balancard'],
    ['octave_vauquelune', 'vauquelune'],
    ['judith_valcourbe', 'tae_lyon'],
  ],
  siege_a: [
    ['orsinvel', 'avenue_orsinvel'],
    ['notaires', 'rue_sept_clefs'],
    ['gentianes', 'chemin_gentianes'],
    ['galvarin_entrepots', 'rue_aiguilleurs'],
  ],
  proprietaire_de: [
    ['gentianes', 'terrain_gentianes'],
    ['marthe_delorme', 'pre_long'],
    ['marthe_delorme', 'cour_ferme'],
  ],
  mentions_co_occur: [
    ['piscarelle', 'sept_equerres'],
    ['moulins', 'deux_fleuves'],
    ['vieux_cedre', 'gentianes'],
  ],
  salarie_de: [['bastien_roquevert', 'galvarin']],
  associe_de: [['orsinvel_participations', 'voltarille']],
  lie_au_dossier: [['bail', 'redressement']],
};

/**
 * Flattens a table into steps in the order written: the thirteen pairs of client_du_dossier give
 * thirteen steps, then those of the next type follow, and an empty list gives none. The caller
 * decides through to_step how a relation is carried out; only the naming is shared.
 */
function relation_steps(links: Links, to_step: (relation: Relation) => Step): Step[] {
  // The first client pair is named "librairie client_du_dossier bail". A step's name must be
  // unique, so the same pair may not stand twice under one type, not even once in each table.
  // Types such as siege_a do appear in both tables, but with different pairs.
  return Object.entries(links).flatMap(([type_code, ends]) =>
    ends.map(([from, to]) => to_step({ name: `${from} ${type_code} ${to}`, type_code, from, to })),
  );
}

/**
 * The ends are widened to plain strings here, since id_of takes any step name; the check against
 * the record keys has already been made on the tables.
 */
type Relation = { name: string; type_code: string; from: string; to: string };

/**
 * The noted relations come first, then the supposed ones. The array is built when the module
 * loads, before any record exists, which is why the ids are looked up inside body and work and not
 * while mapping.
 */
export const RELATION_STEPS: Step[] = [
  ...relation_steps(NOTED, ({ name, type_code, from, to }) => ({
    ...{ name, path: 'relations/poser' },
    // No author is given, so these calls are made as Camille, the default. The from end becomes
    // the source and the to end the target, as in the supposed relations below.
    body: ({ id_of }) => ({ type_code, source_noeud_id: id_of(from), target_noeud_id: id_of(to) }),
  })),
  ...relation_steps(SUPPOSED, ({ name, type_code, from, to }) => ({
    name,
    // Returning the promise of pose_relation matters: the step is finished only when the relation
    // has been written in the transaction it was handed.
    work: (tx, { id_of }) => pose_relation(tx, { type_code, source_noeud_id: id_of(from), target_noeud_id: id_of(to) }),
  })),
];
