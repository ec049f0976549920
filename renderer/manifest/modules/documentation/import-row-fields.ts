/*
 * Declares the fields of an import row and lets a process pick some of them. Editable fields carry
 * length or item limits, while read-only ones either show a placeholder until processing proposes
 * a value or name a `client_value`. The relation picker searches ten tables but offers creation in
 * `dossiers` alone. Each duplicate verdict derives its description key by adding `_description` to
 * its label key, so a new verdict needs both messages.
 */
import type { ProcessFormField } from '../../types/projection.ts';
import { enum_values } from '../declare-columns.ts';

/**
 * Labels that the document fields already have are taken from this namespace; those specific to an
 * import come from `BATCH`.
 */
const DOCUMENT = 'documentation.document_fields';
const BATCH = 'documentation.lot_import_fields';

/** The fields of one import row: entered before the file is sent, or computed from it. */
export const IMPORT_ROW_FIELDS: readonly ProcessFormField[] = [
  { key: 'title', label_key: `${DOCUMENT}.title`, field_type: 'text', max_length: 500 },
  { key: 'document_date', label_key: `${DOCUMENT}.document_date`, field_type: 'date' },
  {
    key: 'written_by',
    label_key: `${BATCH}.written_by`,
    field_type: 'text',
    read_only: true,
    placeholder_key: `${BATCH}.proposed_after_processing`,
  },
  {
    key: 'summary',
    label_key: `${BATCH}.summary`,
    field_type: 'text',
    read_only: true,
    placeholder_key: `${BATCH}.proposed_after_processing`,
  },
  {
    key: 'categories_primary',
    label_key: `${DOCUMENT}.categories`,
    field_type: 'text_array',
    max_length: 200,
    max_items: 10,
    state_context: 'categories',
  },
  {
    key: 'tags',
    label_key: `${DOCUMENT}.tags`,
    field_type: 'text_array',
    max_length: 50,
    max_items: 10,
    state_context: 'tags',
  },
  {
    key: 'relations',
    label_key: `${BATCH}.relationships`,
    field_type: 'relation',
    max_items: 20,
    relation: {
      nature_source: 'document',
      picker: {
        resource: 'documents',
        tables: [
          'natural_persons',
          'legal_persons',
          'places',
          'parcels',
          'juridictions',
          'administrations',
          'ordres_professionnels',
          'syndicats_copropriete',
          'documents',
          'dossiers',
        ],
        creation: {
          table: 'dossiers',
          source: { kind: 'capacity', name: 'create_dossier' },
          action_code: 'create_dossier',
        },
      },
      loading_key: 'documentation.ingest_wizard.relations_loading',
      unavailable_key: 'documentation.ingest_wizard.relations_unreadable',
      empty_key: 'documentation.ingest_wizard.relations_none',
    },
  },
  {
    key: 'file_size',
    label_key: `${BATCH}.size`,
    field_type: 'number',
    read_only: true,
    number_format: 'file_size',
    client_value: 'file_size',
  },
  {
    key: 'file_date',
    label_key: `${BATCH}.file_date`,
    field_type: 'date',
    read_only: true,
    client_value: 'file_date',
  },
  {
    key: 'file_type',
    label_key: `${BATCH}.file_type`,
    field_type: 'enum',
    read_only: true,
    client_value: 'file_type',
    enum_values: enum_values(BATCH, [
      ['pdf', 'file_type_pdf'],
      ['word', 'file_type_word'],
      ['markdown', 'file_type_markdown'],
      ['text', 'file_type_text'],
      ['html', 'file_type_html'],
    ]),
  },
  {
    key: 'duplicate_verdict',
    label_key: `${BATCH}.duplicate_verdict`,
    field_type: 'enum',
    read_only: true,
    column_width: 'compact',
    client_value: 'duplicate_verdict',
    help_key: `${BATCH}.duplicate_help`,
    enum_values: enum_values(BATCH, [
      ['exact', 'duplicate_exact', 'neutral'],
      ['quasi', 'duplicate_near', 'warning'],
      ['none', 'duplicate_none'],
      ['unknown', 'duplicate_unknown', 'neutral'],
    ]).map((value) => ({ ...value, description_key: `${value.label_key}_description` })),
  },
];

/** The fields of these keys, in the order of the whole row. */
export function pick_fields(...keys: string[]): ProcessFormField[] {
  // Filters the full list instead of looking the keys up, so the order of the arguments doesn't
  // matter: `pick_fields('tags', 'title')` gives the title, then the tags. A repeated key adds
  // nothing, and an unknown one is dropped without an error, so a typing mistake shows only as a
  // missing field. The array is new but its objects are those of `IMPORT_ROW_FIELDS`; copy a field
  // before changing it, as `PUBLISH_NEW_VERSION` does.
  return IMPORT_ROW_FIELDS.filter(({ key }) => keys.includes(key));
}
