/*
 * Describes a site's map and the calls that read and edit it, all on one path and told apart by
 * `body_action`. Domains, clusters and entities are returned in one node shape. A cluster names
 * its domain when it is saved, a membership links an entity to a cluster with a role, and a
 * relation joins two nodes with a sentence. Links hold node ids, so nodes must exist before they
 * can be linked. The list call returns the whole map as flat lists, and the get call returns one
 * cluster with its members filled in.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';
import { seo_nature_codes } from '#renderer/manifest/module-lookups.ts';
import { byte_bounded_text } from './byte-bounded-text.ts';

/** Applies to both characters and bytes. */
export const ONTOLOGY_LABEL_MAX = 200;
/**
 * Ten times the limit of a label, since this text is a sentence and not a name.
 */
export const ONTOLOGY_VERBALISATION_MAX = 2000;
/** Maximum number of map nodes per response. */
export const ONTOLOGY_LIST_MAX = 2000;

/** An entity is the subject of a cluster's page, or one of the subjects around it. */
export const MEMBERSHIP_ROLES = ['primary', 'secondary'] as const;
export type MembershipRole = (typeof MEMBERSHIP_ROLES)[number];

/**
 * Computed once, when this module is loaded. The codes are typed as plain strings, so the compiler
 * cannot tell whether a `switch` over them covers every kind.
 */
export const SEO_NODE_KINDS: readonly string[] = seo_nature_codes();

/**
 * These limits apply to what is sent. `SeoOntologyNode` reads a label back as plain text, so a
 * stored label outside them does not make a whole map fail.
 */
export const OntologyLabel = byte_bounded_text('label', ONTOLOGY_LABEL_MAX, { trim: true, min: 1 });
export type OntologyLabel = z.infer<typeof OntologyLabel>;

/** The sentence that expresses a relation. */
export const OntologyVerbalisation = byte_bounded_text('verbalisation', ONTOLOGY_VERBALISATION_MAX, {
  trim: true,
  min: 1,
});
export type OntologyVerbalisation = z.infer<typeof OntologyVerbalisation>;

/** A domain, a cluster inside a domain, or an entity. */
export const SeoOntologyNode = open(() => ({
  noeud_id: UUID,
  kind: z.string(),
  site_id: UUID,
  label: z.string(),
  label_norm: z.string(),
  domaine_noeud_id: UUID.nullish(),
  created_at: z.string(),
  updated_at: z.string(),
}));
/**
 * `domaine_noeud_id` can be absent, null or an id, since the same type serves all kinds of node.
 * Test it before looking up a domain.
 */
export type SeoOntologyNode = z.infer<typeof SeoOntologyNode>;

export const SeoOntologyMembership = stripping(() => ({
  id: UUID,
  site_id: UUID,
  cluster_noeud_id: UUID,
  entite_noeud_id: UUID,
  role: z.enum(MEMBERSHIP_ROLES),
  created_at: z.string(),
}));
export type SeoOntologyMembership = z.infer<typeof SeoOntologyMembership>;

/**
 * Both ends are ids without labels. To display a relation, find its nodes in the lists that come
 * with it.
 */
export const SeoOntologyRelation = stripping(() => ({
  id: UUID,
  relation_type: z.string(),
  source_noeud_id: UUID,
  target_noeud_id: UUID,
  verbalisation: z.string(),
  created_at: z.string(),
}));
export type SeoOntologyRelation = z.infer<typeof SeoOntologyRelation>;

/** `noeud_id` names the node to rename; without it one is created. */
const NODE = { site_id: UUID, label: OntologyLabel, noeud_id: UUID.optional() };

/**
 * Has the same fields as the request for an entity. Only the `body_action` of the call says which
 * kind of node is meant, so sending it through the wrong call would not be caught by the schema.
 */
export const SeoDomainUpsertRequest = closed(NODE);
export type SeoDomainUpsertRequest = z.infer<typeof SeoDomainUpsertRequest>;

/**
 * The domain is required even when `noeud_id` is given, so renaming a cluster also means sending
 * the domain it belongs to.
 */
export const SeoClusterUpsertRequest = closed(() => ({ ...NODE, domaine_noeud_id: UUID }));
export type SeoClusterUpsertRequest = z.infer<typeof SeoClusterUpsertRequest>;

