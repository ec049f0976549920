/*
 * Describes the people of the demonstration and turns them into steps that create directory
 * records of one nature. Each entry's key becomes the name of its step, and its position decides
 * both the generated phone number and which member creates it. Generated contact details come
 * first and the entry's own attributes are laid over them, so an entry states only what differs.
 * Relative dates, such as an expiry in 35 days, are worked out once when the module loads, unlike
 * the dates of table rows, which wait until their step runs.
 */
import { slug_of } from '../auth/firms.ts';
import { day } from './days.ts';
import { type Attributes, entity_steps } from './entities.ts';
import type { Step } from './step.ts';

/**
 * Spread into an entry to say that the person has no mail address or phone: here the deceased
 * client, the two children and the magistrate. The explicit nulls are needed because PEOPLE_STEPS
 * puts the entry after the generated values, and a null there replaces them. An entry that simply
 * left both keys out would receive a generated address and number instead.
 */
const NOT_REACHED = { courriel: null, telephone_mobile: null };
/**
 * Shared by the firm's two lawyers and the four opposing ones. The profession and the relational
 * profile are separate attributes that happen to have the same code here; for other people they
 * can differ, or the profile can be absent. Entries spread this first, so an attribute written
 * after it would win.
 */
const LAWYER = { civilite: 'maitre', profession: 'avocat', profil_relationnel: 'avocat' };

/**
 * Only the surname and the given names are required, because the mail address is built from them.
 * Other values are unknown to the compiler, so a misspelt attribute or code passes the type check
 * here. PEOPLE is checked with `satisfies`, which keeps its exact keys in its type where an
 * annotation would reduce them to plain strings.
 */
type Person = Attributes & { nom: string; prenoms: string[] };

