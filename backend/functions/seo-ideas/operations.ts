/*
 * Turns the primary subjects of a site's map into article ideas: it lists them, and makes an
 * intention, a verdict and a brief for one or for many. The preview and the campaign share
 * read_candidates, which also marks the subjects already covered. The single call and the campaign
 * share generate_idea, which checks the subject again, because the list may be out of date by the
 * time its turn comes. A subject that no longer qualifies is skipped with a reason, not refused.
 */
import {
  SEO_IDEA_GENERATE_CALL,
  SEO_IDEAS_CAMPAIGN_CALL,
  SEO_IDEAS_PREVIEW_CALL,
  SEO_IDEAS_PREVIEW_MAX,
  type SeoIdeaCandidate,
  type SeoIdeaOutcome,
  type SeoIdeaResult,
} from '#contract/seo/ideas-and-site-reads.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refusal_of } from '../../http/refusals.ts';
import { create_brief, read_last_verdict } from '../../processing/seo/briefs.ts';
import { judge_by_rules, store_verdict } from '../../processing/seo/gate/gate.ts';
import { read_intention } from '../../processing/seo/intentions.ts';
import { MAP_NODES, MAP_RELATIONS, read_node } from '../../processing/seo/map-nodes.ts';
import { require_site } from '../../processing/seo/sites.ts';

const CAMPAIGN_DEFAULT = 20;
const CAMPAIGN_ACTION = 'seo_ideas_generate_campaign';
/**
 * Spread into skipped and failed results, so that they have the same fields as a created one.
 */
const NOTHING_MADE = { intention_id: null, verdict: null, brief_id: null, positionnement: null };

const preview = define_operation({
  ...SEO_IDEAS_PREVIEW_CALL,
  rights: 'member',
  action: 'seo_ideas_preview',
}).run(async ({ request: { site_id, limit = SEO_IDEAS_PREVIEW_MAX }, tx }) => {
  // All candidates are read before the cut, so truncated and generatable_count describe the whole
  // map, not just the lines returned.
  const candidates = await read_candidates(tx, site_id);
  return {
    site_id,
    candidates: candidates.slice(0, limit),
    truncated: candidates.length > limit,
    generatable_count: candidates.filter(({ covered }) => !covered).length,
  };
});

const generate_one = define_operation({
  ...SEO_IDEA_GENERATE_CALL,
  rights: 'member',
  action: 'seo_idea_generate_one',
}).run(({ request, tx }) => generate_idea(tx, request.site_id, request.entite_noeud_id));

/** Each idea has its own transaction, so that one that fails doesn't undo the others. */
const generate_campaign = define_operation({
  ...SEO_IDEAS_CAMPAIGN_CALL,
  rights: 'member',
  action: CAMPAIGN_ACTION,
}).in_steps(async ({ request: { site_id, max: cap = CAMPAIGN_DEFAULT }, transact }) => {
  // The list and the journal entry share the first transaction, so the entry stays even if every
  // idea fails later.
  const missing = await transact(async (tx) => {
    const candidates = await read_candidates(tx, site_id);
    await journaliser(tx, CAMPAIGN_ACTION, { site_id }, { id: tx.audit_id });
    return candidates.filter(({ covered }) => !covered);
  });
  // The ideas are made one after another, richest cluster first, so a low cap spends itself on the
  // best subjects.
  const results: SeoIdeaResult[] = [];
  for (const { entite_noeud_id, label } of missing.slice(0, cap)) {
    try {
      results.push(await transact((tx) => generate_idea(tx, site_id, entite_noeud_id)));
    } catch (error) {
      // The error ends here as a failed line with its message, and the loop goes on. The label
      // comes from the list, as generate_idea may have failed before reading it.
      const reason = refusal_of(error, 'seo-ideas').message;
      results.push({ entite_noeud_id, label, status: 'failed', reason, ...NOTHING_MADE });
    }
  }
  const count = (outcome: SeoIdeaOutcome) => results.filter(({ status }) => status === outcome).length;
  // With 25 uncovered subjects and a cap of 20, scanned is 20 and truncated is true. The three
  // counts add up to scanned.
  return {
    site_id,
    cap,
    scanned: results.length,
    truncated: missing.length > cap,
    results,
    created: count('created'),
    skipped: count('skipped'),
    failed: count('failed'),
  };
});

/** Every primary subject of the site's map, those of the richest clusters first. */
async function read_candidates(tx: FirmTransaction, site_id: string): Promise<SeoIdeaCandidate[]> {
  await require_site(tx, site_id);
  // The members include the primary subject itself, hence the minus 1. A relation with both ends
  // in the cluster counts once. A cluster of 4 members with 6 relations has a secondary_count of 3
  // and ranks with 10. An abandoned intention doesn't cover its subject.
  return tx.rows<SeoIdeaCandidate>(
    `select entite_id as entite_noeud_id, cluster_id as cluster_noeud_id, label, relations_count,
       cardinality(members) - 1 as secondary_count,
       exists (select from seo_intentions where noeud_id = pivot.entite_id and statut <> 'abandonne') as covered
     from seo_memberships as pivot join ${MAP_NODES} as node on noeud_id = entite_id,
       lateral (select array_agg(entite_id) as members from seo_memberships where cluster_id = pivot.cluster_id) as cluster,
       lateral (
         select count(*)::integer as relations_count from ${MAP_RELATIONS} as relation
         where source_noeud_id = any (members) or target_noeud_id = any (members)
       ) as linked
     where pivot.site_id = $1 and role = 'primary'
     order by cardinality(members) + relations_count desc, label_norm`,
    [site_id],
  );
}

/** An intention for a primary subject, judged and with its brief. No provider is called. */
async function generate_idea(tx: FirmTransaction, site_id: string, entite_noeud_id: string): Promise<SeoIdeaResult> {
  const { label } = await read_node(tx, site_id, 'seo_sujet', entite_noeud_id);
  const skipped = (reason: string) => ({ entite_noeud_id, label, status: 'skipped' as const, reason, ...NOTHING_MADE });
  // The from text is spliced into the SQL, so pass only fixed text and leave the subject to $1.
  // The select has no columns: finding a row is the whole answer.
  const exists = (from: string) => tx.row(`select from ${from}`, [entite_noeud_id]);
  if (!(await exists(`seo_memberships where entite_id = $1 and role = 'primary'`))) {
    return skipped('ce sujet n’est le sujet primaire d’aucun cluster');
  }
  // The same condition as covered in read_candidates; keep the two alike, or the preview will
  // announce ideas that are then skipped.
  if (await exists(`seo_intentions where noeud_id = $1 and statut <> 'abandonne'`)) {
    return skipped('une intention active couvre déjà ce sujet');
  }
  const values = { site_id, source_entree: 'ontologie', cible: label, noeud_id: entite_noeud_id };
  // The intention comes first, as the verdict and the brief both need its id. All of it runs in
  // the caller's transaction, so a failure further down leaves no intention without a brief.
  const { id: intention_id } = await tx.insert('seo_intentions', values);
  const judged = await judge_by_rules(tx, { site_id, cible: label, intention_id });
  const { verdict } = await store_verdict(tx, judged, intention_id);
  // Read after store_verdict, so that the brief starts from the intention and the verdict as they
  // now stand. The brief is made whatever the verdict is.
  const intention = await read_intention(tx, intention_id);
  const { id: brief_id, positionnement } = await create_brief(tx, intention, await read_last_verdict(tx, intention));
  return { entite_noeud_id, label, status: 'created', intention_id, verdict, brief_id, positionnement, reason: null };
}

export const SEO_IDEAS: Operation[] = [preview, generate_one, generate_campaign];
