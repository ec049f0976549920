/*
 * Describes addresses and land parcels and turns both into steps that create directory records,
 * each under its own nature. An entry's key becomes the name of its step, so a key can't appear in
 * both groups, nor match the name of a step elsewhere. Postal and municipality codes are strings
 * because some begin with a zero, as '01053' does, which a number would lose; areas are numbers.
 */
import { type Attributes, entity_steps } from './entities.ts';
import type { Step } from './step.ts';

/** Invented streets. */
export const ADDRESSES = {
  place_encrier: {
    ...{ voie: '3 place de l’Encrier', code_postal: '69001', localite: 'Lyon' },
    complement_adresse: 'Rez-de-chaussée et cave',
  },
  rue_heron: { voie: '12 rue du Héron-Cendré', code_postal: '69003', localite: 'Lyon' },
  impasse_bateliers: { voie: '4 impasse des Bateliers-d’Hier', code_postal: '69100', localite: 'Villeurbanne' },
  rue_aiguilleurs: { voie: '88 rue des Aiguilleurs-du-Sud', code_postal: '69800', localite: 'Saint-Priest' },
  quai_lanternes: {
    ...{ voie: '17 quai des Mille-Lanternes', code_postal: '69007', localite: 'Lyon' },
    complement_adresse: 'Bâtiment C, 2e étage',
  },
  avenue_orsinvel: { voie: '200 avenue du Vieil-Orsinvel', code_postal: '69100', localite: 'Villeurbanne' },
  rue_levain: { voie: '6 rue du Levain-Perdu', code_postal: '69004', localite: 'Lyon' },
  chemin_gentianes: { voie: '27 chemin des Gentianes-Bleues', code_postal: '69500', localite: 'Bron' },
  ferme_castan: { voie: 'Lieu-dit La Ferme aux Castan', code_postal: '01000', localite: 'Bourg-en-Bresse' },
  rue_sept_clefs: { voie: '9 rue des Sept-Clefs', code_postal: '69002', localite: 'Lyon' },
} satisfies Record<string, Attributes>;

/** Real municipalities, with plot numbers that do not exist there. */
export const PARCELS = {
  pre_long: {
    ...{ cadastral_municipality_code: '01053', section_cadastrale: 'ZX', numero_parcelle: '9001' },
    ...{ commune: 'Bourg-en-Bresse', lieu_dit: 'Le Pré Long', contenance: 18450, nature_culture: 'pres', zonage: 'A' },
  },
  bois_castan: {
    ...{ cadastral_municipality_code: '01053', section_cadastrale: 'ZX', numero_parcelle: '9002' },
    ...{ commune: 'Bourg-en-Bresse', lieu_dit: 'Bois Castan', contenance: 32700, nature_culture: 'bois', zonage: 'N' },
  },
  cour_ferme: {
    ...{ cadastral_municipality_code: '01053', section_cadastrale: 'ZX', numero_parcelle: '9003' },
    ...{ commune: 'Bourg-en-Bresse', contenance: 2130, nature_culture: 'sols' },
  },
  terrain_gentianes: {
    ...{ cadastral_municipality_code: '69029', section_cadastrale: 'ZY', numero_parcelle: '9004' },
    ...{ commune: 'Bron', contenance: 4875, nature_culture: 'sols', zonage: 'UC' },
  },
  coteau: {
    ...{ cadastral_municipality_code: '69091', section_cadastrale: 'ZZ', numero_parcelle: '9005' },
    ...{ commune: 'Givors', lieu_dit: 'Le Coteau aux Merles', contenance: 6200, nature_culture: 'landes' },
    observations: 'Terrain d’assiette du permis attaqué.',
  },
} satisfies Record<string, Attributes>;

/**
 * The country is written after the spread, so it applies to every address and would override one
 * set in an entry. Parcels are passed as they stand. The two calls count their positions
 * separately, so the turn of authors starts again with the parcels: the tenth address has index 9
 * and 9 % 3 = 0, and the first parcel has index 0, so the same member creates both.
 */
export const PLACE_STEPS: Step[] = [
  ...entity_steps(
    'adresse',
    Object.entries(ADDRESSES).map(([name, address]) => [name, { ...address, pays: 'fr' }]),
  ),
  ...entity_steps('parcelle_cadastrale', Object.entries(PARCELS)),
];
