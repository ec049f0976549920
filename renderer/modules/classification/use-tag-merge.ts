/*
 * Holds the state of merging one tag into another: the form, the preview of the pair, and the
 * write. A numbered request from outside fills the form once; otherwise the pair comes through
 * `choose`. The pair determines the preview, and `confirming` keeps the fingerprint that the
 * person is agreeing to, so a preview that changes meanwhile cancels the confirmation. After a
 * merge the form is emptied and the request counts as dismissed.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { refresh_after_decision } from '#renderer/core/records/relations/decision-refresh.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useNotice } from '#renderer/ui/notices.tsx';
import type { Outcome } from '#renderer/ui/outcome-toast.tsx';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import {
  apply_merge_request,
  EMPTY_TAG_MERGE_FORM,
  find_tag_by_exact_label,
  type TagMergeForm,
  type TagMergeRequest,
  valid_merge_request_label,
} from './tag-merge-form.ts';
import { merge_tags, requested_tag_query, type TagChoice, tag_merge_preview_query } from './tag-merge-reads.ts';
import {
  is_stale_preview,
  merge_done_text,
  TAG_MERGE_REASON_MAX,
  tag_search_error_message,
} from './tag-merge-texts.ts';

export type TagMerge = ReturnType<typeof useTagMerge>;

/** The two tags of a merge, its preview, and the write. */
export function useTagMerge(code: string, request: TagMergeRequest | null | undefined) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const [form, set_form] = useState(EMPTY_TAG_MERGE_FORM);
  const change = useCallback((part: Partial<TagMergeForm>) => set_form((current) => ({ ...current, ...part })), []);
  useUnsavedInput(form.reason.trim() !== '');
  const done = useNotice<Outcome>();
  const { source, target, confirming } = form;

  const token = request?.jeton ?? null;
  const label = valid_merge_request_label(request);
  const requested = useQuery(requested_tag_query(keys, code, token, label));
  const found = requested.data && label !== null ? find_tag_by_exact_label(requested.data, label) : null;
  // Sets state during the render, which React permits only if the condition then turns false:
  // `apply_merge_request` has to record the token as `applied_request`, or the render would loop.
  // A second request for the same label has a new token and is applied again.
  if (requested.data && token !== null && form.applied_request !== token) {
    set_form(apply_merge_request(form, token, found));
  }

  // Stays silent once a source is chosen or the request is dismissed. A failed search is reported
  // as such, not as a tag that does not exist.
  function request_message(): string | null {
    if (label === null || source || form.dismissed_request === token) return null;
    if (requested.error) return tag_search_error_message(requested.error, t);
    return requested.data && !found ? t('settings.tags_merge.no_exact_tag', { name: label }) : null;
  }

  const preview = useQuery(tag_merge_preview_query(keys, code, source?.id, target?.id));
  const write = useMutation({
    mutationFn: merge_tags,
    onSuccess(result, { source_id, cible_id }) {
      done.show({ tone: 'success', title: merge_done_text(result, t) });
      // The request prop is still there after the merge, while its tag is gone. Dismissing its
      // token prevents a message that the tag cannot be found.
      change({ source: null, target: null, reason: '', retain: true, confirming: null, dismissed_request: token });
      // The source is gone: reading this preview again could only fail.
      client.removeQueries({ queryKey: keys.valeursClassification.fusion.apercu(code, source_id, cible_id) });
      void refresh_after_decision(client, keys, 'vocabulary');
    },
    onError(error) {
      // The new preview may carry another fingerprint, which then closes the confirmation through
      // `has_drifted`. Other errors leave the preview alone.
      if (is_stale_preview(error)) void preview.refetch();
    },
  });

  const has_drifted = confirming && preview.data && preview.data.empreinte !== confirming.empreinte;
  // With `confirming` at "a1" and a new preview at "b2", the confirmation closes and
  // `preview_changed` is set. It is then null, so the next render does not come back here. A
  // running write is left to finish first.
  if (has_drifted && !write.isPending) change({ confirming: null, preview_changed: true });

  const { reset } = write;
  const { show } = done;
  const choose = useCallback(
    (next_source: TagChoice | null, next_target: TagChoice | null) => {
      // Choosing by hand also dismisses the request, and the lines below clear the notice and the
      // error of the previous merge.
      change({ source: next_source, target: next_target, dismissed_request: token, preview_changed: false });
      show(null);
      reset();
    },
    [change, token, show, reset],
  );

  const reason_length = form.reason.trim().length;
  // Measured without surrounding spaces: a blank reason has length 0 and fails, while one of
  // exactly the maximum length passes.
  const has_reason = reason_length > 0 && reason_length <= TAG_MERGE_REASON_MAX;
  // A preview that is being read again does not count, so a merge cannot start from figures that
  // are about to change.
  const is_previewed = preview.isSuccess && !preview.isFetching && preview.data.bloquants.length === 0;
  return {
    form,
    change,
    choose,
    has_pair: source !== null && target !== null && source.id !== target.id,
    can_merge: is_previewed && has_reason && !write.isPending,
    request_message: request_message(),
    preview,
    write,
    done,
  };
}
