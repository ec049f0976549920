/*
 * Keeps proposals to merge one tag into another as rows of tag_merge_proposals, from submission to
 * decision. The plan made in tag-merge.ts supplies the counts to display and a fingerprint, both
 * stored with the row. Showing a proposal refreshes the two; approving it makes the plan again and
 * compares fingerprints, so that the merge runs only on data that still matches what was stored. A
 * row leaves the status 'proposed' once, and a later decision on it returns the recorded one.
 */
import type { MergePreview, TagMergeDecision, TagMergeProposal } from '#contract/classification/tag-merges.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { type MergePlan, merge_tags, plan_merge, require_no_blocker, require_plan } from './tag-merge.ts';

/**
 * Counted from the first submission. Proposing the same pair again on day 10 leaves 20 days,
 * because the upsert doesn't touch expires_at.
 */
const OPEN_DAYS = 30;

type Counts = TagMergeProposal['preview_counts'];
/**
 * A row can have the status 'proposed' and est_expiree true at once: expiry is written to the
 * status only when a new proposal or an approval comes across it.
 */
type Proposal = Omit<TagMergeDecision, 'status'> & {
  status: TagMergeDecision['status'] | 'proposed';
  source_tag_id: string;
  target_tag_id: string;
  justification: string;
  empreinte: string;
  est_expiree: boolean;
};

const counts_of = ({ source, cible, collisions, equivalences_source }: MergePreview): Counts => ({
  source_id: source.id,
  target_id: cible.id,
  source_usages: source.usages,
  target_usages: cible.usages,
  source_protected: source.usages_proteges,
  target_protected: cible.usages_proteges,
  collisions: collisions.nombre,
  source_equivalences: equivalences_source.approuvees + equivalences_source.autres,
});

/** Stores a merge proposal for an administrator. Proposing it again returns the same proposal. */
export async function propose_merge(
  tx: FirmTransaction,
  source_id: string,
  target_id: string,
  justification: string,
): Promise<TagMergeProposal> {
  // plan_merge wouldn't notice: with one id given twice, it finds the same tag as source and as
  // target.
  if (source_id === target_id) throw refuse('refus_metier', 'Source et cible distinctes requises.');
  // The upsert below recognises an open proposal by its status alone. Without this step it would
  // update the expired row and return it with its past expiry date.
  await tx.run(
    `update tag_merge_proposals set status = 'expired', status_reason = 'expired'
     where source_tag_id = $1 and target_tag_id = $2 and status = 'proposed' and expires_at < now()`,
    [source_id, target_id],
  );
  const plan = await require_plan(tx, source_id, target_id);
  require_no_blocker(plan);
  const { company_id, credential } = tx.identity;
  // On a conflict the first proposal keeps its id, justification and labels, and only the counts
  // and the fingerprint are renewed. Decided rows are outside the conflict condition, so a pair
  // that was rejected can be proposed again.
  return tx.one<TagMergeProposal>(
    `insert into tag_merge_proposals
       (company_id, source_tag_id, target_tag_id, source_label, target_label, justification, preview_counts, empreinte,
        mcp_identifier, expires_at)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9, now() + make_interval(days => $10))
     on conflict (company_id, source_tag_id, target_tag_id) where status = 'proposed' do update
       set preview_counts = excluded.preview_counts, empreinte = excluded.empreinte
     returning id, status, expires_at, preview_counts`,
    [
      company_id,
      source_id,
      target_id,
      plan.source.label,
      plan.cible.label,
      justification,
      counts_of(plan),
      plan.empreinte,
      credential,
      OPEN_DAYS,
    ],
  );
}

async function require_proposal(tx: FirmTransaction, id: string): Promise<Proposal> {
  const proposal = await tx.row<Proposal>(
    `select id, status, merge_id, retain_equivalence, source_tag_id, target_tag_id, justification, empreinte,
       expires_at < now() as est_expiree
     from tag_merge_proposals where id = $1`,
    [id],
  );
  if (!proposal) throw refuse('not_found', 'Cette proposition de fusion n’existe plus.');
  return proposal;
}

