/*
 * Looks the target up as a subject of the site's map and lists the articles already written on it,
 * split by whether their page is found on the site. The gate runs this stage first: one entry in
 * `pages` settles the verdict, while `drafts` are kept aside until the later stages have named
 * nothing either. It only reads, within the caller's transaction.
 */
import type { GatePage } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import { find_node } from '../map-nodes.ts';
import { SITE_ARTICLES } from '../search-data.ts';
import type { GateQuestion, StageResult } from './judgement.ts';

/** `drafts` are articles that aren't on the site yet. */
export type MapResult = StageResult & { drafts: GatePage[] };

/**
 * The target is a subject of the site's map, and that subject has an article with a text. A subject that is only
 * secondary is covered by the articles of its clusters.
 */
export async function map_stage(tx: FirmTransaction, question: GateQuestion): Promise<MapResult> {
  const subject = await find_node(tx, question.site_id, 'seo_sujet', question.cible);
  if (!subject || subject.is_trashed) return { pages: [], drafts: [], signaux: { sujet_noeud_id: null } };
  // `is distinct from` keeps the rows when no intention is given, where `<>` against null would
  // drop them all. The pattern wants a line starting with neither `#` nor white space, so a
  // document that holds just its heading doesn't count.
  const articles = await tx.rows<GatePage & { is_own: boolean; is_online: boolean }>(
    `select coalesce(page.document_id, documents.id) as document_id, coalesce(page.title, documents.title) as page_title,
       coalesce(page_url, wp_link) as page_url, 1 as score, noeud_id = $1 as is_own, page.document_id is not null as is_online
     from seo_intentions as intention join documents on documents.id = document_id
       left join seo_publications as publication on intention_id = intention.id and not dry_run
       left join ${SITE_ARTICLES} as page on page.site_id = intention.site_id and source_ref = wp_post_id
     where statut not in ('idee', 'briefe', 'abandonne') and deleted_at is null and intention.id is distinct from $2
       and content_markdown ~ '(^|\\n)[^#[:space:]]'
       and noeud_id = any ($1::uuid || array(
         select pivot.entite_id from seo_memberships as member join seo_memberships as pivot using (cluster_id)
         where member.entite_id = $1 and pivot.role = 'primary'
           and not exists (select from seo_memberships where entite_id = $1 and role = 'primary')
       ))
     order by page_title, document_id`,
    [subject.id, question.intention_id ?? null],
  );
  const own = articles.filter(({ is_own }) => is_own);
  // Articles on the subject itself push aside those of its clusters: with one own and two
  // covering, one remains.
  const covering = own.length > 0 ? own : articles;
  const pages_of = (wanted: boolean) =>
    covering
      .filter(({ is_online }) => is_online === wanted)
      .map(({ is_own: _, is_online: __, ...page }): GatePage => page);
  return { pages: pages_of(true), drafts: pages_of(false), signaux: { sujet_noeud_id: subject.id } };
}
