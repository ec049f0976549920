/*
 * Declares the screens that manage categories, tags, vocabulary caps and tag merges. Reads go
 * through capacities, with a selector where one capacity feeds several tables, and changes go
 * through remote procedures behind the administrator guard. Creating a category is a confirmed
 * process of its own, since it may need two calls in a row; editing one is an ordinary writer. The
 * merge tables follow the life of a merge from preview to queue to history, and only the manual
 * merge can write from here.
 */
import type { ConfirmedProcessDeclaration, ProjectionDeclaration } from '../../../types/projection.ts';
import {
  ALWAYS_SHOWN,
  columns,
  compact_columns,
  EDITABLE,
  enum_column,
  FILL,
  READ_ONLY,
} from '../../declare-columns.ts';
import { admin_writer } from './admin-writer.ts';
import { LABEL_VARIANTS_PANEL, settings_panel } from './record-panels.ts';

/**
 * Prefix of the texts used to create a category and to title its hierarchy panel:
 * `${CATEGORIES}.create` becomes `settings.categories_settings.create`.
 */
const CATEGORIES = 'settings.categories_settings';

/**
 * The steps must stay in this order: `attach` takes `child_id` from the result of the creation,
 * under the key `id`, and that id does not exist before. The second step depends on `parent_id`.
 * The field's `empty_value` and the step's `skip_value` have to stay equal, otherwise choosing no
 * parent would no longer match the value that skips the attachment. The label is required, limited
 * to 120 characters and declared unique, with its own message for a duplicate; the description is
 * optional and limited to 300.
 */
const CREATE_CATEGORY: ConfirmedProcessDeclaration = {
  id: 'category_create_with_parent',
  surface: 'settings.categories.create',
  table: 'taxonomie_categories',
  guard: 'admin',
  mode: 'creation',
  title_key: `${CATEGORIES}.new_category`,
  description_key: `${CATEGORIES}.new_category_help`,
  confirm_label_key: `${CATEGORIES}.create`,
  cancel_label_key: 'core.common.cancel',
  severity: 'primary',
  fields: [
    {
      key: 'label',
      label_key: `${CATEGORIES}.label`,
      field_type: 'text',
      required: true,
      placeholder_key: `${CATEGORIES}.label_example`,
      max_length: 120,
    },
    {
      key: 'description',
      label_key: `${CATEGORIES}.description_label`,
      field_type: 'text',
      placeholder_key: `${CATEGORIES}.description_example`,
      max_length: 300,
    },
    {
      key: 'parent_id',
      label_key: `${CATEGORIES}.parent_category`,
      field_type: 'enum',
      help_key: `${CATEGORIES}.parent_filter_help`,
      options_context: 'categories',
      empty_value: '',
      empty_label_key: `${CATEGORIES}.no_parent`,
    },
  ],
  unique_field: 'label',
  duplicate_key: `${CATEGORIES}.duplicate_label`,
  steps: [
    {
      id: 'create',
      source: { kind: 'rpc', name: 'create_category' },
      inputs: [
        { name: 'label', from: 'field', key: 'label', type: 'string' },
        { name: 'description', from: 'field', key: 'description', type: 'string' },
      ],
    },
    {
      id: 'attach',
      source: { kind: 'rpc', name: 'attach_category_relation' },
      when_field: 'parent_id',
      skip_value: '',
      inputs: [
        { name: 'parent_id', from: 'field', key: 'parent_id', type: 'string' },
        { name: 'child_id', from: 'result', key: 'id', type: 'string' },
      ],
    },
  ],
};

/**
 * In `category_usage` both text inputs are optional, so a change may carry one without the other.
 * Only the description is also nullable: it can be cleared, whereas a category keeps a label. The
 * id comes from the record's context. For the cap, `table_id` and `code` come from the context and
 * only the number is typed: entering 40 sends `p_valeur` as 40 together with those two keys, and
 * null is not accepted. Tags have a record context and a documents panel but no writer, so their
 * rows are for consultation.
 */
