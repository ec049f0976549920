/*
 * Fills the firm's own tables: value lists first, then tables with their columns, then rows of
 * deadlines and fee advances. Steps refer to one another by name, and the id recorded for a name
 * is looked up only when a later step builds its body. A name must therefore be unique, and its
 * step must come before those that use it. The rows copy a matter's label as text and need no
 * matter id.
 */
import { day, working_day } from './days.ts';
import { MATTERS } from './matters.ts';
import type { Author, Step } from './step.ts';

/**
 * `list` is a key of LISTS and not part of what is sent: the column step replaces it with the id
 * of that list.
 */
type Column = { label: string; field_type: string; is_required?: boolean; list?: string };

const LISTS = {
  'Natures d’échéances': ['Audience', 'Conclusions', 'Délai de recours', 'Expertise', 'Rendez-vous', 'Signature'],
  'États des provisions': ['À demander', 'Demandée', 'Réglée', 'En retard'],
};

const TABLES: { table: string; description: string; columns: Column[] }[] = [
  {
    table: 'Échéances',
    description: 'Audiences, délais et rendez-vous de tous les dossiers.',
    columns: [
      { label: 'Intitulé', field_type: 'text', is_required: true },
      { label: 'Date', field_type: 'date', is_required: true },
      { label: 'Dossier', field_type: 'text' },
      { label: 'Nature', field_type: 'enum', list: 'Natures d’échéances' },
      { label: 'Responsable', field_type: 'text' },
      { label: 'Faite', field_type: 'boolean' },
    ],
  },
  {
    table: 'Provisions',
    description: 'Provisions sur honoraires, de la demande au règlement.',
    columns: [
      { label: 'Client', field_type: 'text', is_required: true },
      { label: 'Dossier', field_type: 'text' },
      { label: 'Montant HT', field_type: 'number', is_required: true },
      { label: 'Demandée le', field_type: 'date' },
      { label: 'État', field_type: 'enum', list: 'États des provisions' },
      { label: 'Remarque', field_type: 'text_multiline' },
    ],
  },
];

type Matter = keyof typeof MATTERS;
/**
 * The title is also the name of the step that creates the row, so two deadlines can't share one. A
 * negative `in_days` lies in the past.
 */
type Deadline = [title: string, in_days: number, matter: Matter, kind: string, tags: string[]];

const DEADLINES: Deadline[] = [
  ['Réponse à l’offre de renouvellement', -34, 'bail', 'delai_de_recours', ['prescription']],
  ['Conclusions en réponse', -20, 'licenciement', 'conclusions', ['conclusions']],
  ['Déclaration des créances du bailleur', -12, 'redressement', 'delai_de_recours', ['déclaration de créance']],
  ['Première réunion d’expertise', -6, 'chantier', 'expertise', ['expertise judiciaire']],
  ['Inventaire des meubles de la ferme', -2, 'succession', 'rendez_vous', ['réserve héréditaire']],
  ['Dire à l’expert', 3, 'chantier', 'expertise', ['expertises judiciaires', 'urgent']],
  ['Audience de mise en état', 6, 'bail', 'audience', ['conclusions']],
  ['Audience sur les mesures provisoires', 9, 'divorce', 'audience', ['résidence alternée', 'référé']],
  ['Recours gracieux auprès du maire', 11, 'permis', 'delai_de_recours', ['recours gracieux', 'urgent']],
  ['Bureau de jugement', 16, 'licenciement', 'audience', ['heures supplémentaires']],
  ['Signature de la lettre d’intention', 18, 'cession', 'signature', ['lettre d’intention']],
  ['Attestation d’assurance décennale', 23, 'chantier', 'rendez_vous', ['vente en l’état futur d’achèvement']],
  ['Rapport sur la période d’observation', 27, 'redressement', 'audience', ['période d’observation']],
  ['Requête introductive d’instance', 41, 'permis', 'delai_de_recours', ['intérêt à agir', 'procédure de référé']],
  ['Projet d’état liquidatif', 48, 'divorce', 'rendez_vous', ['prestation compensatoire']],
  ['Partage amiable chez le notaire', 62, 'succession', 'signature', ['donation-partage', 'acte authentique']],
  ['Clôture de l’instruction', 75, 'bail', 'conclusions', ['conclusions', 'honoraires']],
  ['Signature du protocole de cession', 90, 'cession', 'signature', ['garantie de passif', 'cession de titres']],
];

/**
 * The "Responsable" column is plain text, so it gets this name and not a user id. The Record type
 * demands an entry for every author.
 */
const STAFF: Record<Author, string> = { camille: 'Camille Aubry', hugo: 'Hugo Marcheterre', ines: 'Inès Lefortin' };

/**
 * A null `in_days` means that the advance has not been requested yet, as in the rows whose state
 * is 'a_demander'.
 */
type Provision = [client: string, matter: Matter, amount: number, in_days: number | null, state: string, note?: string];

