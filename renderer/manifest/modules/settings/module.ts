/*
 * Assembles the single declaration of the settings module from parts kept in neighbouring files:
 * actions, projections, sections, tables, cell provenance and the view menu. Projections are first
 * joined into one flat list, then handed over with the rest to `declare_module`, whose result is
 * exported. Some entries refer to one another by text: the widget `passage_count` is placed in the
 * dashboard slot as `settings:passage_count`, which is the module id followed by the widget id, so
 * renaming either one means changing the slot entry too. The view menu given here and the view
 * reads included in the read actions come from the same file.
 */
import type { ProjectionDeclaration } from '../../types/projection.ts';
import { declare_module } from '../declare-module.ts';
import { SETTINGS_ACTIONS, SETTINGS_READ_ACTIONS } from './actions.ts';
import { AI_PROJECTIONS } from './projections/ai.ts';
import { CLASSIFICATION_PROJECTIONS } from './projections/classification.ts';
import { FIRM_PROJECTIONS } from './projections/firm.ts';
import { GRAPH_CONTRACT_PROJECTIONS } from './projections/graph-contract.ts';
import { IMPORT_BATCHES_PROJECTION } from './projections/import-batches.ts';
import { PROCESS_PROJECTIONS } from './projections/processes.ts';
import { STORAGE_AND_MCP_PROJECTIONS } from './projections/storage-and-mcp.ts';
import { SETTINGS_CELL_PROVENANCE } from './provenance.ts';
import { SETTINGS_SECTIONS } from './sections.ts';
import { SETTINGS_TABLES } from './tables.ts';
import { VIEW_MENU } from './view-menu.ts';

/**
 * The group constants are arrays and are spread, while the import batches come as a single
 * projection and are listed as they are. Spreading that one, or forgetting to spread a group,
 * would break the flat list of declarations that the type asks for.
 */
const SETTINGS_PROJECTIONS: readonly ProjectionDeclaration[] = [
  ...PROCESS_PROJECTIONS,
  ...AI_PROJECTIONS,
  ...STORAGE_AND_MCP_PROJECTIONS,
  ...FIRM_PROJECTIONS,
  ...CLASSIFICATION_PROJECTIONS,
  ...GRAPH_CONTRACT_PROJECTIONS,
  IMPORT_BATCHES_PROJECTION,
];

/** The settings of the firm, of its modules and its services. Its path opens the settings overlay. */
export const SETTINGS_MODULE = declare_module({
  id: 'settings',
  icone: 'Sliders',
  resume: 'Les réglages du cabinet, de ses modules, de ses classements et de ses services.',
  resume_en: 'The settings of the firm, its modules, its classifications and its services.',
  path: '/parametres',
  group: 'utility',
  core: true,
  label_key: 'settings.settings_overlay.settings',
  labels: { en: 'Settings', fr: 'Paramètres' },
  version: '1.0.0',
  data_origin: 'own',
  slots_opened: [
    {
      id: 'settings.module_page',
      version: 1,
      accepts: ['view', 'custom_block', 'stat_tile'],
      accepts_firm_layout: false,
      context: ['module'],
      description_key: 'settings.module_page.own_settings',
    },
  ],
  slots_used: [{ slot: 'dashboard.grid@1', widget: 'settings:passage_count' }],
  projections: SETTINGS_PROJECTIONS,
  cell_provenance: SETTINGS_CELL_PROVENANCE,
  actions: SETTINGS_ACTIONS,
  read_actions: SETTINGS_READ_ACTIONS,
  object_menus: [VIEW_MENU],
  mcp_tools: [
    'cla_zelu_lister',
    'cla_zelu_assigner',
    'cla_zelu_attach_category_relation',
    'cla_zelu_update_category',
    'tag_zelu_propose_merge',
    'cla_zelu_create_category',
    'cla_zelu_delete_category',
    'cla_zelu_detach_category_relation',
    'cla_zelu_retirer',
    'jur_zelu_data_locations',
    'jur_zelu_cell_provenance',
  ],
  widgets: [
    {
      id: 'passage_count',
      type: 'stat_tile',
      source: 'documentation.documents',
      label_key: 'settings.dashboard_widgets.passage_count.catalog_label',
      title_key: 'settings.dashboard_widgets.passage_count.title',
      span: 3,
      rows: 5,
      former_ids: ['documentation:tile:chunks'],
    },
  ],
  parametres: SETTINGS_SECTIONS,
  tables: SETTINGS_TABLES,
});
