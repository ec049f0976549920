import { queryOptions, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { approvals_decide, approvals_list } from '#renderer/app/clients/approvals.ts';
import { capability_error_from_status } from '#renderer/app/errors/invoke-errors.ts';
import { empty_filter_tree } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterTree } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { refresh_after_decision } from '../relations/decision-refresh.ts';
import {
  type ApprovalRow,
  type ApprovalStatus,
  applied_status,
  approval_row,
  decision_request,
  type PendingDecision,
  proposal_subject,
} from './approval-rows.ts';

export const APPROVALS_PAGE_SIZE = 50;

const approvals_page_query = (company_id: string | null, status: ApprovalStatus | null, page: number) =>
  queryOptions({
    queryKey: [...make_query_keys(company_id).approvals, status, page],
    queryFn:
      company_id && status
        ? ({ signal }) =>
            approvals_list({ status, limit: APPROVALS_PAGE_SIZE, offset: page * APPROVALS_PAGE_SIZE }, signal)
        : skipToken,
  });

type Selection = {
  /** The open proposal. It stays when a colleague decides it, and a decision then tells who was faster. */
  active: ApprovalRow | null;
  retains_equivalence: boolean;
  is_saved: boolean;
  /** The neighbour of the proposal that was just decided. */
  next_id?: string;
};
const NO_SELECTION: Selection = { active: null, retains_equivalence: false, is_saved: false };

/** True if nobody knows whether the back end has carried out the call. */
const has_no_answer = (error: Error) => capability_error_from_status(error).code === 'network_error';

export type ApprovalQueue = ReturnType<typeof useApprovalQueue>;

/** The page of the queue that is shown, the proposal that is open, and the decision about it. */
export function useApprovalQueue() {
  const t = useTranslate();
  const company_id = useOptionalCompanyId();
  const keys = make_query_keys(company_id);
  const query_client = useQueryClient();
  const [tree, set_tree] = useState(empty_filter_tree);
  const [page, set_page] = useState(0);
  const [selection, set_selection] = useState(NO_SELECTION);
  const [pending, set_pending] = useState<PendingDecision | null>(null);

  const status = applied_status(tree);
  // A hidden tab stays mounted. It reads again when it is shown, if its page has become stale meanwhile.
  const read = useQuery({ ...approvals_page_query(company_id, status, page), subscribed: useRecordPanelActive() });
  const items = read.data?.items;
  const rows = useMemo(() => (items ?? []).map((item) => approval_row(item, t)), [items, t]);

  const decision = useMutation({
    mutationFn: (asked: PendingDecision) => approvals_decide(decision_request(asked, selection.retains_equivalence)),
    // The decision may have been stored: sent again, it is answered like the first time.
    retry: (attempts, error) => attempts === 0 && has_no_answer(error),
    onSuccess(_, { row }) {
      const index = rows.findIndex(({ id }) => id === row.id);
      set_pending(null);
      set_selection({ ...NO_SELECTION, is_saved: true, next_id: (rows[index + 1] ?? rows[index - 1])?.id });
      if (rows.length === 1 && page > 0) set_page(page - 1);
      void refresh_after_decision(query_client, keys, proposal_subject(row));
    },
  });

  const { reset, variables: decided } = decision;
  // Beside another proposal, it would be taken for the outcome of that one.
  const error = decided?.row.id === selection.active?.id ? decision.error : null;
  const change_filter = useCallback(
    (next: FilterTree) => {
      set_tree(next);
      set_page(0);
      set_selection(NO_SELECTION);
      set_pending(null);
      reset();
    },
    [reset],
  );
  const activate = useCallback((row: ApprovalRow | null) => set_selection({ ...NO_SELECTION, active: row }), []);

  const change_page = useCallback((next: number) => {
    set_page(next);
    set_selection(NO_SELECTION);
  }, []);

  return {
    tree,
    change_filter,
    is_filter_applied: status !== null,
    page,
    set_page: change_page,
    read,
    is_error: read.isError || company_id === null,
    rows,
    ...selection,
    activate,
    pending,
    set_pending,
    set_retains_equivalence: (retains_equivalence: boolean) => set_selection({ ...selection, retains_equivalence }),
    is_deciding: decision.isPending,
    /** Why the decision failed, such as that a colleague was faster. */
    failure: error && (has_no_answer(error) ? t('approvals.queue.decision_error') : error.message),
    confirm: () => pending && decision.mutate(pending),
    /** After a failed decision: shows the queue as it is now. */
    refresh() {
      set_pending(null);
      reset();
      void query_client.invalidateQueries({ queryKey: keys.approvals });
    },
  };
}
