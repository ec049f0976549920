/*
 * Builds the directory's table declarations from two sources: one row for each kind of entity, and
 * two value lists. `entity_table` and `vocabulary_table` add what the tables of their sort have in
 * common, and both take their id and labels from `table_identity`. The natures are derived from
 * the same rows, so a new entity row yields both a table and a nature that the module declares.
 */
import type { LocalizedText } from '../../types/localized-text.ts';
import type { ColumnDisposition, TableClassificationCap, TableDeclaration } from '../../types/table.ts';

/**
 * What differs from one entity table to the next; `entity_table` supplies the rest.
 */
type EntityTable = {
  /**
   * Also ends up in the message key and in the source of the widgets, as in
   * 'annuaire.legal_persons', so a rename must reach the widgets and the module's classification
   * types too.
   */
  id: string;
  labels: LocalizedText;
  nature: string;
  icone: string;
  /**
   * When absent, the table has no classification and no categories column by default.
   */
  classification?: readonly TableClassificationCap[];
};

/** One table for each nature; a firm's vocabulary gives them their columns. */
const ENTITY_TABLES: readonly EntityTable[] = [
  {
    id: 'natural_persons',
    labels: { en: 'Natural persons', fr: 'Personnes physiques' },
    nature: 'personne_physique',
    icone: 'User',
  },
  {
    id: 'legal_persons',
    labels: { en: 'Legal persons', fr: 'Personnes morales' },
    nature: 'personne_morale',
    icone: 'Building',
    classification: [
      {
        code: 'categories',
        plafond_defaut: 2,
        plafond_max: 10,
        obligatoire: false,
        description: "Nombre maximal de Catégories qu'une personne morale de ce cabinet peut recevoir.",
      },
      {
        code: 'etiquettes',
        plafond_defaut: 5,
        plafond_max: 10,
        obligatoire: false,
        description: "Nombre maximal d'Étiquettes qu'une personne morale de ce cabinet peut recevoir.",
      },
    ],
  },
  { id: 'places', labels: { en: 'Places', fr: 'Lieux' }, nature: 'adresse', icone: 'MapPin' },
  { id: 'parcels', labels: { en: 'Parcels', fr: 'Parcelles' }, nature: 'parcelle_cadastrale', icone: 'Layers' },
  { id: 'juridictions', labels: { en: 'Courts', fr: 'Juridictions' }, nature: 'juridiction', icone: 'Flag' },
  {
    id: 'administrations',
    labels: { en: 'Public bodies', fr: 'Administrations' },
    nature: 'administration',
    icone: 'Globe',
  },
  {
    id: 'ordres_professionnels',
    labels: { en: 'Professional bodies', fr: 'Ordres professionnels' },
    nature: 'ordre_professionnel',
    icone: 'IdCard',
  },
  {
    id: 'syndicats_copropriete',
    labels: { en: 'Co-ownership associations', fr: 'Syndicats de copropriété' },
    nature: 'syndicat_copropriete',
    icone: 'Group',
  },
];

/**
 * The module turns each code into a declared nature that allows open data and deduplication. Value
 * lists have no nature and so add nothing here.
 */
export const ENTITY_NATURES = ENTITY_TABLES.map(({ nature }) => nature);

/**
 * One object shared by all the entity tables, so a change made to it for one table would show in
 * the others. The relations group lists no columns of its own: it names 'applicable_relations' as
 * its source.
 */
const LAYOUT: ColumnDisposition = {
  relation_mode: 'entity_type',
  relationship_type_order: [],
  variants: [],
  layout: [
    { column: 'designation' },
    {
      group: 'relations',
      label_key: 'documentation.document_fields.group_relations',
      labels: { en: 'Relationships', fr: 'Relations' },
      columns: [],
      source: 'applicable_relations',
      format: 'chips',
    },
    { column: 'statut' },
    { column: 'updated_at' },
  ],
};

function table_identity(id: string, labels: LocalizedText) {
  // The plain label is the French one. For 'places' the key is 'directory.table.places.label'.
  return { id, label: labels.fr, label_key: `directory.table.${id}.label`, labels };
}

function entity_table({ id, labels, nature, icone, classification = [] }: EntityTable): TableDeclaration {
  // Adds a single column however many classifications there are. Legal persons, with two, show
  // designation, classification_categories, statut and updated_at; places, with none, show the
  // same without the second.
  const classified = classification.length > 0 ? ['classification_categories'] : [];
  return {
    ...table_identity(id, labels),
    type: 'entites',
    natures: [nature],
    classification,
    vue_par_defaut: { colonnes: ['designation', ...classified, 'statut', 'updated_at'] },
    disposition_colonnes: LAYOUT,
    colonnes: 'attributs',
    icone,
    creation_action: 'entites.creer',
    menu_actions: [{ slot: 'shell.action_menu@1', id: 'open-record', capability: 'annuaire.open_record' }],
  };
}

/** A value list that the firm edits in its settings; the back end knows it by the same id. */
function vocabulary_table(id: string, labels: LocalizedText): TableDeclaration {
  // Has no natures, creation action or record menu, unlike an entity table.
  return {
    ...table_identity(id, labels),
    type: 'vocabulaire',
    natures: [],
    classification: [],
    colonnes: 'registre',
    referentiel: id,
    icone: 'List',
  };
}

/**
 * `map` also passes an index and the array, which `entity_table` ignores because it takes one
 * parameter. The eight entity tables come first, then the two value lists.
 */
export const DIRECTORY_TABLES: readonly TableDeclaration[] = [
  ...ENTITY_TABLES.map(entity_table),
  vocabulary_table('professions', { en: 'Occupations', fr: 'Professions' }),
  vocabulary_table('formes_juridiques', { en: 'Legal forms', fr: 'Formes juridiques' }),
];
