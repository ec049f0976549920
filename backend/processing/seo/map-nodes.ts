import { comparable } from '#contract/kit/letter-forms.ts';
import type { SeoOntologyNode } from '#contract/seo/ontology.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** The natures of the nodes of a map, with what is said when one is missing. */
const MISSING = {
  seo_domaine: 'Ce domaine n’est pas sur la carte de ce site.',
  seo_cluster: 'Ce cluster n’est pas sur la carte de ce site.',
  seo_sujet: 'Ce sujet n’est pas sur la carte de ce site.',
};
export type NodeKind = keyof typeof MISSING;

/** SQL: the nodes of every map, as the contract has them. */
export const MAP_NODES = `(
  select noeud_id, code as kind, site_id, label, label_norm, domaine_id as domaine_noeud_id, noeuds.created_at, updated_at
  from seo_carte_noeuds join noeuds on noeuds.id = noeud_id join types_entites on types_entites.id = type_id
  where deleted_at is null
)`;

/** SQL: the relations between subjects. They name no site: their ends do. */
export const MAP_RELATIONS = `(
  select relations.id, code as relation_type, source_id as source_noeud_id, target_id as target_noeud_id,
    coalesce(verbalisation, label_forward) as verbalisation, relations.created_at
  from relations join types_relations on types_relations.id = type_id
  where module_id = 'seo' and status = 'approved' and date_fin is null and recu_id is null
)`;

export async function read_node(tx: FirmTransaction, site_id: string, kind: NodeKind, id: string) {
  const node = await tx.row<SeoOntologyNode>(
    `select * from ${MAP_NODES} as node where noeud_id = $1 and site_id = $2 and kind = $3`,
    [id, site_id, kind],
  );
  if (!node) throw refuse('not_found', MISSING[kind]);
  return node;
}

export const nature_id = (place: string) =>
  `(select id from types_entites where code = ${place} and company_id is null)`;

/** Names that share this form are one: "divorce procedure" is "Divorce : procédure", but "< 9 ans" isn't "> 9 ans". */
export const node_form = (label: string) => (comparable(label).match(/[\p{L}\p{N}]+|[\p{Sm}\p{Sc}]/gu) ?? []).join(' ');

/** `noeuds.cle`: of two people who add the same name at once, the second is refused. Older keys lack the equals sign. */
export const node_key = (site_id: string, label: string) => `${site_id} = ${node_form(label)}`;

export async function find_node(tx: FirmTransaction, site_id: string, kind: NodeKind, label: string) {
  const alike = await tx.rows<{ id: string; label: string; is_trashed: boolean }>(
    `select id, label, deleted_at is not null as is_trashed from seo_carte_noeuds join noeuds on id = noeud_id
     where site_id = $1 and type_id = ${nature_id('$2')} and label_norm = $3`,
    [site_id, kind, normalised_text(label)],
  );
  return alike.find((node) => node_form(node.label) === node_form(label));
}
