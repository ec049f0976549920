import {
  SEO_CLUSTER_UPSERT_CALL,
  SEO_DOMAIN_UPSERT_CALL,
  SEO_ENTITY_UPSERT_CALL,
  type SeoEntityUpsertRequest,
  type SeoOntologyNode,
} from '#contract/seo/ontology.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire, inserer } from '../../database/write.ts';
import { type Call, define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { keyword_of } from '../../processing/seo/intentions.ts';
import { find_node, type NodeKind, nature_id, node_form, node_key, read_node } from '../../processing/seo/map-nodes.ts';
import { require_site } from '../../processing/seo/sites.ts';

export const upsert_domain = define_operation({
  ...SEO_DOMAIN_UPSERT_CALL,
  rights: 'member',
  action: 'seo_ontology_domaine_upsert',
}).run((call) => upsert_node(call, 'seo_domaine'));

/** A cluster that is named by its id also moves to the given domain. */
export const upsert_cluster = define_operation({
  ...SEO_CLUSTER_UPSERT_CALL,
  rights: 'member',
  action: 'seo_ontology_cluster_upsert',
}).run(async (call) => {
  const { request, tx } = call;
  const { site_id, domaine_noeud_id } = request;
  await read_node(tx, site_id, 'seo_domaine', domaine_noeud_id);
  const cluster = await upsert_node(call, 'seo_cluster');
  if (!request.noeud_id && cluster.domaine_noeud_id && cluster.domaine_noeud_id !== domaine_noeud_id) {
    throw refuse('refus_metier', `Le cluster « ${cluster.label} » existe déjà dans un autre domaine.`);
  }
  await tx.run('update seo_carte_noeuds set domaine_id = $2 where noeud_id = $1', [cluster.noeud_id, domaine_noeud_id]);
  return { ...cluster, domaine_noeud_id };
});

export const upsert_subject = define_operation({
  ...SEO_ENTITY_UPSERT_CALL,
  rights: 'member',
  action: 'seo_ontology_entite_upsert',
}).run(async (call) => {
  const subject = await upsert_node(call, 'seo_sujet');
  await link_intention(call.tx, subject);
  return subject;
});

type NodeCall = Pick<Call<SeoEntityUpsertRequest>, 'request' | 'identity' | 'headers'> & { tx: FirmTransaction };

/**
 * Renames the node that `noeud_id` names, or that an earlier attempt has made. Otherwise creates a node, or returns the one
 * that has this label.
 */
async function upsert_node({ request, identity, headers, tx }: NodeCall, kind: NodeKind) {
  const new_id = creation_id({ identity, headers });
  const { site_id, label } = request;
  await require_site(tx, site_id);
  const made = await tx.row<{ id: string }>('select id from noeuds where id = $1 and deleted_at is null', [new_id]);
  const noeud_id = request.noeud_id ?? made?.id;
  const names = { label, label_norm: normalised_text(label), cle: node_key(site_id, label) };
  if (!names.label_norm) throw refuse('invalid_input', 'Un nom contient au moins une lettre ou un chiffre.');
  const known = await find_node(tx, site_id, kind, label);
  if (noeud_id) {
    const stored = await read_node(tx, site_id, kind, noeud_id);
    await check_replaced_members(headers, { label: stored.label }, { label });
    if (known && known.id !== noeud_id) throw refuse('refus_metier', `« ${label} » figure déjà sur cette carte.`);
    await ecrire(tx, 'noeuds', noeud_id, names);
    return read_node(tx, site_id, kind, noeud_id);
  }
  if (known) {
    await ecrire(tx, 'noeuds', known.id, { deleted_at: null });
    return read_node(tx, site_id, kind, known.id);
  }
  const { type_id } = await tx.one<{ type_id: string }>(`select ${nature_id('$1')} as type_id`, [kind]);
  const id = await inserer(tx, 'noeuds', { id: new_id, type_id, ...names, created_by: tx.identity.user_id });
  await tx.insert('seo_carte_noeuds', { noeud_id: id, site_id });
  return read_node(tx, site_id, kind, id);
}

/** An intention that had this target before it was on the map covers the subject: no second idea is made for it. */
async function link_intention(tx: FirmTransaction, { noeud_id, site_id, label }: SeoOntologyNode) {
  const living = await tx.rows<{
    id: string;
    cible: string;
    noeud_id: string | null;
    metadata: Record<string, unknown>;
  }>(
    `select id, cible, noeud_id, metadata from seo_intentions
     where site_id = $1 and statut <> 'abandonne' and (noeud_id is null or noeud_id = $2) order by created_at`,
    [site_id, noeud_id],
  );
  if (living.some((intention) => intention.noeud_id)) return;
  const same = living.find((intention) => node_form(keyword_of(intention)) === node_form(label));
  if (same) await tx.run('update seo_intentions set noeud_id = $2 where id = $1', [same.id, noeud_id]);
}
