/*
 * Exposes the life of a tag merge proposal: a member proposes it, then an administrator lists,
 * opens, approves or rejects it. Changes are delegated to the processing functions within the
 * request's transaction, while `list` and `detail` read through the shared `PROPOSAL` select. That
 * select works out expiry at reading time, so both show the same status for the same row.
 */
import {
  TAG_MERGE_APPROVE_CALL,
  TAG_MERGE_DETAIL_CALL,
  TAG_MERGE_LIST_CALL,
  TAG_MERGE_PROPOSE_CALL,
  TAG_MERGE_REJECT_CALL,
} from '#contract/classification/tag-merges.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import {
  approve_merge,
  propose_merge,
  refresh_proposal,
  reject_merge,
} from '../../processing/classification/merge-proposals.ts';

/** A proposal past its deadline reads as expired, even before its row is updated. */
const PROPOSAL = `
  select id, company_id, source_tag_id as source_tag_key, target_tag_id as target_tag_key, source_label, target_label,
    source_label || ' → ' || target_label as pair, justification, preview_counts, mcp_identifier,
    case when status = 'proposed' and expires_at < now() then 'expired' else status end as status,
    case when status = 'proposed' and expires_at < now() then 'expired' else status_reason end as status_reason,
    created_at, expires_at, decided_at, retain_equivalence, merge_id
  from tag_merge_proposals`;

/**
 * The only operation here open to members; the four others, which show or decide proposals,
 * require an administrator.
 */
const propose = define_operation({
  ...TAG_MERGE_PROPOSE_CALL,
  rights: 'member',
  action: 'tag_merge.propose',
}).run(({ request: { source_tag_id, target_tag_id, justification }, tx }) =>
  propose_merge(tx, source_tag_id, target_tag_id, justification),
);

const list = define_operation({
  ...TAG_MERGE_LIST_CALL,
  rights: 'admin',
  action: 'tag_merge.list',
}).run(({ request: { offset, limit }, tx }) =>
  tx.rows(`${PROPOSAL} order by created_at desc, id limit $1 offset $2`, [limit, offset]),
);

/**
 * Declared as writing although it answers a reading, because it refreshes the proposal before
 * showing it.
 */
const detail = define_operation({
  ...TAG_MERGE_DETAIL_CALL,
  rights: 'admin',
  action: 'tag_merge.detail',
  writes: true,
}).run(async ({ request: { id }, tx }) => {
  // Must come before the select, which would otherwise return the counts from before the refresh.
  await refresh_proposal(tx, id);
  const proposal = await tx.row<{ preview_counts: object }>(`${PROPOSAL} where id = $1`, [id]);
  if (!proposal) throw refuse('not_found', 'Cette proposition de fusion n’existe plus.');
  // The counts are lifted to the top level for display. The row is spread last, so its own columns
  // win if a count has the same name.
  return { ...proposal.preview_counts, ...proposal };
});

const approve = define_operation({
  ...TAG_MERGE_APPROVE_CALL,
  rights: 'admin',
  action: 'tag_merge.approve',
}).run(({ request: { proposal_id, retain_equivalence }, tx }) =>
  approve_merge(tx, proposal_id, { retain_equivalence, has_seen_preview: true }),
);

const reject = define_operation({
  ...TAG_MERGE_REJECT_CALL,
  rights: 'admin',
  action: 'tag_merge.reject',
}).run(({ request: { proposal_id, reason }, tx }) => reject_merge(tx, proposal_id, reason));

export const MERGE_PROPOSALS: Operation[] = [propose, list, detail, approve, reject];