const PROVISIONS: Provision[] = [
  ['Librairie Tournebise', 'bail', 1800, -120, 'reglee'],
  ['Librairie Tournebise', 'bail', 1200, -15, 'demandee'],
  ['Paul Delorme', 'succession', 1500, -150, 'reglee'],
  ['Agnès Riveau', 'succession', 1500, -150, 'en_retard', 'Relancée deux fois ; propose un règlement en trois fois.'],
  ['Bastien Roquevert', 'licenciement', 900, -80, 'reglee', 'Protection juridique : remboursement à suivre.'],
  ['Élodie Maréchal', 'divorce', 1100, -60, 'reglee'],
  ['Élodie Maréchal', 'divorce', 700, null, 'a_demander'],
  ['Voltarille', 'cession', 12500, -30, 'reglee'],
  ['Voltarille', 'cession', 12500, null, 'a_demander', 'À la signature de la lettre d’intention.'],
  ['Boulangerie Miechaude', 'redressement', 2400, -70, 'en_retard', 'Accord du juge-commissaire demandé.'],
  ['Awa Sorelmane', 'chantier', 1350.5, -45, 'demandee'],
  ['Coteaux Vivants', 'permis', 800, -8, 'demandee'],
];

/**
 * Each list comes just before its values, because they need its id. The value steps take the list
 * as a prefix, as in "États des provisions : Réglée", which keeps them apart from equal labels
 * elsewhere. They declare no `made`, so they are recorded without an id and can't be looked up
 * with `id_of`.
 */
const LIST_STEPS = Object.entries(LISTS).flatMap(([list, values]): Step[] => [
  { name: list, path: 'notebook/create-value-list', made: 'value_list.id', body: () => ({ label: list }) },
  ...values.map(
    (label): Step => ({
      ...{ name: `${list} : ${label}`, path: 'notebook/add-list-value' },
      body: ({ id_of }) => ({ value_list_id: id_of(list), label }),
    }),
  ),
]);

/**
 * The table's name prefixes its columns because both tables have a "Dossier" column, and the bare
 * label would name two steps alike.
 */
const TABLE_STEPS = TABLES.flatMap(({ table, description, columns }): Step[] => [
  {
    ...{ name: table, path: 'notebook/create-table', made: 'table.id' },
    body: () => ({
      ...{ table_kind: 'simple', label: table, description },
      classification_types: ['categories', 'etiquettes'],
    }),
  },
  ...columns.map(
    ({ list, ...column }): Step => ({
      ...{ name: `${table} : ${column.label}`, path: 'notebook/add-column', made: 'column.id' },
      // A column without a list spreads undefined, which adds no key: "Date" is sent with no
      // `value_list_id`, while "Nature" gets the id of its list.
      body: ({ id_of }) => ({ ...column, table_id: id_of(table), ...(list && { value_list_id: id_of(list) }) }),
    }),
  ),
]);

/**
 * Each deadline gives two steps, the row and then its tags, both made by the author of the matter.
 * The second finds the row by its title, so the pair can't be swapped.
 */
const DEADLINE_STEPS = DEADLINES.flatMap(([intitule, in_days, matter, nature, etiquettes]): Step[] => {
  const { label, author } = MATTERS[matter];
  return [
    {
      ...{ name: intitule, path: 'notebook/create-row', author, made: 'row.id' },
      // The date is worked out when the step runs, not when the module loads. Deadlines more than
      // ten days past are marked as done: -12 gives true, while -6 and 3 give false.
      body: ({ id_of }) => ({
        table_id: id_of('Échéances'),
        payload: {
          ...{ intitule, date: working_day(in_days), dossier: label, nature },
          ...{ responsable: STAFF[author], faite: in_days < -10 },
        },
      }),
    },
    {
      ...{ name: `${intitule} : ${etiquettes.join(', ')}`, path: 'classement/remplacer', author },
      body: ({ id_of }) => ({ ligne_id: id_of(intitule), etiquettes }),
    },
  ];
});

/**
 * Clients and matters repeat, so the position makes the name unique: the first row is "Provision
 * 1". Inserting a row anywhere but at the end renames all that follow, which matters for a firm
 * whose steps are already recorded.
 */
const PROVISION_STEPS = PROVISIONS.map(
  ([client, matter, montant_ht, in_days, etat, remarque], index): Step => ({
    ...{ name: `Provision ${index + 1}`, path: 'notebook/create-row', author: MATTERS[matter].author },
    // The test is for null and not for a falsy value, so that 0 would still give today's offset
    // and not an empty date.
    body: ({ id_of }) => ({
      table_id: id_of('Provisions'),
      payload: {
        ...{ client, dossier: MATTERS[matter].label, montant_ht, etat, remarque },
        demandee_le: in_days === null ? null : day(in_days),
      },
    }),
  }),
);

/**
 * The order carries the dependencies: columns need the list ids, and rows need the table ids.
 */
export const OWN_TABLE_STEPS: Step[] = [...LIST_STEPS, ...TABLE_STEPS, ...DEADLINE_STEPS, ...PROVISION_STEPS];
