/*
 * Applies an approval or a refusal to a proposed object, inside the caller's transaction.
 * `decide_proposal` picks the handler by the table of the object; the handlers pass the decision
 * on to the classification and relation modules, or to the functions below for records and tag
 * merges. Their differing results are reduced to one boolean, while a refusal that needs its own
 * message is thrown.
 */
import type { ApprovalDecideRequest } from '#contract/workspace/approvals.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { decide_alias } from '../../processing/classification/aliases.ts';
import { approve_assignment, refuse_assignments } from '../../processing/classification/decisions.ts';
import { approve_merge, reject_merge } from '../../processing/classification/merge-proposals.ts';
import { decide_label_variant } from '../../processing/decide-label-variant.ts';
import { approve_relations, refuse_relations } from '../../processing/relations/decide-relations.ts';

/** Returns false when the proposal no longer holds. */
type Decide = (tx: FirmTransaction, is_approved: boolean, request: ApprovalDecideRequest) => Promise<unknown>;

/** By the table of the proposed object: the same function that its own screen uses to decide. */
const DECIDE: Readonly<Record<string, Decide>> = {
  classement_categories: (tx, is_approved, { object_id }) =>
    is_approved ? approve_assignment(tx, 'categories', object_id) : refuse_assignments(tx, 'categories', [object_id]),
  classement_etiquettes: (tx, is_approved, { object_id }) =>
    is_approved ? approve_assignment(tx, 'etiquettes', object_id) : refuse_assignments(tx, 'etiquettes', [object_id]),
  relations: (tx, is_approved, { object_id }) =>
    is_approved ? approve_relations(tx, [object_id]) : refuse_relations(tx, [object_id]),
  noeuds: (tx, is_approved, { object_id }) =>
    is_approved ? ecrire(tx, 'noeuds', object_id, { statut: 'validee' }) : refuse_record(tx, object_id),
  etiquettes_equivalences: (tx, is_approved, { object_id }) => decide_alias(tx, object_id, is_approved),
  tag_merge_proposals: decide_merge,
  concept_labels: (tx, is_approved, { object_id }) => decide_label_variant(tx, object_id, is_approved),
};

/** Returns whether the decision was applied. */
export async function decide_proposal(tx: FirmTransaction, request: ApprovalDecideRequest): Promise<boolean> {
  // A code without an entry in `DECIDE` gives undefined, which counts as not applied.
  const decided = await DECIDE[request.approvable_code]?.(tx, request.decision === 'approve', request);
  // Results vary by handler, so only undefined and false mean failure. A new handler must return
  // something else on success, or its decision would be reported as a conflict.
  return decided !== undefined && decided !== false;
}

/** No screen brings a refused record back, so it must not hold what somebody has entered since it was proposed. */
async function refuse_record(tx: FirmTransaction, id: string) {
  // Two things count as work: a logged action, other than a read, that came through `app` or `api`
  // after the record was created and has its id somewhere in the target; and an approved relation
  // without an end date, at either end. The latest one decides whom the message names. The left
  // join keeps work by somebody who is no longer a member: an inner join would drop that row, and
  // the record would be deleted.
  const work = await tx.row<{ email: string | null }>(
    `select email from (
       select user_id, line.created_at as worked_at from noeuds
       join action_audit_log as line on line.created_at > noeuds.created_at
       where noeuds.id = $1 and canal in ('app', 'api') and not lecture and strpos(target::text, noeuds.id::text) > 0
       union all
       select approved_by, approved_at from relations
       where $1 in (source_id, target_id) and approved_by is not null and date_fin is null
     ) as work left join membres() using (user_id)
     order by worked_at desc limit 1`,
    [id],
  );
  // A missing row means that nobody worked on the record, whereas a row with a null email still
  // blocks the refusal. The record is only marked as deleted.
  if (!work) return ecrire(tx, 'noeuds', id, { deleted_at: new Date().toISOString() });
  const who = work.email ?? 'Une personne qui a quitté le cabinet';
  throw refuse('refus_metier', `${who} a complété cette fiche depuis : un refus effacerait ce travail. Approuvez-la.`);
}

/**
 * Any status other than the expected one becomes false, so the caller reports that the proposal
 * has changed. An omitted `retain_equivalence` counts as true.
 */
async function decide_merge(tx: FirmTransaction, is_approved: boolean, request: ApprovalDecideRequest) {
  const { object_id, retain_equivalence = true, reason } = request;
  if (!is_approved) return (await reject_merge(tx, object_id, reason)).status === 'rejected';
  const approved = await approve_merge(tx, object_id, { retain_equivalence, has_seen_preview: false });
  return approved.status === 'approved';
}
