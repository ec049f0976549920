import { queryOptions, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { useOptionalCompanyId } from '#renderer/app/backend/company-id.tsx';
import { approvals_decide, approvals_list } from '#renderer/app/clients/approvals.ts';
import { empty_filter_tree } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterTree } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  type ApprovalRow,
  type ApprovalStatus,
  applied_status,
  approval_row,
  decision_request,
  type PendingDecision,
} from './approval-rows.ts';

export const APPROVALS_PAGE_SIZE = 50;

const approvals_page_query = (company_id: string | null, status: ApprovalStatus | null, page: number) =>
  queryOptions({
    queryKey: ['approvals', company_id, status, page],
    queryFn:
      company_id && status
        ? ({ signal }) =>
            approvals_list({ status, limit: APPROVALS_PAGE_SIZE, offset: page * APPROVALS_PAGE_SIZE }, signal)
        : skipToken,
  });

type Selection = { active_id: string | null; retains_equivalence: boolean; is_saved: boolean };
const NO_SELECTION: Selection = { active_id: null, retains_equivalence: false, is_saved: false };

export type ApprovalQueue = ReturnType<typeof useApprovalQueue>;

/** The page of the queue that is shown, the proposal that is open, and the decision about it. */
export function useApprovalQueue() {
  const t = useTranslate();
  const company_id = useOptionalCompanyId();
  const query_client = useQueryClient();
  const [tree, set_tree] = useState(empty_filter_tree);
  const [page, set_page] = useState(0);
  const [selection, set_selection] = useState(NO_SELECTION);
  const [pending, set_pending] = useState<PendingDecision | null>(null);

  const status = applied_status(tree);
  const read = useQuery(approvals_page_query(company_id, status, page));
  const items = read.data?.items;
  const rows = useMemo(() => (items ?? []).map((item) => approval_row(item, t)), [items, t]);

  const decision = useMutation({
    mutationFn: approvals_decide,
    onSuccess() {
      set_pending(null);
      set_selection({ ...NO_SELECTION, is_saved: true });
      if (rows.length === 1 && page > 0) set_page(page - 1);
      // This prefix also covers the count in the activity bar.
      void query_client.invalidateQueries({ queryKey: ['approvals', company_id] });
    },
  });

  const { reset } = decision;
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
  const activate = useCallback(
    (row: ApprovalRow | null) => set_selection({ ...NO_SELECTION, active_id: row?.id ?? null }),
    [],
  );

  return {
    tree,
    change_filter,
    is_filter_applied: status !== null,
    page,
    set_page,
    read,
    is_error: read.isError || company_id === null,
    rows,
    ...selection,
    activate,
    pending,
    set_pending,
    set_retains_equivalence: (retains_equivalence: boolean) => set_selection({ ...selection, retains_equivalence }),
    is_deciding: decision.isPending,
    has_failed: decision.isError,
    confirm: () => pending && decision.mutate(decision_request(pending, selection.retains_equivalence)),
  };
}