export const SeoEntityUpsertRequest = closed(NODE);
export type SeoEntityUpsertRequest = z.infer<typeof SeoEntityUpsertRequest>;

export const SeoMembershipSetRequest = closed(() => ({
  site_id: UUID,
  cluster_noeud_id: UUID,
  entite_noeud_id: UUID,
  role: z.enum(MEMBERSHIP_ROLES),
}));
export type SeoMembershipSetRequest = z.infer<typeof SeoMembershipSetRequest>;

/**
 * Source and target are separate fields, so the direction matters: swapping them describes another
 * relation. `relation_type` is free text here, not a value from a fixed list.
 */
export const SeoRelationAddRequest = closed(() => ({
  site_id: UUID,
  source_noeud_id: UUID,
  target_noeud_id: UUID,
  relation_type: text({ trim: true, min: 1 }),
  verbalisation: OntologyVerbalisation,
}));
export type SeoRelationAddRequest = z.infer<typeof SeoRelationAddRequest>;

export const SeoOntologyListRequest = closed(() => ({
  site_id: UUID,
  limit: z.int().min(1).max(ONTOLOGY_LIST_MAX).optional(),
}));
export type SeoOntologyListRequest = z.infer<typeof SeoOntologyListRequest>;

/** The map of a site. */
export const SeoOntologyMap = stripping(() => ({
  domaines: z.array(SeoOntologyNode),
  clusters: z.array(SeoOntologyNode),
  entites: z.array(SeoOntologyNode),
  memberships: z.array(SeoOntologyMembership),
  relations: z.array(SeoOntologyRelation),
  truncated: z.boolean(),
}));
/**
 * One `truncated` flag covers the five lists and does not say which was cut. When it is true, a
 * missing node or link is no proof that it does not exist.
 */
export type SeoOntologyMap = z.infer<typeof SeoOntologyMap>;

export const SeoOntologyGetRequest = closed(() => ({ site_id: UUID, cluster_noeud_id: UUID }));
export type SeoOntologyGetRequest = z.infer<typeof SeoOntologyGetRequest>;

/** One cluster with its members. */
export const SeoOntologyCluster = stripping(() => ({
  cluster: SeoOntologyNode,
  domaine: SeoOntologyNode.nullable(),
  membres: z.array(stripping({ entite: SeoOntologyNode, role: z.enum(MEMBERSHIP_ROLES) })),
  relations: z.array(SeoOntologyRelation),
  truncated: z.boolean(),
}));
/**
 * `domaine` may be null but cannot be left out. Each member carries its full node and its role, so
 * no lookup through memberships is needed.
 */
export type SeoOntologyCluster = z.infer<typeof SeoOntologyCluster>;

/**
 * One call both creates and renames, depending on whether `noeud_id` is sent, which is why it sets
 * `creates` and `replaces` together. The cluster and entity calls do the same.
 */
export const SEO_DOMAIN_UPSERT_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'domaine_upsert',
  request: SeoDomainUpsertRequest,
  response: SeoOntologyNode,
  creates: true,
  replaces: true,
});

export const SEO_CLUSTER_UPSERT_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'cluster_upsert',
  request: SeoClusterUpsertRequest,
  response: SeoOntologyNode,
  creates: true,
  replaces: true,
});

export const SEO_ENTITY_UPSERT_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'entite_upsert',
  request: SeoEntityUpsertRequest,
  response: SeoOntologyNode,
  creates: true,
  replaces: true,
});

export const SEO_MEMBERSHIP_SET_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'membership_set',
  request: SeoMembershipSetRequest,
  response: SeoOntologyMembership,
});

export const SEO_RELATION_ADD_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'relation_add',
  request: SeoRelationAddRequest,
  response: SeoOntologyRelation,
});

export const SEO_ONTOLOGY_LIST_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'list',
  request: SeoOntologyListRequest,
  response: SeoOntologyMap,
});

export const SEO_ONTOLOGY_GET_CALL = define_call({
  path: 'seo-ontology',
  body_action: 'get',
  request: SeoOntologyGetRequest,
  response: SeoOntologyCluster,
});
