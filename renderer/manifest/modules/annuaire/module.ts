import { CATEGORIES_TYPE, TAGS_TYPE } from '../classification-types.ts';
import { declare_module } from '../declare-module.ts';
import { DIRECTORY_ACTIONS, DIRECTORY_READ_ACTIONS } from './actions.ts';
import { DIRECTORY_PROJECTIONS } from './projections.ts';
import { DIRECTORY_TABLES, ENTITY_NATURES } from './tables.ts';
import { DIRECTORY_WIDGETS } from './widgets.ts';

/** The directory: persons, companies, places and institutions, and what links them. */
export const ANNUAIRE_MODULE = declare_module({
  id: 'annuaire',
  icone: 'Users',
  resume:
    'Les personnes, sociétés, lieux et institutions du cabinet : une fiche par entité, ses relations, son historique et les registres publics.',
  resume_en:
    'The firm’s people, companies, places and institutions: a record for each, with its relations, its history and the public registers.',
  path: '/annuaire',
  group: 'primary',
  core: true,
  label_key: 'settings.mcp_fields.directory',
  labels: { en: 'Directory', fr: 'Annuaire' },
  version: '6.0.0',
  data_origin: 'both',
  dependencies: [{ module: 'dashboard', version: '^1' }],
  anciens_ids: ['entites'],
  anciens_paths: ['/entites'],
  slots_used: DIRECTORY_WIDGETS.map(({ id, type }) => ({
    slot: type === 'stat_tile' ? 'dashboard.grid@1' : 'shell.record_panel@1',
    widget: `annuaire:${id}`,
  })),
  projections: DIRECTORY_PROJECTIONS,
  declared_natures: ENTITY_NATURES.map((code) => ({ code, open_data_allowed: true, deduplication_allowed: true })),
  actions: DIRECTORY_ACTIONS,
  read_actions: DIRECTORY_READ_ACTIONS,
  mcp_tools: [
    'ent_zelu_civilites',
    'ent_zelu_legal_system_proposal',
    'ent_zelu_cycle_de_vie',
    'ent_zelu_detecter_doublons',
    'ent_zelu_formule_appel',
    'ent_zelu_historique',
    'ent_zelu_natures',
    'ent_zelu_name_variant_list',
    'ent_zelu_rechercher',
    'ent_zelu_reveal_sensitive_attribute',
    'ent_zelu_legal_system_change',
    'ent_zelu_creer',
    'api_zelu_directory_restore_node',
    'ent_zelu_name_variant_propose',
    'ent_zelu_concept_label_propose',
    'api_zelu_directory_trash_node',
    'rel_zelu_cibles',
    'rel_zelu_lire',
    'rel_zelu_colonne',
    'rel_zelu_types_applicables',
    'rel_zelu_poser',
  ],
  widgets: DIRECTORY_WIDGETS,
  parametres: [
    {
      tier: 'modules',
      section: 'directory_columns',
      source: 'settings.module_columns_directory',
      owner_page: 'annuaire',
      label_key: 'settings.module_columns.label',
      description_key: 'settings.module_columns.description',
      icon: 'Columns',
      admin: false,
      order: 1,
    },
  ],
  classification_types: [
    { ...CATEGORIES_TYPE, tables: [{ id: 'legal_persons', cap_default: 2, cap_max: 10, is_required: false }] },
    { ...TAGS_TYPE, tables: [{ id: 'legal_persons', cap_default: 5, cap_max: 10, is_required: false }] },
  ],
  tables: DIRECTORY_TABLES,
});