/** Social security numbers and accounts have right check digits, but places of birth and banks that don't exist. */
export const PEOPLE = {
  // The firm
  camille_aubry: { ...LAWYER, nom: 'Aubry', prenoms: ['Camille'], barreau: 'Lyon', toque: '9001' },
  hugo_marcheterre: { ...LAWYER, nom: 'Marcheterre', prenoms: ['Hugo'], barreau: 'Lyon', toque: '9001' },
  ines_lefortin: { civilite: 'madame', nom: 'Lefortin', prenoms: ['Inès'], profession: 'assistant_juridique' },

  // Clients and their families
  solene_tournebise: {
    ...{ civilite: 'madame', nom: 'Tournebise', prenoms: ['Solène', 'Marguerite'], profession: 'commercant' },
    ...{ date_naissance: '1984-05-17', lieu_naissance: 'Annecy', nationalite: 'fr', profil_relationnel: 'particulier' },
    ...{ numero_securite_sociale: '2 84 05 69 999 001 17', iban: 'FR76 0000 0000 0000 0102 0304 006' },
    adresse_postale: '12 rue du Héron-Cendré\n69003 Lyon',
  },
  marthe_delorme: {
    ...{ civilite: 'madame', nom: 'Delorme', prenoms: ['Marthe', 'Eugénie', 'Louise'], nom_naissance: 'Castan' },
    ...{ date_naissance: '1938-02-03', lieu_naissance: 'Bourg-en-Bresse', situation_familiale: 'veuf' },
    ...{ date_deces: day(-210), lieu_deces: 'Bourg-en-Bresse', former: ['Marthe CASTAN'], ...NOT_REACHED },
    observations: 'Testament olographe déposé à l’office notarial ; trois parcelles en indivision.',
  },
  paul_delorme: {
    ...{ civilite: 'monsieur', nom: 'Delorme', prenoms: ['Paul', 'Henri'], profession: 'agriculteur' },
    ...{ date_naissance: '1958-12-21', situation_familiale: 'marie', regime_matrimonial: 'separation_de_biens' },
    ...{ numero_securite_sociale: '1 58 12 69 999 003 93', iban: 'FR76 0000 0000 0000 0203 0405 067' },
  },
  agnes_riveau: {
    ...{ civilite: 'madame', nom: 'Riveau', prenoms: ['Agnès'], nom_naissance: 'Delorme', profession: 'enseignant' },
    ...{ date_naissance: '1961-08-09', situation_familiale: 'divorce', former: ['Agnès DELORME'] },
  },
  lucie_delorme: {
    ...{ civilite: 'madame', nom: 'Delorme', prenoms: ['Lucie', 'Ambre'], date_naissance: day(-365 * 14) },
    ...{ mesure_protection: 'minorite', profession: 'etudiant', ...NOT_REACHED },
  },
  bastien_roquevert: {
    ...{ civilite: 'monsieur', nom: 'Roquevert', prenoms: ['Bastien'], profession: 'chauffeur' },
    ...{ date_naissance: '1979-01-30', profil_relationnel: 'particulier', type_piece_identite: 'carte_identite' },
    ...{ numero_piece_identite: 'XX0DEMO01', piece_identite_expire_le: day(430) },
    ...{ numero_securite_sociale: '1 79 01 69 999 002 53', iban: 'FR76 0000 0000 0000 0304 0506 031' },
    adresse_postale: '4 impasse des Bateliers-d’Hier\n69100 Villeurbanne',
  },
  elodie_marechal: {
    ...{ civilite: 'madame', nom: 'Maréchal', prenoms: ['Élodie', 'Rose'], profession: 'infirmier' },
    ...{ date_naissance: '1986-02-14', situation_familiale: 'marie', date_mariage: '2012-06-30' },
    ...{ lieu_mariage: 'Villeurbanne', regime_matrimonial: 'communaute_reduite_aux_acquets' },
    ...{ numero_securite_sociale: '2 86 02 69 999 004 62', iban: 'FR76 0000 0000 0000 0405 0607 092' },
    ...{ former: ['Élodie QUINTIN'], alias: ['Rose Maréchal'] },
  },
  fabrice_quintin: {
    ...{ civilite: 'monsieur', nom: 'Quintin', prenoms: ['Fabrice'], profession: 'informaticien' },
    ...{ date_naissance: '1983-10-02', situation_familiale: 'marie', date_mariage: '2012-06-30' },
    ...{ lieu_mariage: 'Villeurbanne', regime_matrimonial: 'communaute_reduite_aux_acquets' },
  },
  noe_quintin: {
    ...{ civilite: 'monsieur', nom: 'Quintin', prenoms: ['Noé'], date_naissance: day(-365 * 8) },
    ...{ mesure_protection: 'minorite', ...NOT_REACHED },
  },
  idriss_chaumeillan: {
    ...{ civilite: 'monsieur', nom: 'Chaumeillan', prenoms: ['Idriss'], profession: 'chef_entreprise' },
    ...{ date_naissance: '1975-07-11', situation_familiale: 'pacse', type_piece_identite: 'passeport' },
    ...{ numero_piece_identite: '00DEMO002', piece_identite_expire_le: day(35) },
  },
  prune_chaumeillan: {
    ...{ civilite: 'madame', nom: 'Chaumeillan', prenoms: ['Prune', 'Mathilde'], profession: 'ingenieur' },
    ...{ date_naissance: '1975-07-23', situation_familiale: 'pacse', nom_naissance: 'Valdrôme' },
    ...{ numero_securite_sociale: '2 75 07 69 999 006 97', former: ['Prune VALDRÔME'] },
  },
  theodore_miechaude: {
    ...{ civilite: 'monsieur', nom: 'Miechaude', prenoms: ['Théodore'], profession: 'artisan' },
    ...{ date_naissance: '1969-03-05', situation_familiale: 'marie', iban: 'FR76 0000 0000 0000 0506 0708 056' },
    observations: 'S’est porté caution personnelle du prêt de la boulangerie.',
  },
  rosa_miechaude: { civilite: 'madame', nom: 'Miechaude', prenoms: ['Rosa'], nom_naissance: 'Almeirinha' },
  awa_sorelmane: {
    ...{ civilite: 'docteur', nom: 'Sorelmane', prenoms: ['Awa'], profession: 'medecin', langue: 'fr' },
    adresse_postale: 'Résidence Les Gentianes, bâtiment B\n27 chemin des Gentianes-Bleues\n69500 Bron',
  },
  kenji_morvaud: { civilite: 'monsieur', nom: 'Morvaud', prenoms: ['Kenji', 'Alain'], profession: 'architecte' },
  colette_aubrespy: {
    ...{ civilite: 'madame', nom: 'Aubrespy', prenoms: ['Colette'], profession: 'retraite' },
    observations: 'Préfère être appelée le matin.',
  },
  tomasz_wielgrad: {
    ...{ civilite: 'monsieur', nom: 'Wielgrad', prenoms: ['Tomasz'], nationalite: 'pl', pays_naissance: 'pl' },
    ...{ lieu_naissance: 'Wrocław', profession: 'salarie', langue: 'en' },
  },

  // The opposing parties
  anselme_durieuvre: { civilite: 'monsieur', nom: 'Durieuvre', prenoms: ['Anselme'], profession: 'retraite' },
  coralie_galvarin: { civilite: 'madame', nom: 'Galvarin', prenoms: ['Coralie'], profession: 'chef_entreprise' },
  yvan_pestrel: {
    ...{ civilite: 'monsieur', nom: 'Pestrel', prenoms: ['Yvan'], profession: 'responsable_ressources_humaines' },
  },
  malo_kerguestin: { civilite: 'monsieur', nom: 'Kerguestin', prenoms: ['Malo'], profession: 'chauffeur' },
  gaspard_orsinvel: { civilite: 'monsieur', nom: 'Orsinvel', prenoms: ['Gaspard'], profession: 'chef_entreprise' },
  norbert_casteljac: { civilite: 'monsieur', nom: 'Casteljac', prenoms: ['Norbert'], profession: 'chef_entreprise' },
  octave_vauquelune: { ...LAWYER, nom: 'Vauquelune', prenoms: ['Octave'], barreau: 'Lyon', toque: '9014' },
  berenice_ostracan: { ...LAWYER, nom: 'Ostracan', prenoms: ['Bérénice'], barreau: 'Lyon', toque: '9014' },
  sylvain_grandcorbier: { ...LAWYER, nom: 'Grandcorbier', prenoms: ['Sylvain'], barreau: 'Villefranche-sur-Saône' },
  nadege_pelleranne: { ...LAWYER, nom: 'Pelleranne', prenoms: ['Nadège'], barreau: 'Paris', toque: 'Z9002' },

  // Officers of justice, experts and others
  philibert_sauzet: {
    ...{
      civilite: 'maitre',
      nom: 'Sauzet',
      prenoms: ['Philibert'],
      profession: 'notaire',
      profil_relationnel: 'notaire',
    },
  },
  irene_bellivierre: {
    ...{ civilite: 'maitre', nom: 'Bellivierre', prenoms: ['Irène'], profession: 'notaire' },
    profil_relationnel: 'notaire',
  },
  odile_carrefranc: {
    ...{ civilite: 'maitre', nom: 'Carrefranc', prenoms: ['Odile'], profession: 'commissaire_de_justice' },
    profil_relationnel: 'commissaire_de_justice',
  },
  lucien_ferrapied: {
    ...{ civilite: 'monsieur', nom: 'Ferrapied', prenoms: ['Lucien'], profession: 'expert_judiciaire' },
    ...{ profil_relationnel: 'expert_judiciaire', observations: 'Spécialité : gros œuvre et structure.' },
  },
  viviane_charpentrel: {
    ...{ civilite: 'maitre', nom: 'Charpentrel', prenoms: ['Viviane'], profession: 'mandataire_judiciaire' },
    profil_relationnel: 'mandataire_de_justice',
  },
  judith_valcourbe: {
    ...{ civilite: 'madame', nom: 'Valcourbe', prenoms: ['Judith'], profession: 'magistrat' },
    ...{ profil_relationnel: 'magistrat', ...NOT_REACHED },
  },
  pauline_entraygon: {
    ...{ civilite: 'madame', nom: 'Entraygon', prenoms: ['Pauline'], profession: 'greffier' },
    profil_relationnel: 'greffier',
  },
  raoul_balancard: {
    ...{ civilite: 'monsieur', nom: 'Balancard', prenoms: ['Raoul'], profession: 'expert_comptable' },
    profil_relationnel: 'expert_comptable',
  },
  come_bornier: { civilite: 'monsieur', nom: 'Bornier', prenoms: ['Côme'], profession: 'geometre_expert' },
  geraldine_montaclair: {
    ...{ civilite: 'madame', nom: 'Montaclair', prenoms: ['Géraldine'], profession: 'gestionnaire_de_copropriete' },
  },
} satisfies Record<string, Person>;

