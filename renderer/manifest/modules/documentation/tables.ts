/*
 * Describes the two tables of the documentation module, documents and dossiers, as plain data
 * built once at import. The documents entry takes its fields, column layout and system views from
 * the sibling imports, and adds what belongs to the table itself: classification limits, default
 * columns, menu, panels, empty states and statistics. The dossiers entry is far smaller and builds
 * its two fields in place. Field names tie the parts together as strings:
 * `relation_table_dossiers` is a default column, a width and an association source, so a rename
 * has to reach all three.
 */
import type { RecordPanelDeclaration, TableDeclaration } from '../../types/table.ts';
import { DOCUMENT_CARD_FIELDS, DOCUMENT_FIELDS, fields } from './document-fields.ts';
import { DOCUMENT_LAYOUT, RELATIONSHIP_TYPES } from './document-layout.ts';
import { DOCUMENT_VIEWS } from './document-views.ts';

/**
 * The documents table maps over these ids, so their order is that of `menu_actions`. Every id gets
 * the same slot and the same capability: `'purge'` becomes `{ slot: 'shell.action_menu@1', id:
 * 'purge', capability: 'documentation.menu_action' }`. An action that needs another capability
 * can't be added here as a bare id.
 */
const MENU_ACTIONS = ['open', 'edit', 'delete', 'restore', 'purge', 'add-to-fund', 'interrupt-runs'];

/**
 * A tab can't be derived from a panel's id: the tab of `metadata` is `meta`, and `structure` has
 * none.
 */
const RECORD_PANELS: readonly RecordPanelDeclaration[] = [
  {
    id: 'metadata',
    slot: 'shell.record_panel@1',
    label_key: 'documentation.document_fields.metadata',
    icon: 'FileText',
    component: 'metadata',
    panel_role: 'record_metadata',
    inspector_tab: 'meta',
  },
  {
    id: 'structure',
    slot: 'shell.record_panel@1',
    label_key: 'documentation.record_panel.structure',
    icon: 'CollapseTree',
    component: 'structure',
    panel_role: 'record_structure',
  },
  {
    id: 'actions',
    slot: 'shell.record_panel@1',
    label_key: 'documentation.record_panel.actions',
    icon: 'Play',
    component: 'actions',
    inspector_tab: 'actions',
  },
  {
    id: 'preview',
    slot: 'shell.record_panel@1',
    label_key: 'documentation.record_panel.preview',
    icon: 'Eye',
    component: 'preview',
    inspector_tab: 'preview',
  },
];

/**
 * Both classification limits start below their ceiling: 2 of 10 for categories, which are
 * mandatory, and 5 of 10 for tags, which aren't. The declared widths add up to 246 + 152 + 118 +
 * 216 = 732, so widening one column uses up room that the others count on.
 * `__group_classification` has a width but no entry in `colonnes`, which lists fields and not
 * groups.
 */
const DOCUMENTS_TABLE: TableDeclaration = {
  id: 'documents',
  label: 'Documents',
  label_key: 'documentation.table.documents.label',
  labels: { en: 'Documents', fr: 'Documents' },
  type: 'entites',
  natures: ['document'],
  classification: [
    {
      code: 'categories',
      plafond_defaut: 2,
      plafond_max: 10,
      obligatoire: true,
      description: "Nombre maximal de Catégories qu'un document de ce cabinet peut recevoir.",
    },
    {
      code: 'etiquettes',
      plafond_defaut: 5,
      plafond_max: 10,
      obligatoire: false,
      description: "Nombre maximal d'Étiquettes qu'un document de ce cabinet peut recevoir.",
    },
  ],
  vue_par_defaut: {
    // Which fields a new firm sees. `document-layout.ts` decides their order, and adds groups such as "Processus".
    colonnes: [
      'title',
      'document_date',
      'categories_primary',
      'tags',
      'relation_table_dossiers',
      'created_at',
      'processed_at',
      'updated_at',
      'status',
    ],
    // These stand side by side, between the explorer and the inspector of a 1440 px window; the title grows with it.
    largeurs: { title: 246, relation_table_dossiers: 152, document_date: 118, __group_classification: 216 },
  },
  disposition_colonnes: DOCUMENT_LAYOUT,
  sources_association: {
    relation_table_dossiers: { table: 'documents_dossiers', capability: 'set_document_dossiers' },
  },
  champs_sql: DOCUMENT_FIELDS,
  champs_carte: DOCUMENT_CARD_FIELDS,
  colonnes: 'sql',
  regime: 'documents',
  icone: 'FileText',
  creation_action: 'ingest_document',
  menu_actions: MENU_ACTIONS.map((id) => ({
    slot: 'shell.action_menu@1',
    id,
    capability: 'documentation.menu_action',
  })),
  record_panels: RECORD_PANELS,
  record_screen: { component: 'document' },
  default_pinned_views: ['system:documents:ingestion-in-progress'],
  soft_delete: { column: 'deleted_at' },
  empty_states: {
    active: {
      title_key: 'documentation.documentation_home.empty_documents_title',
      description_key: 'documentation.documentation_home.empty_documents_description',
    },
    trash: {
      title_key: 'documentation.documentation_home.empty_trash_title',
      description_key: 'documentation.documentation_home.empty_trash_description',
    },
  },
  view_stats: {
    footnote_key: 'documentation.document_stats_panel.footnote',
    fields: [
      {
        field: 'status',
        title_key: 'documentation.document_stats_panel.by_status',
        empty_label_key: 'documentation.document_stats_panel.empty_loaded',
      },
      {
        field: 'categories_primary',
        title_key: 'documentation.document_stats_panel.by_category',
        empty_label_key: 'documentation.document_stats_panel.empty_category',
      },
    ],
  },
  system_views: DOCUMENT_VIEWS,
};

/** The matters of the firm. */
const DOSSIERS_TABLE: TableDeclaration = {
  id: 'dossiers',
  label: 'Dossiers',
  label_key: 'documentation.table.dossiers.label',
  labels: { en: 'Matters', fr: 'Dossiers' },
  type: 'entites',
  natures: ['dossier'],
  classification: [],
  vue_par_defaut: { colonnes: ['label'] },
  disposition_colonnes: {
    relation_mode: 'entity_type',
    relationship_type_order: RELATIONSHIP_TYPES,
    layout: [],
    variants: [],
  },
  champs_sql: fields(null, [
    ['label', 'text', 'matter'],
    ['id', 'uuid', 'id', { hidden: true, sortable: false }],
  ]),
  colonnes: 'sql',
  regime: 'dossiers',
  icone: 'Folder',
  creation_action: 'create_dossier',
};

/**
 * `readonly` keeps importers from reordering or extending the list at compile time; it doesn't
 * freeze the array at run time.
 */
export const DOCUMENTATION_TABLES: readonly TableDeclaration[] = [DOCUMENTS_TABLE, DOSSIERS_TABLE];
