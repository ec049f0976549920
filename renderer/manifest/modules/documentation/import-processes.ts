/*
 * Declares the processes that bring files in: one document, a batch, and a new version of an
 * existing document. `import_process` adds the shared settings, and each call supplies its file
 * limits, row fields, decisions and steps. `ROW_WRITERS` refers to the steps by id, so every
 * process has to list one step called `ingest` and one called `republish`.
 */
import type {
  ConfirmedProcessDeclaration,
  FileInputDeclaration,
  ProcessStep,
  RowsInputDeclaration,
  RowWriters,
  StepInput,
} from '../../types/projection.ts';
import { IMPORT_ROW_FIELDS, pick_fields } from './import-row-fields.ts';

const WIZARD = 'documentation.ingest_wizard';
const BATCH = 'documentation.lot_import_fields';

const TEXT_FILES = ['.md', '.markdown', '.txt'];
const DOCUMENT_FILES = [...TEXT_FILES, '.pdf', '.docx', '.doc', '.html', '.htm'];

/**
 * Typed text is given a file name ending in `.txt`, an extension that both accepted lists contain.
 */
const typed_text = (placeholder: string): FileInputDeclaration['text_input'] => ({
  label_key: `${WIZARD}.text_field`,
  placeholder_key: `${WIZARD}.${placeholder}`,
  add_label_key: `${WIZARD}.add`,
  filename: 'source.txt',
});

const REASON_KEYS = {
  source_refused: `${BATCH}.state_discarded`,
  duplicate: `${BATCH}.state_duplicate`,
};

/**
 * Only the wording for skipping a row differs between processes. The reasons default to the two
 * shared ones; the batch passes a third, since only there can two files of the same import
 * duplicate each other.
 */
const decisions = (
  skip: string,
  reason_keys: Readonly<Record<string, string>> = REASON_KEYS,
): RowsInputDeclaration['decisions'] => ({
  reason_keys,
  choice_keys: {
    skip: `${WIZARD}.${skip}`,
    import_anyway: 'documentation.duplicate_messages.add_anyway',
    republish: `${WIZARD}.publish_version`,
  },
});

/**
 * `create` and `republish` hold step ids, not action codes or capacity names; renaming a step
 * means changing it here as well.
 */
const ROW_WRITERS: RowWriters = {
  identity_key: 'document_id',
  create: 'ingest',
  republish: 'republish',
  result_keys: {
    success: `${BATCH}.state_added`,
    partial: `${WIZARD}.result_partial`,
    failed: `${BATCH}.state_failed`,
    skipped: `${BATCH}.state_discarded`,
  },
};

const ROW_INPUTS: StepInput[] = [
  { name: 'entry', from: 'context', key: 'entry', type: 'object' },
  { name: 'file', from: 'row_file', key: 'files', type: 'file' },
  { name: 'title', from: 'row', key: 'title', type: 'string' },
];

const INGEST: ProcessStep = {
  id: 'ingest',
  action_code: 'ingest_document',
  source: { kind: 'capacity', name: 'ingest_document' },
  inputs: [...ROW_INPUTS, { name: 'decision', from: 'row_decision', key: 'decision', type: 'object' }],
};

/**
 * Keeps the id `ingest`, so `ROW_WRITERS` finds it in place of the plain step. A process should
 * list one or the other, not both. The inputs are copied, which leaves `INGEST` without relations.
 */
const INGEST_WITH_RELATIONS: ProcessStep = {
  ...INGEST,
  inputs: [...INGEST.inputs, { name: 'relations', from: 'row_relations', key: 'relations', type: 'array' }],
};

/**
 * The document to republish comes from the row's target, `existing_id`, so each row of a batch can
 * point at a different document. No decision is passed on.
 */
const REPUBLISH: ProcessStep = {
  id: 'republish',
  action_code: 'republish_document',
  source: { kind: 'capacity', name: 'republish_document' },
  inputs: [...ROW_INPUTS, { name: 'document_id', from: 'row_target', key: 'existing_id', type: 'string' }],
};

type ImportProcess = Pick<
  ConfirmedProcessDeclaration,
  'id' | 'surface' | 'title_key' | 'description_key' | 'confirm_label_key' | 'target' | 'steps'
> & {
  /**
   * `label_key` becomes optional because `import_process` has a default for it; the other omitted
   * keys can't be set by a caller.
   */
  file_input: Omit<FileInputDeclaration, 'key' | 'label_key' | 'prepare_adapter'> & { label_key?: string };
  rows_input: Omit<RowsInputDeclaration, 'key'>;
};

