/*
 * Turns short rows into the full declarations of the settings sections. Each group of the
 * navigation is one call that gives its tier, a prefix for message keys and its rows; the results
 * are joined into one flat exported array. The position of a row decides its order within the
 * group, so moving a row is enough to move the section.
 */
import type { SettingsTier } from '../../types/module-constants.ts';
import type { SettingsSectionDeclaration } from '../../types/module-entry.ts';

/** The texts and the values of `params` are suffixes of message keys. */
type SectionRow = Pick<SettingsSectionDeclaration, 'section' | 'owner_page' | 'icon' | 'classification_kind'> & {
  label: string;
  /**
   * When it is left out, the declaration has no `title_key` property at all, rather than one set
   * to undefined. The description and its parameters work the same way.
   */
  title?: string;
  description?: string;
  /**
   * The names are kept as they are and the values get the group's prefix. For `team`, `member:
   * 'member'` becomes `member: 'settings.settings_overlay.member'`.
   */
  params?: Readonly<Record<string, string>>;
  /**
   * The type allows just `true`; a section open to members omits the field and gets `false` by
   * default.
   */
  admin?: true;
  projections?: readonly string[];
};

/** The sections of a group of the navigation, in display order. */
function sections(tier: SettingsTier, text_prefix: string, rows: readonly SectionRow[]): SettingsSectionDeclaration[] {
  // With the prefix `settings.graph`, the name `fields` gives `settings.graph.fields`. Names are
  // joined unchecked, so a misspelt suffix still yields a key.
  const text = (name: string) => `${text_prefix}.${name}`;
  // Whatever isn't taken out by name ends up in `others` and is copied unchanged: the icon, the
  // classification kind and the projections. A new field of SectionRow that holds a message suffix
  // must be taken out here too, or it would be passed on without its prefix. `order` starts again
  // at 1 in each call, so it ranks sections within a tier and not across the whole array.
  return rows.map(({ section, owner_page, label, title, description, params, admin = false, ...others }, index) => ({
    tier,
    section,
    source: `settings.${section}`,
    owner_page,
    label_key: text(label),
    ...(title && { title_key: text(title) }),
    ...(description && { description_key: text(description) }),
    ...(params && {
      description_params: Object.fromEntries(Object.entries(params).map(([name, value]) => [name, text(value)])),
    }),
    admin,
    order: index + 1,
    ...others,
  }));
}

/**
 * Prefix of the texts in every group but the graph, which keeps its own under `settings.graph`.
 */
const OVERLAY = 'settings.settings_overlay';

/**
 * `source` is built from `section`, while the texts are built from `label`, and the two can
 * differ: `rag_database` has the source `settings.rag_database` and the label key
 * `settings.settings_overlay.database`. Renaming a section thus changes its source but leaves its
 * texts alone. As an example of the numbering, `read_journal_information` is the fourth row of its
 * group and gets order 4, and `graph_entity_types`, which opens the next-to-none-shared graph
 * group, gets order 1.
 */
export const SETTINGS_SECTIONS: readonly SettingsSectionDeclaration[] = [
  ...sections('application', OVERLAY, [
    { section: 'appearance', owner_page: 'display', label: 'appearance', icon: 'Palette' },
    {
      section: 'whats_new',
      owner_page: 'display',
      label: 'whats_new',
      title: 'zelu_whats_new',
      description: 'release_changes',
      icon: 'Sparkles',
    },
  ]),
  ...sections('firm', OVERLAY, [
    { section: 'firm_profile', owner_page: 'firm', label: 'firm_profile', icon: 'Building' },
    {
      section: 'team',
      owner_page: 'firm',
      label: 'team',
      description: 'team_description',
      params: { admin: 'admin', member: 'member' },
      icon: 'Users',
      admin: true,
    },
    { section: 'journal', owner_page: 'firm', label: 'journal', title: 'operations_log', icon: 'Clock' },
    {
      section: 'read_journal_information',
      owner_page: 'firm',
      label: 'member_notice',
      title: 'member_notice_title',
      description: 'member_notice_description',
      icon: 'Info',
    },
  ]),
  ...sections('modules', OVERLAY, [
    { section: 'modules', owner_page: 'catalog', label: 'modules', title: 'firm_modules', icon: 'Puzzle' },
  ]),
  ...sections('classification', OVERLAY, [
    {
      section: 'categories',
      owner_page: 'classification',
      label: 'categories',
      icon: 'ListTree',
      classification_kind: 'hierarchical',
    },
    {
      section: 'tags',
      owner_page: 'classification',
      label: 'tags',
      icon: 'Tag',
      classification_kind: 'free_entry',
    },
  ]),
  ...sections('services', OVERLAY, [
    {
      section: 'rag',
      owner_page: 'search',
      label: 'rag',
      title: 'rag_documents',
      description: 'rag_documents_description',
      icon: 'Search',
    },
    {
      section: 'rag_database',
      owner_page: 'search',
      label: 'database',
      title: 'rag_database',
      description: 'rag_database_description',
      icon: 'Database',
    },
    {
      section: 'processes',
      owner_page: 'processes',
      label: 'registry',
      title: 'process_registry',
      description: 'process_registry_description',
      icon: 'Cog',
    },
    {
      section: 'process_runs',
      owner_page: 'processes',
      label: 'runs',
      title: 'process_runs',
      description: 'process_runs_description',
      icon: 'Timeline',
    },
    {
      section: 'providers',
      owner_page: 'ai',
      label: 'providers',
      title: 'firm_ai_keys',
      description: 'firm_ai_keys_description',
      icon: 'Lock',
    },
    {
      section: 'benchmarks',
      owner_page: 'ai',
      label: 'models',
      title: 'used_models_benchmarks',
      description: 'used_models_description',
      icon: 'BarChart',
    },
    { section: 'usage', owner_page: 'ai', label: 'usage', title: 'ai_usage', icon: 'LineChart' },
    {
      section: 'storage',
      owner_page: 'storage',
      label: 'storage',
      title: 's3_storage',
      description: 'byok_storage',
      icon: 'Save',
      admin: true,
    },
    {
      section: 'mcp',
      owner_page: 'external_access',
      label: 'mcp',
      title: 'connect_ai_assistant',
      description: 'mcp_description_standard',
      icon: 'Link',
    },
  ]),
  ...sections('graph', 'settings.graph', [
    {
      section: 'graph_entity_types',
      owner_page: 'graph',
      label: 'entity_types',
      description: 'entity_types_description',
      icon: 'Group',
      projections: ['entity_types'],
    },
    {
      section: 'graph_fields',
      owner_page: 'graph',
      label: 'fields',
      description: 'fields_description',
      icon: 'Columns',
      projections: ['attribute_applicability', 'attribute_system_rules'],
    },
    {
      section: 'graph_value_lists',
      owner_page: 'graph',
      label: 'value_lists',
      description: 'value_lists_description',
      icon: 'List',
      projections: ['value_lists'],
    },
    {
      section: 'graph_relationships',
      owner_page: 'graph',
      label: 'relationships',
      description: 'relationships_description',
      icon: 'Network',
      projections: ['relationship_categories', 'relationship_types', 'relationship_applicability'],
    },
  ]),
];
