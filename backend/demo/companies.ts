import { slug_of } from '../auth/firms.ts';
import { company_numbers } from './company-numbers.ts';
import { day } from './days.ts';
import { type Attributes, entity_steps } from './entities.ts';
import type { Step } from './step.ts';

type Company = Attributes & { denomination: string };

export const COMPANIES = {
  librairie: {
    ...{ denomination: 'Librairie Tournebise', forme_juridique: 'sarl', code_naf: '47.61Z', capital_social: 8000 },
    ...{ objet_social: 'Vente de livres neufs et d’occasion, papeterie, rencontres.', date_creation: '2009-04-14' },
    ...{ effectif: 4, cloture_exercice: '30/06', alias: ['La Tournebise', 'Tournebise Jeunesse'] },
    adresse_postale: '3 place de l’Encrier\n69001 Lyon',
  },
  trois_tilleuls: {
    ...{ denomination: 'SCI Les Trois Tilleuls', forme_juridique: 'sci', code_naf: '68.20B', capital_social: 1500 },
    ...{ objet_social: 'Acquisition, gestion et location d’immeubles.', date_creation: '1998-11-02' },
  },
  galvarin: {
    ...{ denomination: 'Transports Galvarin', forme_juridique: 'sas', code_naf: '49.41A', capital_social: 250000 },
    ...{ effectif: 86, convention_collective: 'Transports routiers', date_creation: '1987-01-05' },
    ...{ former: ['Galvarin Frères', 'Fret Galvarin Express'], iban: 'FR76 0000 0000 0000 0607 0809 020' },
  },
  galvarin_entrepots: {
    ...{ denomination: 'Galvarin Entrepôts', forme_juridique: 'sasu', code_naf: '52.10B', capital_social: 40000 },
    ...{ effectif: 12, date_creation: '2016-09-01', acronym: ['GE'] },
  },
  voltarille: {
    ...{ denomination: 'Voltarille', forme_juridique: 'sas', code_naf: '27.40Z', capital_social: 120000 },
    ...{ objet_social: 'Conception de luminaires pour l’éclairage public.', date_creation: '2011-03-22' },
    ...{ effectif: 31, cloture_exercice: '31/12', former: ['Chaumeillan Éclairage'] },
  },
  orsinvel: {
    ...{ denomination: 'Groupe Orsinvel', forme_juridique: 'sa', code_naf: '70.10Z', capital_social: 4200000 },
    ...{ effectif: 640, date_creation: '1974-05-30', acronym: ['GO', 'GRORS'] },
  },
  orsinvel_participations: {
    ...{ denomination: 'Orsinvel Participations', forme_juridique: 'sas', code_naf: '64.20Z', capital_social: 900000 },
    date_creation: '2003-10-13',
  },
  boulangerie: {
    ...{ denomination: 'Boulangerie Miechaude', forme_juridique: 'sarl', code_naf: '10.71C', capital_social: 10000 },
    ...{ effectif: 7, date_creation: '2005-02-01', alias: ['Au Pain qui Chante'] },
    ...{ procedure_collective: 'redressement_judiciaire', date_jugement_ouverture: day(-95) },
  },
  moulins: {
    ...{ denomination: 'Moulins de Sarrazelle', forme_juridique: 'sas', code_naf: '10.61A', capital_social: 600000 },
    effectif: 45,
  },
  gentianes: {
    ...{ denomination: 'SCCV Les Gentianes', forme_juridique: 'sccv', code_naf: '41.10A', capital_social: 1000 },
    ...{ objet_social: 'Construction et vente de la résidence Les Gentianes.', date_creation: '2018-06-18' },
  },
  piscarelle: {
    ...{ denomination: 'Maçonnerie Piscarelle', forme_juridique: 'eurl', code_naf: '43.99C', capital_social: 5000 },
    ...{ etat_administratif: 'cesse', date_cessation: day(-300), procedure_collective: 'cloturee' },
  },
  sept_equerres: {
    ...{ denomination: 'Atelier des Sept Équerres', forme_juridique: 'sarl', code_naf: '71.11Z', acronym: ['A7E'] },
    date_creation: '2010-01-11',
  },
  vieux_cedre: {
    ...{
      denomination: 'Assurances du Vieux Cèdre',
      forme_juridique: 'sa',
      code_naf: '65.12Z',
      capital_social: 9000000,
    },
    observations: 'Assureur dommages-ouvrage de la résidence Les Gentianes ; police à demander.',
  },
  deux_fleuves: {
    ...{ denomination: 'Banque des Deux Fleuves', forme_juridique: 'sa', code_naf: '64.19Z', acronym: ['BDF2'] },
    effectif: 310,
  },
  montaclair: {
    ...{ denomination: 'Régie Montaclair', forme_juridique: 'sas', code_naf: '68.32A', capital_social: 75000 },
    effectif: 18,
  },
  notaires: {
    ...{ denomination: 'Office notarial Sauzet et Bellivierre', forme_juridique: 'selarl', code_naf: '69.10Z' },
    former: ['SCP Sauzet'],
  },
  vauquelune: {
    ...{ denomination: 'Vauquelune Ostracan Avocats', forme_juridique: 'selas', code_naf: '69.10Z', acronym: ['VOA'] },
  },
  balancard: {
    ...{ denomination: 'Balancard Expertise', forme_juridique: 'sas', code_naf: '69.20Z', capital_social: 30000 },
  },
  coteaux: {
    ...{ denomination: 'Coteaux Vivants', forme_juridique: 'association', rna: 'W699000001', code_naf: '94.99Z' },
    ...{ objet_social: 'Protection des paysages et des chemins ruraux.', siren: null, siret: null, rcs: null },
    tva_intra: null,
  },
  mas_perche: {
    ...{ denomination: 'GFA du Mas-Perché', forme_juridique: 'gfa', code_naf: '01.50Z', capital_social: 152000 },
    observations: 'Parts à évaluer dans la succession de Marthe Delorme.',
  },
} satisfies Record<string, Company>;

/** From the range of numbers that is reserved for fiction. */
const telephone = (index: number) => `04 65 71 20 ${10 + index}`;

export const COMPANY_STEPS: Step[] = entity_steps(
  'personne_morale',
  Object.entries<Company>(COMPANIES).map(([name, company], index) => [
    name,
    {
      ...{ pays: 'fr', etat_administratif: 'actif', ...company_numbers(10_000 + 37 * index) },
      ...{ courriel: `contact@${slug_of(company.denomination)}.example`, telephone: telephone(index) },
      ...company,
    },
  ]),
);
