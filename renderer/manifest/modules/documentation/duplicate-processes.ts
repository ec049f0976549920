/*
 * Declares the confirmations shown when documents to be added resemble or equal ones already held.
 * `confirmation` supplies the common part, and each declaration adds its texts and a single step.
 * Step inputs are read from the context, so whoever opens the process must put `entry`, `refusal`
 * or `rows` there first. The two that confirm an addition go back to `ingest_document`, while the
 * one for an exact duplicate runs a menu action with the refusal alone.
 */
import type { ConfirmedProcessDeclaration } from '../../types/projection.ts';

/**
 * Leaves out what `confirmation` fixes, so a declaration that tries to set its own `guard` or
 * `severity` is a type error instead of a silent override.
 */
type Confirmation = Omit<
  ConfirmedProcessDeclaration,
  'table' | 'guard' | 'mode' | 'cancel_label_key' | 'severity' | 'fields'
>;

/**
 * `fields` is empty because these processes ask for a yes or no and collect no input. The declared
 * part is spread last, but its type shares no key with the defaults, so the order changes nothing
 * today.
 */
const confirmation = (declared: Confirmation): ConfirmedProcessDeclaration => ({
  table: 'documents',
  guard: 'member',
  mode: 'confirmation',
  cancel_label_key: 'core.common.cancel',
  severity: 'primary',
  fields: [],
  ...declared,
});

/** The new document looks like one that the firm already has: add it anyway? */
export const CONFIRM_SIMILAR_DOCUMENT = confirmation({
  id: 'document_duplicate_confirm',
  surface: 'documentation.documents.duplicate_confirm',
  title_key: 'documentation.duplicate_messages.similar_title',
  description_key: 'documentation.duplicate_messages.description_resembles',
  confirm_label_key: 'documentation.duplicate_messages.add_anyway',
  presentation: {
    title_context: 'title',
    description_context: 'description',
    confirm_label_context: 'confirm_label',
    detail_lines_context: 'detail_lines',
    alternate_label_context: 'alternate_label',
    alternate_slot: 'doublon-ouvrir-existant',
  },
  steps: [
    {
      source: { kind: 'process', name: 'ingest_document' },
      inputs: [
        { name: 'entry', from: 'context', key: 'entry', type: 'object' },
        { name: 'refusal', from: 'context', key: 'refusal', type: 'object' },
      ],
    },
  ],
});

/** The firm already has this very document: open it? */
export const OPEN_EXISTING_DOCUMENT = confirmation({
  id: 'document_duplicate_open',
  surface: 'documentation.documents.duplicate_open',
  title_key: 'documentation.duplicate_messages.exact_active_title',
  description_key: 'documentation.duplicate_messages.description_exact_active',
  confirm_label_key: 'documentation.documentation_home.open_existing_document',
  presentation: {
    title_context: 'title',
    description_context: 'description',
    detail_lines_context: 'detail_lines',
  },
  steps: [
    {
      source: { kind: 'process', name: 'documentation.menu_action' },
      inputs: [{ name: 'refusal', from: 'context', key: 'refusal', type: 'object' }],
    },
  ],
});

/** Several documents of a batch look like documents that the firm already has. */
export const CONFIRM_SIMILAR_BATCH = confirmation({
  id: 'document_batch_near_duplicate_confirm',
  surface: 'documentation.documents.batch_quasi_confirm',
  title_key: 'documentation.documentation_home.add_similar_documents_title',
  description_key: 'documentation.documentation_home.add_similar_documents_description',
  confirm_label_key: 'documentation.documentation_home.add_anyway',
  presentation: { list_context: 'items', trailing_context: 'trailing' },
  steps: [
    {
      source: { kind: 'process', name: 'ingest_document' },
      inputs: [{ name: 'rows', from: 'context', key: 'rows', type: 'array' }],
    },
  ],
});
