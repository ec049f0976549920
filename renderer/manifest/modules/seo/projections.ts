/*
 * Declares the tables of the SEO module, each with the capability that feeds it and the columns
 * that show the answer. `answer_of` builds the source. `columns` takes a prefix for the labels and
 * then the rows, which give a key, a type, a label and sometimes options; `enum_column` stands in
 * for a row whose values are a fixed set. A projection can also carry a confirmed process, the
 * form that creates a record for that table. Three groups, for sites, editorial work and maps, are
 * joined at the end into the one list that the module entry takes.
 */
import type { ProjectionDeclaration } from '../../types/projection.ts';
import { ALWAYS_SHOWN, columns, type EnumValueRow, enum_column, READ_ONLY } from '../declare-columns.ts';
import {
  ASSIGN_TO_CLUSTER,
  CONNECT_SITE,
  CREATE_CLUSTER,
  CREATE_DOMAIN,
  CREATE_INTENTION,
  CREATE_SUBJECT,
} from './processes.ts';

/** A source that reads a capability's response. */
function answer_of(name: string, selector?: string): ProjectionDeclaration['source'] {
  // The spread leaves out the `selector` key when none is given: `answer_of('seo_sites_read')`
  // yields `{ kind: 'capacity', name: 'seo_sites_read' }`. With one, `answer_of('seo_verdict_get',
  // 'pages')` adds `selector: 'pages'`, the part of the response to read. That is how one
  // capability can serve a table although its answer holds more than the rows. The kind is fixed,
  // so a table with another kind of source needs its own literal.
  return { kind: 'capacity', name, ...(selector && { selector }) };
}

/**
 * A row is the value, the key of its label and its tone. `failed` and `degraded` are the two in
 * `warning`, so that they stand out from the three neutral ones. The labels are whole keys under
 * `app.document_status`, because they don't belong to `seo.article_fields`, the prefix of the
 * table that uses them; the enum rows written in place further down use short keys instead. A
 * status missing from this list has no label or tone declared, so a new one has to be added here.
 */
const DOCUMENT_STATUSES: EnumValueRow[] = [
  ['pending', 'app.document_status.pending', 'neutral'],
  ['processing', 'app.document_status.processing', 'neutral'],
  ['processed', 'app.document_status.processed', 'neutral'],
  ['failed', 'app.document_status.failed', 'warning'],
  ['degraded', 'app.document_status.degraded', 'warning'],
];

