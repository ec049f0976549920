/*
 * Binds the ontology and idea contracts to plain functions, and reads from the database which
 * relation types may link two subjects. The bound calls go through one invoker per family and
 * return a result that the caller unwraps. The relation read differs: it queries tables directly
 * and throws their errors itself, so it can serve as a query function without unwrapping. It
 * starts from what the module's manifest declares and narrows that list by the rules stored on the
 * platform.
 */
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import {
  SEO_IDEA_GENERATE_CALL,
  SEO_IDEAS_CAMPAIGN_CALL,
  SEO_IDEAS_PREVIEW_CALL,
  type SeoIdeaGenerateRequest,
  type SeoIdeasCampaignRequest,
} from '#contract/seo/ideas-and-site-reads.ts';
import {
  SEO_CLUSTER_UPSERT_CALL,
  SEO_DOMAIN_UPSERT_CALL,
  SEO_ENTITY_UPSERT_CALL,
  SEO_MEMBERSHIP_SET_CALL,
  SEO_ONTOLOGY_GET_CALL,
  SEO_ONTOLOGY_LIST_CALL,
  SEO_RELATION_ADD_CALL,
  type SeoClusterUpsertRequest,
  type SeoDomainUpsertRequest,
  type SeoEntityUpsertRequest,
  type SeoMembershipSetRequest,
  type SeoRelationAddRequest,
} from '#contract/seo/ontology.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { seo_invoker } from './seo-invoker.ts';

/**
 * The key given to each invoker is the message for an answer that breaks its contract; the message
 * for a network failure is chosen call by call below.
 */
const invoke_seo_ontology = seo_invoker('seo.api_ontology.invalid_response');
const invoke_seo_ideas = seo_invoker('seo.api_ideas.invalid_response');

export const list_seo_ontology = (site_id: string) =>
  invoke_seo_ontology(SEO_ONTOLOGY_LIST_CALL, { site_id }, 'seo.api_ontology.network_list');

export const get_seo_ontology_cluster = (site_id: string, cluster_noeud_id: string) =>
  invoke_seo_ontology(SEO_ONTOLOGY_GET_CALL, { site_id, cluster_noeud_id }, 'seo.api_ontology.network_cluster');

/**
 * This save and the two after it lift `creation_key` out of the request and send it as a mark, so
 * it is no part of the body.
 */
export const upsert_seo_ontology_domaine = ({ creation_key, ...request }: SeoDomainUpsertRequest & RequestMarks) =>
  invoke_seo_ontology(SEO_DOMAIN_UPSERT_CALL, request, 'seo.api_ontology.network_domain_save', { creation_key });

export const upsert_seo_ontology_cluster = ({ creation_key, ...request }: SeoClusterUpsertRequest & RequestMarks) =>
  invoke_seo_ontology(SEO_CLUSTER_UPSERT_CALL, request, 'seo.api_ontology.network_cluster_save', { creation_key });

export const upsert_seo_ontology_entite = ({ creation_key, ...request }: SeoEntityUpsertRequest & RequestMarks) =>
  invoke_seo_ontology(SEO_ENTITY_UPSERT_CALL, request, 'seo.api_ontology.network_entity_save', { creation_key });

export const set_seo_ontology_membership = (request: SeoMembershipSetRequest) =>
  invoke_seo_ontology(SEO_MEMBERSHIP_SET_CALL, request, 'seo.api_ontology.network_membership_save');

export const add_seo_ontology_relation = (request: SeoRelationAddRequest) =>
  invoke_seo_ontology(SEO_RELATION_ADD_CALL, request, 'seo.api_ontology.network_relation_save');

export const preview_seo_ideas = (site_id: string) =>
  invoke_seo_ideas(SEO_IDEAS_PREVIEW_CALL, { site_id }, 'seo.api_ideas.network_preview');

export const generate_seo_idea_one = (request: SeoIdeaGenerateRequest) =>
  invoke_seo_ideas(SEO_IDEA_GENERATE_CALL, request, 'seo.api_ideas.network_generate_one');

export const generate_seo_ideas_campaign = (request: SeoIdeasCampaignRequest) =>
  invoke_seo_ideas(SEO_IDEAS_CAMPAIGN_CALL, request, 'seo.api_ideas.network_generate_campaign');

/**
 * `find` may return undefined, so both constants below are read with `?.`: without the module the
 * type list is empty and the nature undefined.
 */
const SEO_MODULE = MODULE_MANIFEST.find(({ id }) => id === 'seo');
export const SEO_RELATIONSHIP_TYPES: readonly string[] = SEO_MODULE?.declared_relationship_types ?? [];
/**
 * Only the first declared nature counts, so the order in the manifest matters.
 */
export const SEO_SUBJECT_NATURE = SEO_MODULE?.declared_natures[0]?.code;

export type SeoRelationType = { code: string; label_forward: string };

/** The module's relation types that the platform allows between two subjects. A firm's own rules don't count. */
export async function read_seo_relation_types(): Promise<SeoRelationType[]> {
  // With no declared type or no nature the answer is already known to be empty, and no query is
  // sent.
  if (SEO_RELATIONSHIP_TYPES.length === 0 || SEO_SUBJECT_NATURE === undefined) return [];

  // The manifest knows the nature by its code, while the rules refer to it by id. `maybeSingle`
  // gives null data, not an error, when no row matches, and the function then returns an empty
  // list.
  const nature = await backend_client.from('types_entites').select('id').eq('code', SEO_SUBJECT_NATURE).maybeSingle();
  if (nature.error) throw nature.error;
  if (!nature.data) return [];

  // Source and target are the same nature because a relation here links two subjects. A null
  // `company_id` keeps the platform's rows and leaves out those of a firm.
  const rules = await backend_client
    .from('applicabilite_relations')
    .select('type_id')
    .eq('nature_source_id', nature.data.id)
    .eq('nature_cible_id', nature.data.id)
    .is('company_id', null);
  if (rules.error) throw rules.error;
  const type_ids = rules.data.map(({ type_id }) => type_id);
  // No rule means no allowed type, so the last query is spared.
  if (type_ids.length === 0) return [];

  // Both filters must hold, which gives the intersection of declared and allowed types. If the
  // module declares a, b and c, and the rules allow the ids of b and d, only b comes back.
  const types = await backend_client
    .from('types_relations')
    .select('code, label_forward')
    .in('code', SEO_RELATIONSHIP_TYPES)
    .in('id', type_ids);
  if (types.error) throw types.error;
  return types.data;
}
