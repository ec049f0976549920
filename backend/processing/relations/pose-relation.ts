import type { RelationPoseRequest, RelationPoseResponse } from '#contract/directory/relation-writes.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

type End = { id: string; type_id: string; nature: string; is_trashed: boolean };
type Known = { source_id: string; target_id: string; date_fin: string | null; est_refusee: boolean };

/**
 * Links two records, or returns the existing relation. A person who adds it again approves it, even if it was refused. One
 * that has ended stays so, and a person may begin it anew. A symmetric relation, such as spouses, is stored once for both
 * directions.
 */
export async function pose_relation(tx: FirmTransaction, request: RelationPoseRequest): Promise<RelationPoseResponse> {
  const { user_id, channel } = tx.identity;
  const is_person = channel === 'app' || channel === 'api';
  const { type_id, reads_alike, ...ends } = await check_relation(tx, request);
  const known = await tx.row<Known>(
    `select source_id, target_id, date_fin, recu_id is not null as est_refusee from relations
     where type_id = $1 and (source_id = $2 and target_id = $3 or $4 and source_id = $3 and target_id = $2)
     order by date_fin desc nulls first, recu_id nulls first limit 1`,
    [type_id, ends.source_id, ends.target_id, reads_alike],
  );
  if (known?.date_fin && !is_person) {
    throw refuse('relation_arretee', `Cette relation a été arrêtée le ${known.date_fin}.`);
  }
  if (known?.est_refusee && !is_person) {
    throw refuse('refus_metier', 'Une personne de votre cabinet a refusé cette relation.');
  }
  const { source_id, target_id } = known ?? ends;
  const posed = await tx.one<Omit<RelationPoseResponse, 'deja_posee'>>(
    `insert into relations as known
       (company_id, type_id, source_id, target_id, status, provenance, date_debut, created_by, approved_by, approved_at)
     values ($1, $2, $3, $4, case when $5 then 'approved' else 'proposed' end,
       case when $5 then 'manuelle' else 'inferee' end, $6, $7,
       case when $5 then $7::uuid end, case when $5 then now() end)
     on conflict (company_id, source_id, type_id, target_id) where date_fin is null do update set
       status = case when $5 then 'approved' else known.status end,
       provenance = case when known.recu_id is null then known.provenance else 'manuelle' end,
       date_debut = case when $5 then coalesce(excluded.date_debut, known.date_debut) else known.date_debut end,
       approved_by = coalesce(known.approved_by, excluded.approved_by),
       approved_at = coalesce(known.approved_at, excluded.approved_at),
       recu_id = null
     returning id as relation_id, provenance, status`,
    [tx.identity.company_id, type_id, source_id, target_id, is_person, request.date_debut, user_id],
  );
  return { ...posed, deja_posee: known !== undefined && !known.date_fin && !known.est_refusee };
}

/** Checks that the firm's vocabulary allows this relation type between these natures. */
async function check_relation(tx: FirmTransaction, request: RelationPoseRequest) {
  const ends = await tx.rows<End>(
    `select noeuds.id, type_id, labels ->> 'fr' as nature, deleted_at is not null as is_trashed
     from noeuds join types_entites on types_entites.id = type_id where noeuds.id in ($1, $2)`,
    [request.source_noeud_id, request.target_noeud_id],
  );
  const end_of = (id: string) => ends.find((end) => end.id === id.toLowerCase());
  const [source, target] = [end_of(request.source_noeud_id), end_of(request.target_noeud_id)];
  if (!source || !target) throw refuse('cible_introuvable', 'Cet élément est introuvable dans votre cabinet.');
  if (source.is_trashed || target.is_trashed) {
    throw refuse('entite_en_corbeille', 'Un des deux éléments est dans la corbeille : restaurez-le d’abord.');
  }
  if (source.id === target.id) throw refuse('hors_contrat', 'Un élément ne peut pas être relié à lui-même.');

  const type = await tx.row<{ id: string; label_forward: string; reads_alike: boolean; is_applicable: boolean }>(
    `select id, label_forward, label_forward = label_reverse as reads_alike, exists (
       select from applicabilite_relations
       where type_id = type.id and nature_source_id = $2 and nature_cible_id = $3
     ) as is_applicable
     from types_relations as type where code = $1 order by company_id nulls last limit 1`,
    [request.type_code, source.type_id, target.type_id],
  );
  if (!type) throw refuse('hors_contrat', `Le type de relation « ${request.type_code} » n’existe pas.`);
  if (!type.is_applicable) {
    const pair = `${source.nature} et ${target.nature}`;
    throw refuse('hors_contrat', `La relation « ${type.label_forward} » n’est pas prévue entre ${pair}.`);
  }
  return { type_id: type.id, reads_alike: type.reads_alike, source_id: source.id, target_id: target.id };
}