// No column fills the rest in the wider tables: in a narrow pane it would be the one to shrink, to a few letters.
const SITE_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'sites',
    source: answer_of('seo_sites_read'),
    columns: columns(
      'seo.site_fields',
      [
        ['name', 'text', 'name', ALWAYS_SHOWN],
        ['url', 'text', 'url'],
        ['serie', 'number', 'series', { column_width: 'compact' }],
        ['has_wp_credential', 'boolean', 'wordpress', { column_width: 'compact' }],
        ['has_gsc_credential', 'boolean', 'search_console', { column_width: 'compact' }],
        ['gsc_baseline_frozen_at', 'timestamp', 'gsc_baseline', { locked_reason_key: 'seo.site_fields.locked_reason' }],
        ['created_at', 'timestamp', 'added_on', { locked_reason_key: 'seo.site_fields.locked_reason' }],
      ],
      READ_ONLY,
    ),
    confirmed_process: CONNECT_SITE,
  },
  {
    id: 'site_articles',
    source: answer_of('seo_site_articles_read'),
    columns: columns(
      'seo.article_fields',
      [
        ['title', 'text', 'title', ALWAYS_SHOWN],
        ['language', 'text', 'language', { column_width: 'compact' }],
        ['source', 'text', 'source', { column_width: 'compact' }],
        enum_column('status', 'status', DOCUMENT_STATUSES),
        ['fetched_at', 'timestamp', 'freshness', { locked_reason_key: 'seo.article_fields.locked_reason' }],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'gsc_perf',
    source: answer_of('seo_site_observations_read'),
    columns: columns(
      'seo.gsc_perf_fields',
      [
        ['date', 'date', 'day', { ...ALWAYS_SHOWN, column_width: 'compact' }],
        ['page', 'text', 'page'],
        ['clicks', 'number', 'clicks', { column_width: 'compact' }],
        ['impressions', 'number', 'impressions', { column_width: 'compact' }],
        ['position', 'number', 'position'],
        ['source', 'text', 'source', { column_width: 'compact' }],
        ['fetched_at', 'timestamp', 'freshness', { locked_reason_key: 'seo.gsc_perf_fields.locked_reason' }],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'provider_keyword',
    source: answer_of('seo_site_keyword_performance_read'),
    columns: columns(
      'seo.provider_fields',
      [
        ['keyword', 'text', 'keyword', ALWAYS_SHOWN],
        ['volume', 'number', 'volume'],
        ['kgr', 'number', 'kgr'],
        ['kvi', 'number', 'kvi'],
        ['cpc', 'number', 'cpc'],
        ['competition', 'number', 'competition'],
        ['similarity', 'number', 'serp_similarity'],
        ['score', 'number', 'score'],
        ['intent_info', 'boolean', 'info', { column_width: 'compact' }],
        ['intent_comm', 'boolean', 'commercial', { column_width: 'compact' }],
        ['intent_trans', 'boolean', 'transactional', { column_width: 'compact' }],
        ['word_count', 'number', 'word_count'],
        enum_column('source', 'source', [['haloscan', 'haloscan', 'neutral']]),
        ['fetched_at', 'timestamp', 'freshness', { locked_reason_key: 'seo.provider_fields.locked_reason' }],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'rin_findings',
    source: answer_of('seo_rin_findings_read'),
    columns: columns(
      'seo.rin_fields',
      [
        ['interdit_label', 'text', 'prohibition', { ...ALWAYS_SHOWN, column_width: 'compact' }],
        ['detecteur_label', 'text', 'detected_by', { column_width: 'compact' }],
        ['extrait', 'text_multiline', 'excerpt'],
        ['article', 'text', 'article', { column_width: 'compact' }],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'heading_confrontation',
    source: answer_of('seo_h1_confrontation'),
    columns: columns(
      'seo.h1_fields',
      [
        ['statut_label', 'text', 'status', { column_width: 'compact' }],
        ['query', 'text', 'query', { ...ALWAYS_SHOWN, column_width: 'compact' }],
        ['pages_label', 'text', 'conflicting_pages', { column_width: 'compact' }],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'heading_phantom',
    source: answer_of('seo_h1_phantom'),
    columns: columns(
      'seo.h1_fields',
      [
        ['similarity_label', 'text', 'similarity', { column_width: 'compact' }],
        ['page_a', 'text', 'page_a'],
        ['page_b', 'text', 'page_b'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'article_roi',
    source: answer_of('seo_article_roi'),
    columns: columns(
      'seo.roi_fields',
      [
        ['title', 'text', 'article', ALWAYS_SHOWN],
        // Not as a currency, which would round the fractions of a cent away.
        ['inference_cost_eur', 'number', 'inference_cost'],
        ['delta_clicks', 'number', 'clicks_delta'],
        ['delta_impressions', 'number', 'impressions_delta'],
        ['delta_position', 'number', 'position_delta'],
        enum_column('etat_cout', 'cost_alert', [['alerte', 'high_cost', 'warning']]),
        enum_column('etat_tarif', 'pricing', [['manquant', 'missing_price', 'warning']]),
      ],
      READ_ONLY,
    ),
  },
];

/** From an intention to the published text. */
const EDITORIAL_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'intentions',
    source: answer_of('seo_intentions_list'),
    columns: columns(
      'seo.intention_fields',
      [
        ['cible', 'text', 'target', { ...ALWAYS_SHOWN, column_width: 'fill' }],
        ['entree', 'text', 'input', { column_width: 'compact' }],
        ['statut_label', 'text', 'status', { column_width: 'compact' }],
      ],
      READ_ONLY,
    ),
    confirmed_process: CREATE_INTENTION,
  },
  {
    id: 'gate_pages',
    source: answer_of('seo_verdict_get', 'pages'),
    columns: columns(
      'seo.gate_fields',
      [
        ['page_title', 'text', 'page', { column_width: 'fill' }],
        ['page_url', 'link', 'seo.publication_fields.link'],
        ['score', 'number', 'score'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'publications',
    source: answer_of('seo_publications_list'),
    columns: columns(
      'seo.publication_fields',
      [
        ['wp_status', 'text', 'state', { column_width: 'fill' }],
        ['wp_post_id', 'text', 'wp_post', { column_width: 'compact' }],
        ['wp_link', 'link', 'link'],
        ['published_at', 'timestamp', 'published_on'],
      ],
      READ_ONLY,
    ),
  },
];

/**
 * The first two are lists to consult, and their columns are `READ_ONLY`. The last three are there
 * to carry a creation form: their source is the same capability that the form's step calls, and
 * their columns repeat the form's fields. `seo_domain_creation`, for example, names
 * `seo_ontology_domaine_upsert`, as the step of `CREATE_DOMAIN` does. Clusters need no such extra
 * entry, since their form hangs on the list itself. Each id equals the `table` of the process it
 * carries, so the two have to be renamed together.
 */
const MAP_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'clusters',
    source: answer_of('seo_ontology_list', 'clusters'),
    columns: columns(
      'seo.ontology_fields',
      [
        ['label', 'text', 'cluster', ALWAYS_SHOWN],
        ['domaine_label', 'text', 'domain'],
      ],
      READ_ONLY,
    ),
    confirmed_process: CREATE_CLUSTER,
  },
  {
    id: 'idea_candidates',
    source: answer_of('seo_ideas_preview'),
    columns: columns(
      'seo.idea_fields',
      [
        ['label', 'text', 'primary_entity', ALWAYS_SHOWN],
        ['coverage_label', 'text', 'state', { column_width: 'compact' }],
        ['richness_label', 'text', 'cluster_richness'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'seo_domain_creation',
    source: answer_of('seo_ontology_domaine_upsert'),
    columns: columns('seo.maps_space', [['label', 'text', 'domain_name']]),
    confirmed_process: CREATE_DOMAIN,
  },
  {
    id: 'seo_subject_creation',
    source: answer_of('seo_ontology_entite_upsert'),
    columns: columns('seo.maps_space', [['label', 'text', 'entity_name']]),
    confirmed_process: CREATE_SUBJECT,
  },
  {
    id: 'seo_membership_creation',
    source: answer_of('seo_ontology_membership_set'),
    columns: columns('seo.maps_space', [
      ['entite_noeud_id', 'text', 'entity'],
      ['role', 'text', 'role'],
    ]),
    confirmed_process: ASSIGN_TO_CLUSTER,
  },
];

/**
 * The module sees only this list, so a new group has no effect until it is spread here. The result
 * holds 8 + 3 + 5 = 16 projections, in the order of the groups. Nothing in this code checks that
 * ids are unique across them, so compare a new id with all three groups and not just its own.
 */
export const SEO_PROJECTIONS: readonly ProjectionDeclaration[] = [
  ...SITE_PROJECTIONS,
  ...EDITORIAL_PROJECTIONS,
  ...MAP_PROJECTIONS,
];