/** From the range of numbers that is reserved for fiction. */
const mobile_number = (index: number) => `06 39 98 10 ${10 + index}`;

/**
 * Uses the first given name only, so a person with three given names still gets a two-part
 * address, and takes the current surname, not the name at birth. Nothing here tells namesakes
 * apart: two entries with the same first given name and surname would share an address, unless one
 * of them sets its own `courriel`. The fallback covers an empty list of given names, which the
 * type allows.
 */
const mail_address = ({ nom, prenoms }: Person) => `${slug_of(prenoms[0] ?? '')}.${slug_of(nom)}@courriel.example`;

/**
 * Entries are taken in the order they are written. The fourth has index 3, so its number ends in
 * 13, and entity_steps gives it to author 3 % 3 = 0, the first. Inserting an entry higher up
 * shifts the number and the author of those below it. People without a phone still use up an
 * index. The two final digits hold up to index 89; index 90 would add a digit. Keys share one set
 * of step names with the authors, so a key such as `hugo` would replace the account id recorded
 * under that name.
 */
export const PEOPLE_STEPS: Step[] = entity_steps(
  'personne_physique',
  Object.entries<Person>(PEOPLE).map(([name, person], index) => [
    name,
    { courriel: mail_address(person), telephone_mobile: mobile_number(index), ...person },
  ]),
);
