import {
  SEO_MEMBERSHIP_SET_CALL,
  SEO_RELATION_ADD_CALL,
  type SeoOntologyMembership,
  type SeoOntologyRelation,
} from '#contract/seo/ontology.ts';
import { SEO_MODULE } from '#renderer/manifest/modules/seo/module.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { pose_relation } from '../../processing/relations/pose-relation.ts';
import { MAP_RELATIONS, nature_id, read_node } from '../../processing/seo/map-nodes.ts';

export const MEMBERSHIP_COLUMNS =
  'id, site_id, cluster_id as cluster_noeud_id, entite_id as entite_noeud_id, role, created_at';

/** Adds a subject to a cluster, or changes its role there. */
export const set_membership = define_operation({
  ...SEO_MEMBERSHIP_SET_CALL,
  rights: 'member',
  action: 'seo_ontology_membership_set',
}).run(async ({ request: { site_id, cluster_noeud_id: cluster_id, entite_noeud_id: entite_id, role }, tx }) => {
  await read_node(tx, site_id, 'seo_cluster', cluster_id);
  await read_node(tx, site_id, 'seo_sujet', entite_id);
  if (role === 'primary') await check_one_primary(tx, cluster_id, entite_id);
  return tx.insert<SeoOntologyMembership>(
    'seo_memberships',
    { site_id, cluster_id, entite_id, role },
    {
      returning: MEMBERSHIP_COLUMNS,
      on_conflict: '(company_id, cluster_id, entite_id) do update set role = excluded.role',
    },
  );
});

/** One subject, one page: a cluster has one primary subject, and a subject is primary in one cluster. */
async function check_one_primary(tx: FirmTransaction, cluster_id: string, entite_id: string): Promise<void> {
  const taken = await tx.row<{ subject: string; cluster: string }>(
    `select (select label from noeuds where id = entite_id) as subject,
       (select label from noeuds where id = cluster_id) as cluster
     from seo_memberships where role = 'primary' and (cluster_id = $1) <> (entite_id = $2)`,
    [cluster_id, entite_id],
  );
  if (!taken) return;
  const fact = `« ${taken.subject} » est déjà le sujet primaire du cluster « ${taken.cluster} »`;
  throw refuse('refus_metier', `${fact}. Donnez-lui d’abord le rôle secondaire.`);
}

/** Adding the same relation again replaces its sentence. */
export const add_relation = define_operation({
  ...SEO_RELATION_ADD_CALL,
  rights: 'member',
  action: 'seo_ontology_relation_add',
}).run(async ({ request: { site_id, source_noeud_id, target_noeud_id, relation_type, verbalisation }, tx }) => {
  await read_node(tx, site_id, 'seo_sujet', source_noeud_id);
  await read_node(tx, site_id, 'seo_sujet', target_noeud_id);
  if (source_noeud_id === target_noeud_id) throw refuse('refus_metier', 'Un sujet ne se relie pas à lui-même.');
  await check_type(tx, relation_type);
  const { relation_id } = await pose_relation(tx, { type_code: relation_type, source_noeud_id, target_noeud_id });
  await tx.run('update relations set verbalisation = $2 where id = $1', [relation_id, verbalisation]);
  return tx.one<SeoOntologyRelation>(`select * from ${MAP_RELATIONS} as relation where id = $1`, [relation_id]);
});

async function check_type(tx: FirmTransaction, code: string): Promise<void> {
  if (!SEO_MODULE.declared_relationship_types?.includes(code)) {
    throw refuse('ontology_relation_type_invalid', 'Ce type de lien ne relie pas deux sujets.');
  }
  const subject = nature_id(`'seo_sujet'`);
  const applicable = await tx.row(
    `select from applicabilite_relations as applicable join types_relations as type on type.id = type_id
     where code = $1 and applicable.company_id is null and nature_source_id = ${subject} and nature_cible_id = ${subject}`,
    [code],
  );
  if (!applicable) throw refuse('ontology_relation_type_unavailable', 'Ce type de lien n’est pas disponible.');
}