/** Recomputes an open proposal before it is shown, because an approval applies to what was displayed. */
export async function refresh_proposal(tx: FirmTransaction, id: string): Promise<void> {
  const { status, est_expiree, source_tag_id, target_tag_id } = await require_proposal(tx, id);
  // A decided or expired proposal keeps the figures it had.
  if (status !== 'proposed' || est_expiree) return;
  const plan = await plan_merge(tx, source_tag_id, target_tag_id);
  // If a tag is gone, the row stays open here; approving it then closes it as stale.
  if (!plan) return;
  await tx.run('update tag_merge_proposals set preview_counts = $2, empreinte = $3 where id = $1', [
    id,
    counts_of(plan),
    plan.empreinte,
  ]);
}

type Approval = {
  retain_equivalence: boolean;
  /** False when only the two labels were shown: the tags behind them may have changed. */
  has_seen_preview: boolean;
};

/** Performs the merge. An outdated proposal is closed instead, as its status shows. */
export async function approve_merge(
  tx: FirmTransaction,
  id: string,
  { retain_equivalence, has_seen_preview }: Approval,
): Promise<TagMergeDecision> {
  const { status, source_tag_id, target_tag_id, justification, empreinte, est_expiree, ...decided } =
    await require_proposal(tx, id);
  // Approving twice doesn't merge twice: the second call gets the recorded decision.
  if (status !== 'proposed') return { ...decided, status };
  if (est_expiree) return close(tx, id, { status: 'expired', status_reason: 'expired' });

  const plan = await plan_merge(tx, source_tag_id, target_tag_id);
  // Without a seen preview the fingerprint isn't compared, but a missing tag or a blocker still
  // stops the merge.
  const status_reason = stale_reason(plan, has_seen_preview ? empreinte : undefined);
  if (!plan || status_reason) return close(tx, id, { status: 'stale', status_reason });

  const merge = await merge_tags(tx, plan, { motif: justification, retenir_equivalence: retain_equivalence });
  // Must come after merge_tags, which marks open proposals that name the source as stale, this one
  // included. This update then sets the final status.
  return close(tx, id, { status: 'approved', merge_id: merge.fusion_id, retain_equivalence });
}

/**
 * The first reason that applies wins. Blockers are part of the fingerprint, so a new one would
 * also read as 'preview_changed'; testing it earlier gives the more precise reason.
 */
function stale_reason(plan: MergePlan | undefined, seen: string | undefined): string | undefined {
  if (!plan) return 'source_or_target_missing';
  if (plan.bloquants.length > 0) return 'new_blocker';
  return seen !== undefined && seen !== plan.empreinte ? 'preview_changed' : undefined;
}

export async function reject_merge(tx: FirmTransaction, id: string, motif_refus?: string): Promise<TagMergeDecision> {
  const { status, merge_id, retain_equivalence } = await require_proposal(tx, id);
  if (status !== 'proposed') return { id, status, merge_id, retain_equivalence };
  return close(tx, id, { status: 'rejected', status_reason: 'rejected_by_admin', motif_refus });
}

type Closing = Partial<Omit<TagMergeDecision, 'id'>> & { status_reason?: string; motif_refus?: string };

/**
 * The update filters on the id alone, so callers must first check that the proposal is still open.
 * The current user is recorded as decided_by even when the outcome is 'expired' or 'stale'.
 */
async function close(tx: FirmTransaction, id: string, closing: Closing): Promise<TagMergeDecision> {
  return tx.one<TagMergeDecision>(
    `update tag_merge_proposals set status = $2, status_reason = $3, motif_refus = $4, merge_id = $5,
       retain_equivalence = $6, decided_at = now(), decided_by = $7
     where id = $1 returning id, status, merge_id, retain_equivalence`,
    [
      id,
      closing.status,
      closing.status_reason,
      closing.motif_refus,
      closing.merge_id,
      closing.retain_equivalence,
      tx.identity.user_id,
    ],
  );
}
