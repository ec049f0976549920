import type { Query } from '@tanstack/react-query';
import type { FollowedPart } from '#contract/kit/list-revisions.ts';

/** The families of reads that show each part of the firm's data: they are made again when a colleague changes it. */
export const FOLLOWED_LISTS: Record<FollowedPart, readonly string[]> = {
  fonds: [
    'documents',
    'document',
    'document-meta',
    'document-status',
    'dossiers',
    'lots-import',
    'search-facets',
    'rag',
    'fonds-vectorise',
    'approvals',
    'relations_lignes',
    'relations_colonne',
    'graph',
    'node-classification',
    'row-classification',
    'taxonomie-usage',
    'documents-par-etiquette',
    'categories-en-exces',
    'table-generee-sql',
    'record-panel-view',
    'seo-ontology',
    'seo-ontology-cluster',
    'seo-ideas',
  ],
  annuaire: ['table-generee', 'entites', 'name-variants'],
  classement: ['taxonomie', 'taxonomie-relations', 'tag_merge_queue', 'valeurs-classification', 'approvals'],
  tables: [
    'firm-tables',
    'firm-table-columns',
    'firm-table-rows',
    'firm-table-values',
    'vocabulaires-table-generee',
    'vocabulaire-genere',
  ],
  vues: ['ui_views', 'ui_dashboard'],
  equipe: ['team', 'annuaire-cabinet', 'role', 'auth-identity'],
  site: [
    'seo-sites',
    'seo-intentions',
    'seo-briefs',
    'seo-publications',
    'seo-publication',
    'seo-ontology',
    'seo-ontology-cluster',
    'seo-ideas',
  ],
};

/**
 * The other families, by the reason why they don't follow. Screens in tests and in `npm run dev` refuse those that stand in
 * neither list.
 */
export const UNFOLLOWED_READS: Record<string, readonly string[]> = {
  'one document, which its screen reads and follows by itself': [
    'document-title',
    'document-view',
    'document-chunks-count',
    'document-pipeline-logs',
    'document-ai-usage',
    'document-fichier',
    'document-fiche',
    'document-noeud-id',
    'document-date',
    'document-structure',
    'document-structure-hn',
  ],
  'runs, which are polled while they work': [
    'operations',
    'process-states',
    'selection-processes',
    'process_page',
    'cell_provenance',
    'structure-regex-captures',
    'benchmark-runs',
    'ai-usage-log',
    'ai-usage-by-stage',
    'journal-traitements-ia',
  ],
  'nobody else changes it': [
    'utilisateur-courant-id',
    'conversations',
    'ui_view_pins',
    'consultations_recentes',
    'read-journal-information',
  ],
  'the answer to a question, as it was when it was asked': ['search-rag'],
  'what it shows is empty until it has been read again': [
    'concept_label_variants',
    'firm-classification-declarations',
    'firm-legal-systems',
    'firm-address-system',
    'legal-system-chain',
    'profil-table-generee',
    'natures-table-generee',
    'generated-creation-profile',
    'referentiels-valeurs',
    'attributs-adresse',
    'notebook-schema-classification',
  ],
  'a setting or a form, which compares before it replaces': [
    'module-flags',
    'projection-settings',
    'opendata-enrichissement',
    'cle-plateforme-ia',
    'platform-providers',
    'seuil-quasi-doublon',
    'chat-modele-modifiable',
    'profil-emetteur',
    'profils-relationnels',
    'profil-cabinet',
    'tenant-name',
    'provider-credentials',
    'storage-backend',
    'pipeline-plan',
    'plafond-vocabulaire',
    'mcp',
    'settings',
  ],
  'the platform’s vocabulary': ['relations_applicabilite', 'relations-applicables', 'seo-relation-types'],
  'what a run or a refresh of the site has found': [
    'seo-articles',
    'seo-gsc-perf',
    'seo-provider-data',
    'seo-verdicts',
    'seo-coverage-plan',
    'seo-rin-findings',
    'seo-h1-counters',
    'seo-h1-confrontation',
    'seo-h1-phantom',
    'seo-article-roi',
  ],
};

/** The family of a read is the second element of its key, after the firm. The approvals' name comes first. */
export function family_of({ queryKey: [first, second] }: Pick<Query, 'queryKey'>): unknown {
  return first === 'approvals' ? first : second;
}

/** A screen's read that stands in neither list would go on showing what a colleague has changed. */
export const is_known_family = (query: Pick<Query, 'queryKey'>) =>
  [FOLLOWED_LISTS, UNFOLLOWED_READS].some((lists) =>
    Object.values(lists).some((families) => families.includes(String(family_of(query)))),
  );