const VOCABULARY_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'category_usage',
    source: { kind: 'capacity', name: 'classification_data_read', selector: 'categories' },
    columns: compact_columns('settings.category_fields', [
      ['label', 'text', 'category', FILL],
      ['source', 'enum', 'provenance'],
      ['description', 'text_multiline', 'description', FILL],
      ['doc_count', 'number', 'classified_documents'],
      ['rollup_count', 'number', 'with_subcategories'],
      ['parents', 'text_array', 'parent_categories'],
      ['children', 'text_array', 'child_categories'],
    ]),
    record_context: {
      kind: 'table',
      table: 'taxonomie_categories',
      key: 'id',
      concept_kind: 'classification_category',
    },
    writer: admin_writer({
      operation: 'record',
      source: { kind: 'rpc', name: 'update_category' },
      inputs: [
        { name: 'p_category_id', type: 'string', from: 'context', key: 'id' },
        { name: 'p_label', type: 'string', from: 'field', key: 'label', optional: true },
        { name: 'p_description', type: 'string', from: 'field', key: 'description', optional: true, nullable: true },
      ],
    }),
    record_panels: [settings_panel('hierarchy', 'ListTree', `${CATEGORIES}.hierarchy`), LABEL_VARIANTS_PANEL],
    confirmed_process: CREATE_CATEGORY,
  },
  {
    id: 'tags',
    source: { kind: 'capacity', name: 'classification_data_read', selector: 'tags' },
    columns: columns('settings.tag_fields', [
      ['libelle', 'text', 'label'],
      ['doc_count', 'number', 'documents'],
      ['premiere_utilisation', 'timestamp', 'first_used'],
      ['derniere_utilisation', 'timestamp', 'last_used'],
    ]),
    record_context: { kind: 'table', table: 'etiquettes', key: 'id' },
    record_panels: [settings_panel('documents', 'FileText', 'settings.settings_overlay.documents')],
  },
  {
    id: 'classification_cap_record',
    source: { kind: 'capacity', name: 'classification_limits_read' },
    // Each row is a cap of another table: no record context could name it.
    columns: columns('settings.declared_cap', [['plafond', 'number', 'cap_label', EDITABLE]]),
    writer: admin_writer({
      operation: 'record',
      source: { kind: 'rpc', name: 'set_plafond_vocabulaire' },
      inputs: [
        { name: 'p_table', type: 'string', from: 'context', key: 'table_id' },
        { name: 'p_vocabulaire', type: 'string', from: 'context', key: 'code' },
        { name: 'p_valeur', type: 'number', from: 'field', key: 'plafond' },
      ],
    }),
  },
];

/**
 * For the manual merge, the source tag is the one editable column, while the target comes from the
 * context. So do `motif`, `empreinte` and `retenir_equivalence`, which the screen must therefore
 * hold before it calls the writer. The projection reads from `tag_merge.preview` but writes to
 * `etiquettes.fusionner`: the preview and the merge are separate calls. The other three tables are
 * read only. The queue and the history read the same capacity, the queue without a selector. In
 * the queue, `proposed` is the only status shown with the warning tone; the four others are
 * neutral.
 */
const TAG_MERGE_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'manual_tag_merge',
    source: { kind: 'capacity', name: 'tag_merge.preview' },
    columns: columns('settings.manual_tag_merge_fields', [['source_id', 'text', 'source', EDITABLE]]),
    writer: admin_writer({
      operation: 'process',
      source: { kind: 'rpc', name: 'etiquettes.fusionner' },
      inputs: [
        { name: 'p_source', type: 'string', from: 'field', key: 'source_id' },
        { name: 'p_cible', type: 'string', from: 'context', key: 'cible_id' },
        { name: 'p_motif', type: 'string', from: 'context', key: 'motif' },
        { name: 'p_empreinte', type: 'string', from: 'context', key: 'empreinte' },
        { name: 'p_retenir_equivalence', type: 'boolean', from: 'context', key: 'retenir_equivalence' },
      ],
    }),
  },
  {
    id: 'tag_merge_collisions',
    source: { kind: 'capacity', name: 'tag_merge.preview', selector: 'collisions' },
    columns: columns(
      'settings.tags_merge',
      [['entrees', 'text', 'collision_group', { column_width: 'fill' }]],
      READ_ONLY,
    ),
  },
  {
    id: 'tag_merge_history',
    source: { kind: 'capacity', name: 'tag_merge.list', selector: 'history' },
    columns: columns(
      'settings.tags_merge',
      [['detail', 'text_multiline', 'recent_merges', { column_width: 'fill' }]],
      READ_ONLY,
    ),
  },
  {
    id: 'tag_merge_queue',
    source: { kind: 'capacity', name: 'tag_merge.list' },
    columns: columns(
      'settings.tags_settings',
      [
        ['pair', 'text', 'merge_pair', ALWAYS_SHOWN],
        enum_column('status', 'merge_status', [
          ['proposed', 'merge_proposed', 'warning'],
          ['approved', 'merge_approved', 'neutral'],
          ['rejected', 'merge_rejected', 'neutral'],
          ['stale', 'merge_stale', 'neutral'],
          ['expired', 'merge_expired', 'neutral'],
        ]),
        ['mcp_identifier', 'text', 'merge_agent'],
        ['justification', 'text_multiline', 'merge_justification'],
        ['source_usages', 'number', 'merge_source_usages'],
        ['target_usages', 'number', 'merge_target_usages'],
        ['source_protected', 'number', 'merge_source_protected'],
        ['target_protected', 'number', 'merge_target_protected'],
        ['collisions', 'number', 'merge_collisions'],
        ['source_equivalences', 'number', 'merge_equivalences'],
        ['expires_at', 'timestamp', 'merge_expiry'],
        ['status_reason', 'text', 'merge_status_reason'],
      ],
      READ_ONLY,
    ),
  },
];

/**
 * Vocabulary comes first and merges second, in one flat list. Both parts stay private to this
 * file, so a projection added to neither is not declared.
 */
export const CLASSIFICATION_PROJECTIONS: readonly ProjectionDeclaration[] = [
  ...VOCABULARY_PROJECTIONS,
  ...TAG_MERGE_PROJECTIONS,
];
