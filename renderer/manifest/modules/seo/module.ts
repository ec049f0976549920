import { declare_module } from '../declare-module.ts';
import { SEO_ACTIONS, SEO_READ_ACTIONS } from './actions.ts';
import { SEO_PROJECTIONS } from './projections.ts';

/** The firm's web presence: sites, articles, keywords and the maps that plan them. */
export const SEO_MODULE = declare_module({
  id: 'seo',
  icone: 'Globe',
  resume:
    'Les sites du cabinet, leurs articles et leurs mots-clés : audits, cartes de contenu, intentions et publication.',
  resume_en: 'The firm’s sites, their articles and their keywords: audits, content maps, intentions and publication.',
  path: '/seo',
  group: 'primary',
  core: false,
  label_key: 'settings.mcp_fields.seo',
  labels: { en: 'SEO', fr: 'SEO' },
  version: '1.0.0',
  data_origin: 'both',
  dependencies: [
    { module: 'dashboard', version: '^1' },
    { module: 'documentation', version: '^1' },
  ],
  projections: SEO_PROJECTIONS,
  // The kinds of node on the maps. The first one is that of subjects.
  declared_natures: ['seo_sujet', 'seo_domaine', 'seo_cluster'].map((code) => ({ code, open_data_allowed: false })),
  // The kinds of a map's domain and of its clusters, in this order.
  declared_value_lists: ['seo_domaine', 'seo_cluster'],
  declared_relationship_types: ['decoule_de', 'precise', 'complete', 's_oppose_a'],
  processus: {
    declares: ['seo_documents', 'seo_gate', 'seo_intentions', 'seo_rin'],
    consomme: ['hash', 'structure', 'semantic', 'chunking', 'embeddings', 'graph'],
    lance: ['process_knowledge'],
  },
  actions: SEO_ACTIONS,
  read_actions: SEO_READ_ACTIONS,
  mcp_tools: [
    'seo_zelu_article_roi',
    'seo_zelu_brief_get',
    'seo_zelu_briefs_list',
    'seo_zelu_h1_counters',
    'seo_zelu_intention_get',
    'seo_zelu_intentions_list',
    'seo_zelu_rin_findings_read',
    'seo_zelu_verdict_get',
    'seo_zelu_verdicts_list',
    'seo_zelu_brief_create',
    'seo_zelu_intention_check_gate',
    'seo_zelu_intention_create',
  ],
});
