/*
 * Lists what the SEO module offers: actions with a label in two languages, and reads declared by
 * their code alone. The module entry takes both lists as they are. The codes are strings that the
 * processes and projections repeat, for instance `seo_site_connect` as a step and `seo_sites_read`
 * as a source, so a rename has to be carried through by hand.
 */
import type { ManifestAction, ReadAction } from '../../types/module-entry.ts';
import { labelled_actions, read_action, request_only } from '../declare-actions.ts';

/**
 * A row is the code, the English label, then the French one. `seo_h1_confrontation` and
 * `seo_h1_phantom` stand here and not among the reads, although projections take their answers as
 * a source.
 */
export const SEO_ACTIONS: readonly ManifestAction[] = labelled_actions([
  ['seo_site_connect', 'Connect a site', 'Connecter un site'],
  ['seo_intention_create', 'Create an intention', 'Créer une intention'],
  ['seo_intention_transition', 'Move an intention', 'Faire avancer une intention'],
  ['seo_intention_route', 'Route an intention', 'Router une intention'],
  ['seo_intention_resolve_keyword', 'Resolve a keyword', 'Résoudre un mot-clé'],
  ['seo_document_fanout', 'Derive themes from a document', 'Répartir un document en thèmes'],
  ['seo_document_coverage_plan', 'Plan the coverage', 'Planifier la couverture'],
  ['seo_rin_enqueue_site_audit', 'Audit a site', 'Auditer un site'],
  ['seo_ontology_domaine_upsert', 'Add or edit a domain', 'Ajouter ou modifier un domaine'],
  ['seo_ontology_cluster_upsert', 'Add or edit a cluster', 'Ajouter ou modifier un cluster'],
  ['seo_ontology_entite_upsert', 'Add or edit a subject', 'Ajouter ou modifier un sujet'],
  ['seo_ontology_membership_set', 'Assign a subject to a cluster', 'Affecter un sujet à un cluster'],
  ['seo_ontology_relation_add', 'Link two subjects', 'Relier deux sujets'],
  ['seo_h1_confrontation', 'Compare foreseen and actual conflicts', 'Confronter les conflits prévus et réels'],
  ['seo_h1_phantom', 'Detect phantom cannibalization', 'Détecter la cannibalisation fantôme'],
  ['seo_h1_pair_review_set', 'Settle a pair of pages', 'Trancher une paire de pages'],
  ['seo_brief_create', 'Create a brief', 'Créer un brief'],
  ['seo_brief_update', 'Edit a brief', 'Modifier un brief'],
  ['seo_publication_publish', 'Publish a text', 'Publier un contenu'],
  ['seo_idea_generate_one', 'Generate an idea', 'Générer une idée'],
  ['seo_ideas_generate_campaign', 'Generate a campaign of ideas', 'Générer une campagne d’idées'],
]);

/**
 * Built once and shared by every read below, so its sentence has to hold true for each of them. A
 * read that returned data about the firm's clients would need a basis of its own, not another row
 * in that list.
 */
const NO_CLIENT_DATA = request_only('La lecture porte sur les sites du cabinet, et sur aucune donnée de ses clients.');

export const SEO_READ_ACTIONS: readonly ReadAction[] = [
  'seo_sites_read',
  'seo_site_articles_read',
  'seo_site_observations_read',
  'seo_site_keyword_performance_read',
  'seo_intentions_list',
  'seo_intention_get',
  'seo_intention_check_gate',
  'seo_rin_findings_read',
  'seo_ontology_list',
  'seo_ontology_get',
  'seo_ideas_preview',
  'seo_h1_counters',
  'seo_article_roi',
  'seo_briefs_list',
  'seo_brief_get',
  'seo_verdicts_list',
  'seo_verdict_get',
  'seo_publication_preview',
  'seo_publications_list',
  'seo_publication_get',
].map((code) => read_action(code, 'firm_setting', NO_CLIENT_DATA));
