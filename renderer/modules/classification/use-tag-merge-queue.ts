/*
 * Drives the queue of proposed tag merges: one page of proposals, the selected one with its
 * detail, and the approval or rejection. Selecting a row starts the read of its detail, which is
 * laid over the row; if the two disagree on the status, the page is read again. A decision clears
 * the form and refreshes both the data that depends on it and the queue, then tells whether the
 * proposal ended as asked. With fixture rows, the reads are skipped and decisions are dropped,
 * while selection and form still work.
 */
import { queryOptions, skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { TagMergeDecision } from '#contract/classification/tag-merges.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  tag_merge_approve,
  tag_merge_detail,
  tag_merge_list,
  tag_merge_reject,
} from '#renderer/app/clients/tag-merges.ts';
import { refresh_after_decision } from '#renderer/core/records/relations/decision-refresh.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import type { Outcome } from '#renderer/ui/outcome-toast.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import {
  displayed_proposals,
  type Proposal,
  type ProposalRecord,
  status_label,
  status_reason_text,
  with_detail,
} from './tag-merge-proposals.ts';

/**
 * A null page switches the read off but still needs a key, so it borrows that of page 0. The hook
 * does not use `list.data` for its rows then, because fixture rows take precedence.
 */
const proposals_query = (keys: QueryKeys, page: number | null) =>
  queryOptions({
    queryKey: keys.tagMergeQueue.page(page ?? 0),
    queryFn: page === null ? skipToken : () => tag_merge_list(page),
  });

/** Never taken from the cache: the back end ties an approval to the figures of the last detail that it served. */
const proposal_query = (keys: QueryKeys, id: string | null) =>
  queryOptions({
    queryKey: keys.tagMergeQueue.detail(id),
    queryFn: id === null ? skipToken : () => tag_merge_detail(id),
    staleTime: QUERY_FRESHNESS.temps_reel,
  });

/**
 * Held as one object, so that choosing another proposal replaces the id and the form values
 * together.
 */
type Selection = { id: string | null; retain: boolean; reason: string; is_confirming: boolean };
const NO_SELECTION: Selection = { id: null, retain: true, reason: '', is_confirming: false };

/**
 * `status` decides what else is required: an approval carries `retain`, a rejection carries its
 * reason. `send_decision` picks the call by the same field.
 */
type Decision = { id: string } & ({ status: 'approved'; retain: boolean } | { status: 'rejected'; reason: string });

function send_decision(decision: Decision): Promise<TagMergeDecision> {
  return decision.status === 'approved'
    ? tag_merge_approve({ proposal_id: decision.id, retain_equivalence: decision.retain })
    : tag_merge_reject({ proposal_id: decision.id, reason: decision.reason });
}

export type MergeQueue = ReturnType<typeof useTagMergeQueue>;

/** One page of proposals, the selected one, and the decision about it. With fixture rows it makes no call. */
export function useTagMergeQueue(fixture_rows: readonly ProposalRecord[] | undefined, initial_confirmation: boolean) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const outcome = useNotice<Outcome>();
  const [page, set_page] = useState(0);
  const list = useQuery(proposals_query(keys, fixture_rows ? null : page));
  const records = fixture_rows ?? list.data?.rows;
  const rows = useMemo(() => displayed_proposals(records ?? [], t), [records, t]);

  // Runs at the first render only. Fixture rows can open with their first proposal already in
  // confirmation; an empty fixture list starts without a selection.
  const [selection, set_selection] = useState<Selection>(() => {
    const first = fixture_rows && initial_confirmation ? rows[0] : undefined;
    return first ? { ...NO_SELECTION, id: first.id, is_confirming: true } : NO_SELECTION;
  });
  // A reason made only of spaces does not count as unsaved input.
  useUnsavedInput(selection.reason.trim() !== '');
  const change = useCallback((part: Partial<Selection>) => set_selection((current) => ({ ...current, ...part })), []);

  // Only the id is stored, and the row is looked up at each render. If the proposal is not on the
  // page now shown, there is no row, and its detail is no longer asked for.
  const listed = rows.find(({ id }) => id === selection.id);
  const detail = useQuery(proposal_query(keys, fixture_rows ? null : (listed?.id ?? null)));
  // A failed new read hides the earlier detail, even though React Query still holds it, so old
  // figures are not shown as current.
  const details = detail.isSuccess ? detail.data : undefined;
  const selected = useMemo(() => (listed && details ? with_detail(listed, details, t) : listed), [listed, details, t]);
  // The list was read before: a proposal may have run out since.
  useEffect(() => {
    const { id, status } = details ?? {};
    const page_key = proposals_query(keys, page).queryKey;
    const row = client.getQueryData(page_key)?.rows.find((candidate) => candidate['id'] === id);
    // Stops by itself: once the page shows the same status as the detail, nothing more is
    // invalidated. A proposal that is not on the cached page triggers nothing.
    if (row && row['status'] !== status) void client.invalidateQueries({ queryKey: page_key });
  }, [details, client, keys, page]);

  const decision = useMutation({
    mutationFn: send_decision,
    // The first argument is the back end's answer, `asked` is what the person decided; the two
    // statuses can differ.
    async onSuccess({ id, status }, asked) {
      // The id is kept, so the decided proposal stays selected as long as the page lists it.
      change({ is_confirming: false, reason: '' });
      // Any other status may follow from a merge, ours or a colleague's.
      if (status === 'rejected') void refresh_after_decision(client, keys);
      else void refresh_after_decision(client, keys, 'vocabulary');
      const reread = client.invalidateQueries({ queryKey: keys.tagMergeQueue.root });
      if (status === asked.status) {
        outcome.show({ tone: 'success', title: t('settings.tags_settings.merge_decision_success') });
        // Returning the promise keeps the mutation pending until the queue has been read again.
        return reread;
      }

      // The proposal was closed before the decision arrived; only its detail says why.
      await reread;
      // Read from the cache after the wait above, so that the reason is the refreshed one. Without
      // a reason, the status itself serves as the code.
      const code = client.getQueryData(proposal_query(keys, id).queryKey)?.['status_reason'] ?? status;
      // If a person rejects a proposal that was already approved, the answer is `approved`: the
      // warning then has the status as its title and no description.
      const description = status === 'approved' ? null : status_reason_text(status, code, t);
      return outcome.show({ tone: 'warning', title: status_label(status, t), description: description ?? undefined });
    },
  });

  // Starts from `NO_SELECTION`, so a reason typed for one proposal cannot be sent with another.
  const select = useCallback((row: Proposal | null) => set_selection({ ...NO_SELECTION, id: row?.id ?? null }), []);
  const { mutate } = decision;
  const is_fixture = fixture_rows !== undefined;
  const decide = useCallback(
    (asked: Decision) => {
      if (!is_fixture) mutate(asked);
    },
    [is_fixture, mutate],
  );

  return { page, set_page, list, rows, selection, change, select, selected, detail, decide, decision, outcome };
}
