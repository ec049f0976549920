/*
 * Arranges the document columns into a default layout and two variants, all assembled from the
 * same column and group constants. Each column name repeats a key of `DOCUMENT_FIELDS`, and no
 * type ties the two together, so a misspelt name still compiles.
 */
import type { ColumnDisposition, DeclaredLayoutItem, LayoutColumn, LayoutGroup } from '../../types/table.ts';

/** The relations that documents enter into, in display order. */
export const RELATIONSHIP_TYPES = [
  'cite',
  'mentions',
  'mentions_co_occur',
  'piece_du_dossier',
  'a_pour_auteur',
  'mis_a_jour_par',
  'sous_la_direction_de',
  'edite_par',
];

const TITLE: LayoutColumn = { column: 'title' };
const MATTERS: LayoutColumn = { column: 'relation_table_dossiers', format: 'chips' };

const CLASSIFICATION: LayoutGroup = {
  group: 'classification',
  label_key: 'documentation.document_fields.group_classification',
  labels: { en: 'Classification', fr: 'Classification' },
  columns: ['categories_primary', 'tags'],
  format: 'chips',
};

/**
 * The column list is empty because `source` names where the content comes from. The ingestion
 * variant spreads this object to add `merged: false`, which leaves the default layout's group
 * unchanged.
 */
const PROCESSES: LayoutGroup = {
  group: 'processes',
  label_key: 'documentation.document_fields.group_processes',
  labels: { en: 'Processes', fr: 'Processus' },
  columns: [],
  source: 'declared_processes',
  format: 'chips',
  default_visible: true,
};

const RELATIONS: LayoutGroup = {
  group: 'relations',
  label_key: 'documentation.document_fields.group_relations',
  labels: { en: 'Relationships', fr: 'Relations' },
  columns: [],
  source: 'applicable_relations',
  format: 'chips',
};

/**
 * Joins the columns of `CLASSIFICATION` with the source of `RELATIONS`; a column added to the
 * former has to be added here too.
 */
const CLASSIFICATION_AND_RELATIONS: LayoutGroup = {
  group: 'classification_relations',
  label_key: 'documentation.document_fields.group_classification_relations',
  labels: { en: 'Classification + Relations', fr: 'Classification + Relations' },
  columns: ['categories_primary', 'tags'],
  source: 'applicable_relations',
  format: 'chips',
};

/**
 * Returns an array, so callers spread it: `plain('created_at', 'status')` gives two items, one for
 * each column.
 */
const plain = (...columns: string[]): DeclaredLayoutItem[] => columns.map((column) => ({ column }));
const STEPS_AND_STATUS = plain('created_at', 'processed_at', 'updated_at', 'status');

/**
 * Each variant is a complete layout, not a difference from the default, so a new column must be
 * placed in all three. The id `ingestion_in_progress` is the one that a view in `DOCUMENT_VIEWS`
 * refers to.
 */
export const DOCUMENT_LAYOUT: ColumnDisposition = {
  relation_mode: 'entity_type',
  relationship_type_order: RELATIONSHIP_TYPES,
  layout: [TITLE, MATTERS, ...plain('document_date'), CLASSIFICATION, PROCESSES, RELATIONS, ...STEPS_AND_STATUS],
  variants: [
    {
      id: 'classification_relations',
      label_key: 'documentation.document_fields.group_classification_relations',
      layout: [TITLE, MATTERS, CLASSIFICATION_AND_RELATIONS, ...plain('document_date'), ...STEPS_AND_STATUS],
    },
    {
      id: 'ingestion_in_progress',
      label_key: 'documentation.document_fields.variant_ingestion_in_progress',
      layout: [
        TITLE,
        { ...PROCESSES, merged: false },
        ...plain('created_at', 'status'),
        MATTERS,
        CLASSIFICATION,
        RELATIONS,
        ...plain('document_date', 'processed_at', 'updated_at'),
      ],
    },
  ],
};
