/*
 * Gathers the projections of the documentation module: the document sheet and its editors, the
 * settings lists, and the import and duplicate processes. The sheet maps each column to the id of
 * a separate projection, and that projection carries the writer that saves the column. Process
 * projections only attach a confirmed process to the documents table. The settings lists declare
 * columns and no writer. Links between projections are plain strings, so ids must match by hand.
 */
import type {
  ProjectionColumn,
  ProjectionDeclaration,
  ProjectionSource,
  RecordContext,
  WriterInput,
} from '../../types/projection.ts';
import { columns, compact_columns, FILL, READ_ONLY } from '../declare-columns.ts';
import { CONFIRM_SIMILAR_BATCH, CONFIRM_SIMILAR_DOCUMENT, OPEN_EXISTING_DOCUMENT } from './duplicate-processes.ts';
import { IMPORT_BATCH, IMPORT_ONE_DOCUMENT, PUBLISH_NEW_VERSION } from './import-processes.ts';

/**
 * Shared by the sheet and by its column editors, so an editor reads its column from the same
 * source as the sheet that opens it.
 */
const DOCUMENT_SHEET: ProjectionSource = { kind: 'aggregate', name: 'documents', selector: 'fiche' };
/**
 * Source of the projections that exist for their process alone; they declare no columns.
 */
const DOCUMENTS: ProjectionSource = { kind: 'table', table_id: 'documents' };
/**
 * The record is identified by its `id` column, whereas the writers receive the same identity from
 * the context under `document_id`.
 */
const DOCUMENT: RecordContext = { kind: 'table', table: 'documents', key: 'id' };

/**
 * Both the full sheet and the pool from which `edit_projection` takes its single column. A column
 * that gets an editor must be listed here first.
 */
const DOCUMENT_COLUMNS = columns('documentation.document_fields', [
  ['document_date', 'date', 'document_date'],
  ['categories_primary', 'text_array', 'categories'],
  ['tags', 'text_array', 'tags'],
  ['description', 'text_multiline', 'description'],
  ['relation_table_dossiers', 'text_array', 'matters'],
]);

/**
 * `name` is the parameter that the remote procedure receives, and `key` is where the value is
 * found in the context. `edit_projection` puts this input before the others, so callers don't
 * repeat it.
 */
const DOCUMENT_ID: WriterInput = { name: 'p_document_id', type: 'string', from: 'context', key: 'document_id' };

/** The projection that writes one column of the document sheet. */
function edit_projection(id: string, column: string, adapter: string, inputs: WriterInput[]): ProjectionDeclaration {
  // The filter keeps the one column whose key matches: `document_date` leaves a list of one.
  // `column` is an ordinary string, so a name missing from `DOCUMENT_COLUMNS` compiles and gives
  // an editor with no columns.
  return {
    id,
    source: DOCUMENT_SHEET,
    columns: DOCUMENT_COLUMNS.filter(({ key }: ProjectionColumn) => key === column),
    record_context: DOCUMENT,
    writer: {
      operation: 'record',
      source: { kind: 'rpc', name: adapter },
      guard: 'member',
      locked_reason_key: 'documentation.document_meta_panel.edit_unavailable_not_loaded',
      inputs: [DOCUMENT_ID, ...inputs],
    },
  };
}

/**
 * The keys are the only columns that `taxonomy_projection` accepts, and the values are the types
 * of the writer inputs. `as const` keeps those types as literals; without it they would widen to
 * `string`.
 */
const TAXONOMY = {
  categories_primary: 'string[]',
  tags: 'string[]',
  description: 'string',
} as const;

