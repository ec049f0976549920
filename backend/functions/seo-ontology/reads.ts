import {
  type MembershipRole,
  ONTOLOGY_LIST_MAX,
  SEO_ONTOLOGY_GET_CALL,
  SEO_ONTOLOGY_LIST_CALL,
  type SeoOntologyMembership,
  type SeoOntologyNode,
  type SeoOntologyRelation,
} from '#contract/seo/ontology.ts';
import { define_operation } from '../../http/operation.ts';
import { MAP_NODES, MAP_RELATIONS, type NodeKind, read_node } from '../../processing/seo/map-nodes.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { MEMBERSHIP_COLUMNS } from './links.ts';

/** A map that is cut loses its subjects first, and keeps only the links between the nodes that remain. */
export const read_map = define_operation({
  ...SEO_ONTOLOGY_LIST_CALL,
  rights: 'member',
  action: 'seo_ontology_list',
}).run(async ({ request: { site_id, limit = ONTOLOGY_LIST_MAX }, tx }) => {
  await require_site(tx, site_id);
  const found = await tx.rows<SeoOntologyNode>(
    `select * from ${MAP_NODES} as node where site_id = $1
     order by kind <> 'seo_domaine', kind <> 'seo_cluster', label_norm limit $2`,
    [site_id, limit + 1],
  );
  const nodes = found.slice(0, limit);
  const ids = nodes.map(({ noeud_id }) => noeud_id);
  const of_kind = (kind: NodeKind) => nodes.filter((node) => node.kind === kind);
  return {
    domaines: of_kind('seo_domaine'),
    clusters: of_kind('seo_cluster'),
    entites: of_kind('seo_sujet'),
    memberships: await tx.rows<SeoOntologyMembership>(
      `select ${MEMBERSHIP_COLUMNS} from seo_memberships
       where cluster_id = any ($1) and entite_id in (select unnest($1)) order by created_at, id`,
      [ids],
    ),
    relations: await tx.rows<SeoOntologyRelation>(
      `select * from ${MAP_RELATIONS} as relation
       where source_noeud_id = any ($1) and target_noeud_id in (select unnest($1)) order by created_at, id`,
      [ids],
    ),
    truncated: found.length > limit,
  };
});

/** A cluster with its members, and every relation that has one of them at either end. */
export const read_cluster = define_operation({
  ...SEO_ONTOLOGY_GET_CALL,
  rights: 'member',
  action: 'seo_ontology_get',
}).run(async ({ request: { site_id, cluster_noeud_id }, tx }) => {
  const cluster = await read_node(tx, site_id, 'seo_cluster', cluster_noeud_id);
  const domaine = await tx.row<SeoOntologyNode>(`select * from ${MAP_NODES} as node where noeud_id = $1`, [
    cluster.domaine_noeud_id,
  ]);
  const found = await tx.rows<SeoOntologyNode & { role: MembershipRole }>(
    `select node.*, role from seo_memberships join ${MAP_NODES} as node on noeud_id = entite_id
     where cluster_id = $1 order by role, label_norm limit $2`,
    [cluster_noeud_id, ONTOLOGY_LIST_MAX + 1],
  );
  const members = found.slice(0, ONTOLOGY_LIST_MAX);
  const relations = await tx.rows<SeoOntologyRelation>(
    `select * from ${MAP_RELATIONS} as relation where source_noeud_id = any ($1) or target_noeud_id = any ($1)
     order by created_at, id`,
    [members.map(({ noeud_id }) => noeud_id)],
  );
  return {
    cluster,
    domaine: domaine ?? null,
    relations,
    truncated: found.length > members.length,
    membres: members.map(({ role, ...entite }) => ({ entite, role })),
  };
});