/**
 * Nested objects are merged one by one, since a plain spread of the declaration would lose the
 * default keys inside them. The caller's `file_input` comes after the defaults, which lets
 * `PUBLISH_NEW_VERSION` replace the label.
 */
const import_process = ({ file_input, rows_input, ...declared }: ImportProcess): ConfirmedProcessDeclaration => ({
  table: 'documents',
  guard: 'member',
  mode: 'creation',
  cancel_label_key: 'core.common.cancel',
  severity: 'primary',
  fields: [],
  ...declared,
  file_input: {
    key: 'files',
    label_key: `${WIZARD}.import_files_aria`,
    prepare_adapter: 'prepare_import',
    ...file_input,
  },
  rows_input: { key: 'rows', ...rows_input },
  row_writers: ROW_WRITERS,
});

export const IMPORT_ONE_DOCUMENT = import_process({
  id: 'document_ingest_single',
  surface: 'documentation.documents.ingest_single',
  title_key: `${WIZARD}.add_document_title`,
  description_key: `${WIZARD}.ai_fills`,
  confirm_label_key: `${WIZARD}.add`,
  file_input: {
    accept: DOCUMENT_FILES,
    max_files: 1,
    max_bytes: 25_000_000,
    text_input: typed_text('new_placeholder'),
  },
  rows_input: {
    max_rows: 1,
    fields: pick_fields('title', 'document_date', 'categories_primary', 'tags', 'relations'),
    decisions: decisions('remove_file'),
  },
  steps: [INGEST_WITH_RELATIONS, REPUBLISH],
});

/**
 * `max_files` and `max_rows` are both 200 and should change together, as one file makes one row.
 * `apply_fields` lists exactly the fields of `IMPORT_ROW_FIELDS` that aren't read-only; a new
 * editable field has to be added there to be applied to several rows.
 */
export const IMPORT_BATCH = import_process({
  id: 'document_ingest_batch',
  surface: 'documentation.documents.ingest_batch',
  title_key: `${WIZARD}.add_document_title`,
  description_key: `${WIZARD}.batch_rule`,
  confirm_label_key: `${WIZARD}.add`,
  file_input: {
    accept: DOCUMENT_FILES,
    max_files: 200,
    max_bytes: 25_000_000,
    directory: { label_key: `${WIZARD}.choose_folder`, adapter: 'choose_directory' },
  },
  rows_input: {
    max_rows: 200,
    fields: IMPORT_ROW_FIELDS,
    table: {
      visible_rows: 8,
      apply_fields: ['title', 'document_date', 'categories_primary', 'tags', 'relations'],
      selection_label_key: 'documentation.lot_import_table.apply_selection',
      all_label_key: 'documentation.lot_import_table.apply_all',
      default_columns: ['source_label', 'duplicate_verdict', 'decision'],
      column_widths: { source_label: 'fill', decision: 'compact' },
    },
    decisions: decisions('discard_file', {
      ...REASON_KEYS,
      duplicate_in_batch: `${BATCH}.state_duplicate_in_batch`,
    }),
  },
  steps: [INGEST_WITH_RELATIONS, REPUBLISH],
});

/**
 * Takes text files only, with a lower size limit, and uses the plain `INGEST` because its rows
 * have no relations field. The map drops `max_length` from tags alone: the title keeps 500, and
 * tags keep their limit of 10 items. It builds new objects, so the shared row fields stay as they
 * are.
 */
export const PUBLISH_NEW_VERSION = import_process({
  id: 'document_republish',
  surface: 'documentation.documents.republish',
  title_key: `${WIZARD}.publish_version_title`,
  description_key: `${WIZARD}.version_relations_preserved`,
  confirm_label_key: `${WIZARD}.publish_version`,
  file_input: {
    label_key: `${WIZARD}.import_text_file_aria`,
    accept: TEXT_FILES,
    max_files: 1,
    max_bytes: 4_000_000,
    text_input: typed_text('version_placeholder'),
  },
  rows_input: {
    max_rows: 1,
    // A document may already hold tags that are longer than a deposit takes.
    fields: pick_fields('title', 'document_date', 'tags').map(({ max_length, ...field }) =>
      field.key === 'tags' ? field : { ...field, max_length },
    ),
    decisions: decisions('remove_file'),
  },
  target: { context_key: 'document_id', input_name: 'document_id' },
  steps: [INGEST, REPUBLISH],
});