/** Categories, tags and description are saved together: the edited one, and the others as they were loaded. */
function taxonomy_projection(id: string, column: keyof typeof TAXONOMY): ProjectionDeclaration {
  // Exactly one input comes from the edited field. For the column `tags`, `p_tags` has `from:
  // 'field'`, while `p_categories_primary` and `p_description` have `from: 'context'`.
  const input = (key: keyof typeof TAXONOMY): WriterInput => ({
    name: `p_${key}`,
    type: TAXONOMY[key],
    from: key === column ? 'field' : 'context',
    key,
  });
  // All three inputs are sent whichever column is edited, so the context must hold the current
  // values of the other two before a save. Stale values there would be written back over newer
  // ones.
  const inputs = [input('categories_primary'), input('tags'), input('description')];
  // The three editors share this procedure and differ only in their id, their visible column and
  // the input taken from the field.
  return edit_projection(id, column, 'update_document_taxonomy', inputs);
}

/**
 * The values of `field_writers` are ids of projections further down this list, so an editor can't
 * be renamed in one place only. Only the document date is nullable, which allows it to be cleared;
 * its `date_source` travels with it from the context. The similar-document confirmation hangs on
 * the sheet itself, while the other two have projections of their own, under the same ids as their
 * processes.
 */
const DOCUMENT_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'document_record',
    source: DOCUMENT_SHEET,
    columns: DOCUMENT_COLUMNS,
    record_context: DOCUMENT,
    field_writers: {
      document_date: 'document_date_edit',
      categories_primary: 'document_categories_edit',
      tags: 'document_tags_edit',
      description: 'document_description_edit',
      relation_table_dossiers: 'document_matters_edit',
    },
    confirmed_process: CONFIRM_SIMILAR_DOCUMENT,
  },
  { id: 'document_duplicate_open', source: DOCUMENTS, confirmed_process: OPEN_EXISTING_DOCUMENT },
  { id: 'document_batch_near_duplicate_confirm', source: DOCUMENTS, confirmed_process: CONFIRM_SIMILAR_BATCH },
  edit_projection('document_date_edit', 'document_date', 'set_document_date', [
    { name: 'p_document_date', type: 'string', from: 'field', key: 'document_date', nullable: true },
    { name: 'p_date_source', type: 'string', from: 'context', key: 'date_source' },
  ]),
  taxonomy_projection('document_categories_edit', 'categories_primary'),
  taxonomy_projection('document_tags_edit', 'tags'),
  taxonomy_projection('document_description_edit', 'description'),
  edit_projection('document_matters_edit', 'relation_table_dossiers', 'set_document_dossiers', [
    { name: 'p_dossier_ids', type: 'string[]', from: 'field', key: 'relation_table_dossiers' },
  ]),
];

/**
 * The first entry is the key of the value and the third names its label, and the two often differ:
 * `documents_actifs` is labelled `in_library`. Change a key only together with the capacity
 * `lots_import_list` that supplies the rows.
 */
export const IMPORT_BATCH_COLUMNS = columns('settings.batch_import_fields', [
  ['libelle', 'text', 'batch'],
  ['ouvert_le', 'timestamp', 'opened_on'],
  ['ouvert_par', 'text', 'opened_by'],
  ['canal', 'enum', 'channel'],
  ['taille_annoncee', 'number', 'announced'],
  ['documents_total', 'number', 'documents'],
  ['documents_actifs', 'number', 'in_library'],
  ['etat', 'enum', 'status'],
  ['annule_le', 'timestamp', 'canceled_on'],
  ['annule_par', 'text', 'canceled_by'],
  ['id', 'uuid', 'batch_id'],
]);

