/*
 * Builds the field declarations of the documents table and, apart from them, those of a document
 * card. Compact rows pass through `fields`, which adds the group and the defaults, and the order
 * of the spread calls becomes the order of the final list. Layouts, views and import code name the
 * same fields by `key`, so a renamed key has to be followed there.
 */
import type { FieldType } from '../../types/field-type.ts';
import type { SqlFieldDeclaration } from '../../types/table.ts';

type FieldOptions = Partial<SqlFieldDeclaration>;
/**
 * The label is only the end of a message key and may differ from the field key: `resume_llm` is
 * labelled by `documentation.document_fields.summary_ai`.
 */
type FieldRow = [key: string, type: FieldType, label: string, options?: FieldOptions];

const DEFAULT_HIDDEN: FieldOptions = { default_hidden: true };
/**
 * Reverses the `true` defaults for sorting and filtering, which works because `fields` spreads the
 * options last.
 */
const NEVER_SHOWN: FieldOptions = { sortable: false, filterable: false, hidden: true };

/** Fields are sortable and filterable by default; `group` is the end of the group's message key. */
export function fields(group: string | null, rows: FieldRow[]): SqlFieldDeclaration[] {
  // A null group spreads nothing, so `group_key` is absent instead of undefined. Options must stay
  // last: `lot_id` ends with `sortable: false` only because its options overwrite the default.
  return rows.map(([key, type, label, options]) => ({
    key,
    label_key: `documentation.document_fields.${label}`,
    type,
    ...(group && { group_key: `documentation.document_fields.group_${group}` }),
    sensitive: false,
    sortable: true,
    filterable: true,
    ...options,
  }));
}

export const DOCUMENT_FIELDS: readonly SqlFieldDeclaration[] = [
  ...fields(null, [['title', 'text', 'title']]),
  ...fields('general', [
    ['document_date', 'date', 'document_date'],
    ['resume_llm', 'text_multiline', 'summary_ai', DEFAULT_HIDDEN],
    ['description', 'text_multiline', 'description', DEFAULT_HIDDEN],
    ['themes', 'text_array', 'themes', DEFAULT_HIDDEN],
  ]),
  ...fields('classification', [
    ['categories_primary', 'text_array', 'categories'],
    ['tags', 'text_array', 'tags'],
    ['categories_source', 'enum', 'categories_source', { ...NEVER_SHOWN, default_hidden: true }],
  ]),
  ...fields('relations', [['relation_table_dossiers', 'text_array', 'matters', { source_field: 'dossiers' }]]),
  ...fields('technical_pipeline', [
    ['created_at', 'timestamp', 'created_at'],
    ['processed_at', 'timestamp', 'processed_at'],
    ['updated_at', 'timestamp', 'updated_at'],
    ['deleted_at', 'timestamp', 'deleted_at', DEFAULT_HIDDEN],
    ['status', 'enum', 'status'],
    ['version_pipeline', 'text', 'pipeline_version', DEFAULT_HIDDEN],
    ['versions_etapes', 'text', 'process_versions', DEFAULT_HIDDEN],
    ['last_run_id', 'uuid', 'pipeline_run', { sortable: false, default_hidden: true }],
    ['ingestion_origin', 'text', 'ingestion_origin', DEFAULT_HIDDEN],
    ['ingestion_actor', 'text', 'ingestion_actor', DEFAULT_HIDDEN],
    ['lot', 'text', 'import_batch', DEFAULT_HIDDEN],
    ['lot_id', 'uuid', 'import_batch_id', NEVER_SHOWN],
    ['modules', 'text_array', 'modules', DEFAULT_HIDDEN],
    ['deleted_by', 'uuid', 'deleted_by', DEFAULT_HIDDEN],
  ]),
  ...fields('technical_file', [
    ['format', 'text', 'format', DEFAULT_HIDDEN],
    ['locator', 'text', 'locator', DEFAULT_HIDDEN],
    ['content_hash', 'text', 'content_hash', DEFAULT_HIDDEN],
  ]),
  ...fields('technical_ai', [
    ['modele_ia', 'text', 'extraction_model', DEFAULT_HIDDEN],
    ['provider_ia', 'text', 'ai_provider', DEFAULT_HIDDEN],
    ['plan_confidence', 'number', 'outline_confidence', DEFAULT_HIDDEN],
  ]),
  ...fields(null, [
    ['dossier_id', 'relation', 'matter', NEVER_SHOWN],
    ['metadata', 'jsonb', 'metadata', NEVER_SHOWN],
    ['id', 'uuid', 'id', NEVER_SHOWN],
  ]),
];

/**
 * Written out in full because these declarations carry no group and no sorting or filtering flags.
 * The key `summary` exists only here; its value comes from `resume_llm` through `source_field`.
 */
export const DOCUMENT_CARD_FIELDS: readonly SqlFieldDeclaration[] = [
  {
    key: 'summary',
    label_key: 'documentation.document_card_fields.summary',
    type: 'text_multiline',
    source_field: 'resume_llm',
    sensitive: false,
  },
  {
    key: 'categories_primary',
    label_key: 'documentation.document_card_fields.categories',
    type: 'text_array',
    sensitive: false,
  },
  { key: 'tags', label_key: 'documentation.document_card_fields.tags', type: 'text_array', sensitive: false },
];
