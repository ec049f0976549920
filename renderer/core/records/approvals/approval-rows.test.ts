/*
 * Exercises three plain functions with literal values: turning a queue item into a display row,
 * reading a status out of a filter tree, and building the decide request. Nothing is rendered or
 * sent, and the expected labels are the French texts that `translate` returns.
 */
import { expect, test } from 'vitest';
import type { ApprovalListItem } from '#contract/workspace/approvals.ts';
import type { FilterCondition, FilterTree } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { applied_status, approval_row, decision_request } from './approval-rows.ts';

/**
 * The one shape of condition that can be applied. The cases below vary one thing at a time around
 * it, so a failure points at a single check.
 */
const APPROVED: FilterCondition = { id: 'c', field: 'status', operator: 'is', value: 'approved' };
const tree = (children: FilterTree['children'], conjunction: FilterTree['conjunction'] = 'and') => ({
  id: 'root',
  conjunction,
  children,
});

// An empty tree gives 'proposed', which leaves null to mean that the filter cannot be reduced to
// one status.
test.each([
  ['no condition', tree([]), 'proposed'],
  ['one status', tree([APPROVED]), 'approved'],
  ['two conditions', tree([APPROVED, APPROVED]), null],
  ['"or"', tree([APPROVED], 'or'), null],
  ['a group', tree([tree([APPROVED])]), null],
  ['another field', tree([{ ...APPROVED, field: 'kind' }]), null],
  ['another operator', tree([{ ...APPROVED, operator: 'is_not' }]), null],
  ['another value', tree([{ ...APPROVED, value: 'rejected' }]), null],
])('a filter with %s', (_, filter, status) => expect(applied_status(filter)).toBe(status));

/**
 * `module` and `kind` are values that match no known entry, so the row must fall back to generic
 * labels.
 */
const ITEM: ApprovalListItem = {
  company_id: 'c',
  module: 'gone',
  kind: 'unheard_of',
  object_table: 'tags',
  object_id: 'o',
  actor: null,
  provenance: 'mcp:abcd',
  occurred_at: '2026-03-01T10:00:00Z',
  status: 'proposed',
  approvable_code: 'a',
  subject_id: null,
  process_id: null,
  proposed_label: 'baux',
  target_label: 'bail',
  available_decisions: ['approve', 'reject'],
  retain_equivalence_choice: true,
};

test('an item that this version cannot name still gets a readable row', () => {
  expect(approval_row(ITEM, translate)).toMatchObject({
    id: 'a:o',
    label: 'Source indisponible',
    kind_label: 'Proposition',
    status_label: 'Proposée',
    provenance_label: 'Agent',
    proposal: 'baux → bail',
  });
  // One empty label is enough to drop the whole proposal text, even though the other is still
  // 'baux'.
  expect(approval_row({ ...ITEM, provenance: null, target_label: '' }, translate)).toMatchObject({
    provenance_label: 'Indisponible',
    proposal: null,
  });
});

test('the equivalence choice is sent only with an approval that offers it', () => {
  const row = approval_row(ITEM, translate);
  expect(decision_request({ row, decision: 'approve' }, true).retain_equivalence).toBe(true);
  // The key must be absent, not merely false, although the caller passed true.
  expect(decision_request({ row, decision: 'reject' }, true)).not.toHaveProperty('retain_equivalence');
  const plain = { ...row, retain_equivalence_choice: false };
  expect(decision_request({ row: plain, decision: 'approve' }, true)).not.toHaveProperty('retain_equivalence');
});