/** What the settings pages list: import batches, the vectorised library, the detection of structure. */
const SETTINGS_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'import_batches',
    source: { kind: 'capacity', name: 'lots_import_list' },
    columns: IMPORT_BATCH_COLUMNS,
  },
  {
    id: 'rag_documents',
    source: { kind: 'rpc', name: 'fonds_vectorise_par_document' },
    columns: columns('settings.rag_fields', [
      ['titre', 'text', 'document'],
      ['passages', 'number', 'passages'],
      ['versions_embedding', 'text_array', 'vector_spaces'],
      ['derniere_vectorisation', 'timestamp', 'last_passage_written'],
      ['premiere_vectorisation', 'timestamp', 'first_passage_written'],
      ['caracteres', 'number', 'characters'],
      ['jetons', 'number', 'estimated_tokens'],
      ['statut', 'enum', 'status'],
      ['traite_le', 'timestamp', 'processed_on'],
      ['document_id', 'uuid', 'document_id'],
    ]),
  },
  {
    id: 'rag_passages',
    source: { kind: 'rpc', name: 'passages_du_fonds' },
    columns: columns('settings.rag_fields', [
      ['titre', 'text', 'document'],
      ['rang', 'number', 'rank'],
      ['texte', 'text', 'text'],
      ['chemin', 'text_array', 'section'],
      ['longueur', 'number', 'characters'],
      ['jetons', 'number', 'estimated_tokens'],
      ['page', 'number', 'page'],
      ['date_validite', 'date', 'validity_date'],
      ['version_embedding', 'text', 'vector_space'],
      ['cree_le', 'timestamp', 'written_on'],
      ['chunk_id', 'uuid', 'passage_id'],
      ['document_id', 'uuid', 'document_id'],
    ]),
  },
  {
    id: 'rag_collection',
    source: { kind: 'rpc', name: 'fonds_vectorise_etat' },
    columns: columns('settings.rag_fields', [
      ['documents_actifs', 'number', 'active_documents'],
      ['documents_porteurs', 'number', 'vectorized_documents'],
      ['documents_sans_passage', 'number', 'documents_without_passages'],
      ['passages', 'number', 'passages'],
      ['caracteres', 'number', 'characters'],
      ['espaces', 'text_array', 'vector_spaces'],
    ]),
  },
  {
    id: 'structure_runs',
    source: { kind: 'aggregate', name: 'pipeline_logs', selector: 'structure' },
    columns: compact_columns(
      'settings.structure_regex_fields',
      [
        ['document', 'text', 'document', FILL],
        ['method', 'text', 'method'],
        ['model', 'text', 'model'],
        ['status', 'enum', 'status'],
        ['sampled', 'boolean', 'sampled'],
        ['patterns_count', 'number', 'patterns'],
        ['headings_matched', 'number', 'headings_detected'],
        ['sections_count', 'number', 'sections'],
        ['veto_kept', 'number', 'headings_kept'],
        ['veto_rejected', 'number', 'headings_rejected'],
        ['veto_note', 'text', 'veto_note'],
        ['started_at', 'timestamp', 'run_date'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'structure_patterns',
    source: { kind: 'aggregate', name: 'pipeline_logs', selector: 'patterns' },
    columns: columns(
      'settings.structure_regex_fields',
      [
        ['pattern', 'text', 'regex_pattern'],
        ['document', 'text', 'document'],
        ['level', 'number', 'level'],
        ['matched', 'number', 'headings_matched'],
        ['example', 'text', 'example'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'structure_vetoed',
    source: { kind: 'aggregate', name: 'pipeline_logs', selector: 'veto' },
    columns: columns(
      'settings.structure_regex_fields',
      [
        ['title', 'text', 'discarded_heading'],
        ['document', 'text', 'document'],
        ['char_start', 'number', 'character_position'],
      ],
      READ_ONLY,
    ),
  },
];

/**
 * Each projection id repeats the id of the process it carries; keep the two equal when adding one.
 */
const IMPORT_PROJECTIONS: ProjectionDeclaration[] = [
  { id: 'document_ingest_single', source: DOCUMENTS, confirmed_process: IMPORT_ONE_DOCUMENT },
  { id: 'document_ingest_batch', source: DOCUMENTS, confirmed_process: IMPORT_BATCH },
  { id: 'document_republish', source: DOCUMENTS, confirmed_process: PUBLISH_NEW_VERSION },
];

/**
 * The sheet refers to its editors by id across this flat list, so an id used twice would make such
 * a reference ambiguous.
 */
export const DOCUMENTATION_PROJECTIONS: readonly ProjectionDeclaration[] = [
  ...DOCUMENT_PROJECTIONS,
  ...SETTINGS_PROJECTIONS,
  ...IMPORT_PROJECTIONS,
];
