/*
 * Serves the queue of proposals in `v_approbations` and takes the decisions on them. The list
 * hands out shortened labels, the caller returns them with the decision, and `decide` compares
 * them with the present ones, so that nobody decides on something other than what was shown. An
 * applied decision is logged in the same transaction, and that log later lets a repeated call
 * succeed. The call's final step only turns the stored outcome into an answer.
 */
import { cut_text } from '#contract/kit/text-limits.ts';
import {
  APPROVAL_DECIDE_CALL,
  APPROVAL_LIST_CALL,
  type ApprovalDecideRequest,
  type ApprovalDecision,
  type ApprovalListItem,
  SHOWN_LABEL_MAX,
} from '#contract/workspace/approvals.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { decide_proposal } from './decide-proposal.ts';

type Item = Omit<ApprovalListItem, 'available_decisions'> & { is_for_admins: boolean };
/**
 * `total` is the size of the whole queue for the status, repeated on each row of the page.
 */
type Place = { object_id: string; total: number };

const list = define_operation({
  ...APPROVAL_LIST_CALL,
  rights: 'member',
  action: 'approvals.list',
}).run(async ({ request: { status, limit, offset, count_only }, identity, tx }) => {
  // Selects the page without any join, because the queue can be long.
  const places = count_only
    ? []
    : await tx.rows<Place>(
        `select object_id, (count(*) over ())::integer as total from v_approbations where status = $1
         order by occurred_at desc, object_id limit $2 offset $3`,
        [status, limit, offset],
      );
  // An empty page carries no total. This happens with `count_only`, or when the offset lies past
  // the end, such as offset 50 in a queue of 30, and needs a separate count.
  const total = places[0]?.total ?? (await count_proposals(tx, status));
  // Fetches the details for the ids of the page only; with no ids it returns nothing. The order is
  // stated again because `any` does not keep that of the array. The left join keeps proposals that
  // have no process run.
  const items = await tx.rows<Item>(
    `select proposal.company_id, module, kind, approvable_code as object_table, object_id, actor, provenance, occurred_at,
       proposal.status, approvable_code, subject_id, process_code as process_id, proposed_label, target_label,
       is_for_admins, retain_equivalence_choice
     from v_approbations as proposal left join process_runs on process_runs.id = run_id
     where proposal.status = $1 and object_id = any ($2) order by occurred_at desc, object_id`,
    [status, places.map(({ object_id }) => object_id)],
  );
  // With offset 20, 10 items and a total of 45, 30 < 45 announces another page. A pure count has
  // no items and would announce one too, hence the extra condition. Members see proposals reserved
  // for admins, but without any decision to take.
  return {
    items: items.map(({ is_for_admins, ...item }) => ({
      ...item,
      ...shown_labels(item),
      available_decisions:
        status === 'proposed' && (identity.role === 'admin' || !is_for_admins) ? ['approve', 'reject'] : [],
    })),
    total,
    has_next: offset + items.length < total && !count_only,
  };
});

type Labels = Pick<Item, 'proposed_label' | 'target_label'>;

/** Labels are truncated for display, and a decision sends them back in that form. */
const shown_labels = ({ proposed_label, target_label }: Labels): Labels => ({
  proposed_label: proposed_label && cut_text(proposed_label, SHOWN_LABEL_MAX),
  target_label: target_label && cut_text(target_label, SHOWN_LABEL_MAX),
});

async function count_proposals(tx: FirmTransaction, status: string): Promise<number> {
  const counted = await tx.row<{ total: number }>(
    'select count(*)::integer as total from v_approbations where status = $1',
    [status],
  );
  return counted?.total ?? 0;
}

type Proposal = Labels & Pick<Item, 'is_for_admins'>;

/** The decision has its own transaction, so that an outdated proposal stays closed even though the call then fails. */
const decide = define_operation({
  ...APPROVAL_DECIDE_CALL,
  rights: 'member',
})
  .prepare(({ request, transact }) =>
    transact(async (tx) => {
      const { object_id, decision, expected_proposed_label, expected_target_label } = request;
      const proposal = await tx.row<Proposal>(
        `select proposed_label, target_label, is_for_admins from v_approbations
         where approvable_code = $1 and object_id = $2 and status = 'proposed'`,
        [request.approvable_code, object_id],
      );
      // Returning here skips the log, so a repeated call adds no second line for the same
      // decision.
      if (!proposal) return was_decided_by_caller(tx, request);
      // Checked again here, because the empty `available_decisions` in the list only informs the
      // caller.
      if (proposal.is_for_admins && tx.identity.role !== 'admin') {
        throw refuse('forbidden', 'Cette décision est réservée aux administrateurs du cabinet.');
      }
      // The present labels are shortened exactly as in the list. Compared in full, a label longer
      // than `SHOWN_LABEL_MAX` would never match.
      const { proposed_label, target_label } = shown_labels(proposal);
      const is_as_seen = proposed_label === expected_proposed_label && target_label === expected_target_label;
      // If the labels differ, `decide_proposal` is not called at all and nothing is changed.
      const is_decided = is_as_seen && (await decide_proposal(tx, request));
      // `was_decided_by_caller` searches for this action code and these two keys, so they must be
      // changed together.
      if (is_decided) await journaliser(tx, 'approvals.decide', { object_id, decision }, { id: tx.audit_id });
      return is_decided;
    }),
  )
  .run(async ({ request: { object_id, decision }, prepared: is_decided }) => {
    // False covers both labels that differ from those shown and a proposal that could no longer be
    // applied.
    if (!is_decided) {
      throw refuse('content_conflict', 'Cette proposition a changé. Actualisez la file avant de décider.');
    }
    return { object_id, status: decision === 'approve' ? 'approved' : 'rejected' };
  });

const DECIDED = { approve: 'approuvé', reject: 'refusé' };

/** True if the caller sends the same decision again, because its answer was lost. Otherwise says who was faster. */
async function was_decided_by_caller(tx: FirmTransaction, { object_id, decision }: ApprovalDecideRequest) {
  // Only the latest logged decision on the object counts. If the caller approved it, a second
  // approval returns true, while a refusal is told that the caller has already approved.
  const last = await tx.row<{ user_id: string | null; decision: ApprovalDecision | null }>(
    `select user_id, target ->> 'decision' as decision from action_audit_log
     where action_code = 'approvals.decide' and target ->> 'object_id' = $1 order by created_at desc limit 1`,
    [object_id],
  );
  // Without a logged decision there is nobody to name: the proposal was settled by another route
  // or withdrawn.
  if (!last?.decision) throw refuse('not_found', 'Cette proposition a déjà été décidée ou retirée.');
  const is_own = last.user_id === tx.identity.user_id;
  if (is_own && last.decision === decision) return true;
  const who = is_own ? 'Vous avez' : 'Une autre personne a';
  throw refuse('not_found', `${who} déjà ${DECIDED[last.decision]} cette proposition.`);
}

export const APPROVALS: Operation[] = [list, decide];
