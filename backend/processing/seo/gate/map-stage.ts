import type { GatePage } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { find_node } from '../map-nodes.ts';
import type { GateQuestion, StageResult } from './judgement.ts';

/**
 * The target is a subject of the site's map, and that subject has an article, even one that is still being written. A
 * subject that is only secondary is covered by the articles of its clusters.
 */
export async function map_stage(tx: FirmTransaction, question: GateQuestion): Promise<StageResult> {
  const subject = await find_node(tx, question.site_id, 'seo_sujet', question.cible);
  if (!subject || subject.is_trashed) return { pages: [], signaux: { sujet_noeud_id: null } };
  const articles = await tx.rows<GatePage & { is_own: boolean }>(
    `select document_id, title as page_title, 1 as score, noeud_id = $1 as is_own,
       (select wp_link from seo_publications where intention_id = intention.id and not dry_run) as page_url
     from seo_intentions as intention join documents on documents.id = document_id
     where statut not in ('idee', 'abandonne') and deleted_at is null and intention.id is distinct from $2
       and noeud_id = any ($1::uuid || array(
         select pivot.entite_id from seo_memberships as member join seo_memberships as pivot using (cluster_id)
         where member.entite_id = $1 and pivot.role = 'primary'
           and not exists (select from seo_memberships where entite_id = $1 and role = 'primary')
       ))
     order by title, document_id`,
    [subject.id, question.intention_id ?? null],
  );
  const own = articles.filter(({ is_own }) => is_own);
  const pages = (own.length > 0 ? own : articles).map(({ is_own: _, ...page }) => page);
  return { pages, signaux: { sujet_noeud_id: subject.id } };
}
