import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { TIMESTAMP_WITH_OFFSET, UUID } from '#contract/kit/text-patterns.ts';

export const APPROVALS_PAGE_MAX = 100;
export const APPROVALS_PAGE_DEFAULT = 50;

const DECISION = z.enum(['approve', 'reject']);
export type ApprovalDecision = z.infer<typeof DECISION>;

const APPROVABLE_CODE = text({ min: 1, max: 128 });
/** Longer labels are truncated for display. */
export const SHOWN_LABEL_MAX = 300;
const SHOWN_LABEL = text({ max: SHOWN_LABEL_MAX }).nullish();
const EXPECTED_LABEL = text({ min: 1, max: SHOWN_LABEL_MAX });

/** A value that a process or an outside assistant proposes. */
export const ApprovalItem = closed(() => ({
  company_id: UUID,
  module: text({ min: 1, max: 64 }),
  kind: text({ min: 1, max: 64 }),
  /** The proposed object, and the table that holds it. */
  object_table: text({ min: 1, max: 80 }),
  object_id: UUID,
  /** Who or what proposed it. */
  actor: UUID.nullable(),
  provenance: z.string().nullable(),
  occurred_at: TIMESTAMP_WITH_OFFSET,
  status: text({ min: 1, max: 32 }),
  approvable_code: APPROVABLE_CODE,
  /** The record that the proposal is about. */
  subject_id: UUID.nullable(),
  process_id: z.string().nullable(),
  proposed_label: SHOWN_LABEL,
  target_label: SHOWN_LABEL,
}));
export type ApprovalItem = z.infer<typeof ApprovalItem>;

export const ApprovalListRequest = closed(() => ({
  status: z.enum(['proposed', 'approved']).default('proposed'),
  limit: z.int().min(1).max(APPROVALS_PAGE_MAX).default(APPROVALS_PAGE_DEFAULT),
  offset: COUNT.max(100_000).default(0),
  /** Only `total` is wanted. */
  count_only: z.boolean().default(false),
}));
export type ApprovalListRequest = z.infer<typeof ApprovalListRequest>;

export const ApprovalListItem = ApprovalItem.extend({
  available_decisions: z.array(DECISION).max(2),
  /** Approving it may also keep an equivalence. */
  retain_equivalence_choice: z.boolean(),
});
export type ApprovalListItem = z.infer<typeof ApprovalListItem>;

export const ApprovalListResponse = closed(() => ({
  items: z.array(ApprovalListItem).max(APPROVALS_PAGE_MAX),
  total: COUNT,
  has_next: z.boolean(),
}));
export type ApprovalListResponse = z.infer<typeof ApprovalListResponse>;

export const APPROVAL_LIST_CALL = define_call({
  path: 'approvals/list',
  request: ApprovalListRequest,
  response: ApprovalListResponse,
});

/** Carries the labels that the user saw; the decision is refused if the proposal has changed since. */
export const ApprovalDecideRequest = closed(() => ({
  approvable_code: APPROVABLE_CODE,
  object_id: UUID,
  decision: DECISION,
  confirmed: z.literal(true),
  expected_proposed_label: EXPECTED_LABEL,
  expected_target_label: EXPECTED_LABEL,
  retain_equivalence: z.boolean().optional(),
  reason: trimmed_text(0, 500).optional(),
}));
export type ApprovalDecideRequest = z.infer<typeof ApprovalDecideRequest>;

export const ApprovalDecideResponse = closed(() => ({ object_id: UUID, status: z.enum(['approved', 'rejected']) }));
export type ApprovalDecideResponse = z.infer<typeof ApprovalDecideResponse>;

export const APPROVAL_DECIDE_CALL = define_call({
  path: 'approvals/decide',
  request: ApprovalDecideRequest,
  response: ApprovalDecideResponse,
});
