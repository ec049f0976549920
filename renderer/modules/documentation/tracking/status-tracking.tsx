/*
 * Polls the state of one document that is being processed and merges it with the mutation that
 * starts the processing into a single phase and a status bar. `republier` runs the call; its
 * success refreshes the cached document data and sets the tracked run, which switches the polling
 * query on. Once a read returns a final status, polling ends and the caches are refreshed a second
 * time. Through `suivre` a caller can track a run that was not started here. A failed call may
 * offer a retry, a failed read only a message.
 */
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useState } from 'react';
import type { DocumentRepublishRequest, DocumentRepublishResult } from '#contract/documents/versions-and-lots.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { type CallResult, type CapabilityErrorInfo, is_retryable } from '#renderer/app/errors/capability-error.ts';
import { describe_message, type MessageDescriptor, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { run_call_result, TRACKING_DONE_STATUSES, tracking_refetch_interval } from '../views/screen-rules.ts';
import { useDocumentDetailInvalidation } from './detail-invalidation.ts';
import { processing_error_message } from './processing-errors.ts';

export type TrackedRun = { document_id: string; run_id: string };
export type ProcessingPhase = 'idle' | 'pending' | 'success' | 'error';
export type ProcessingTracker = ReturnType<typeof useDocumentProcessingTracker>;

type Republication = {
  input: DocumentRepublishRequest;
  /**
   * Travels with the input as the mutation's variables, so that a retry can repeat the same call
   * without help from the caller.
   */
  execute: (input: DocumentRepublishRequest) => Promise<CallResult<DocumentRepublishResult>>;
};
type Progress = { phase: ProcessingPhase; message?: string | MessageDescriptor };

/**
 * Doubles as a marker: `read_failure_message` compares an error's message with this text and shows
 * a translated one in its place.
 */
const DOCUMENT_GONE = "DOCUMENT_GONE: le document suivi n'existe plus (supprimé ou hors périmètre).";

/** Follows the processing of one document, after a new version or a restore, and gives the line that shows it. */
export function useDocumentProcessingTracker() {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const invalidate_details = useDocumentDetailInvalidation();
  const [target, suivre] = useState<TrackedRun | null>();

  const refresh = useCallback(
    (document_id: string) => {
      for (const queryKey of [keys.documents.root, keys.operationsRecent, keys.approvals])
        void client.invalidateQueries({ queryKey });
      invalidate_details(document_id);
    },
    [client, keys, invalidate_details],
  );

  const republication = useMutation<DocumentRepublishResult, CapabilityErrorInfo, Republication>({
    mutationFn: run_call_result,
    onSuccess({ document_id, run_id, queued, no_change }) {
      refresh(document_id);
      // With nothing queued there is no run to wait for. Clearing the target also ends the
      // tracking of an earlier run, and the phase becomes `success` at once.
      suivre(queued && !no_change ? { document_id, run_id } : null);
    },
  });
  const { mutateAsync, mutate, reset, variables } = republication;
  // Resolves in both cases: `mutateAsync` rejects on failure, so the error is folded back into a
  // `CallResult` that callers test with `ok`.
  const republier = useCallback(
    (input: Republication['input'], execute: Republication['execute']): Promise<CallResult<DocumentRepublishResult>> =>
      mutateAsync({ input, execute }).then(
        (value) => ({ ok: true, value }),
        (error: CapabilityErrorInfo) => ({ ok: false, error }),
      ),
    [mutateAsync],
  );

  // Without a target, `skipToken` keeps the query from running. The run id goes only into the key;
  // the read itself is by document id.
  const read = useQuery({
    queryKey: keys.documentStatus(target?.document_id, target?.run_id),
    queryFn: target ? () => read_tracked_status(target.document_id) : skipToken,
    enabled: useRecordPanelActive(),
    staleTime: QUERY_FRESHNESS.temps_reel,
    refetchInterval: tracking_refetch_interval,
  });
  const status = target ? read.data?.status : undefined;
  const is_done = status !== undefined && TRACKING_DONE_STATUSES.includes(status);
  // The refresh in `onSuccess` comes when the processing is at most queued, so the lists need
  // another one when the status turns final.
  useEffect(() => {
    if (target && is_done) refresh(target.document_id);
  }, [target, is_done, refresh]);

  // The order decides: the mutation comes before the tracked run, so a new attempt hides the
  // result of the last one. A final status is tested before `read.isError`, since a query keeps
  // its last data when a later read fails.
  function progress(): Progress {
    if (republication.isPending) return { phase: 'pending' };
    if (republication.isError) return { phase: 'error', message: processing_error_message(republication.error) };
    if (!target) return { phase: republication.isSuccess ? 'success' : 'idle' };
    if (status === 'failed') {
      return { phase: 'error', message: describe_message('documentation.documentation_home.processing_failed') };
    }
    if (is_done) return { phase: 'success' };
    return read.isError ? { phase: 'error', message: read_failure_message(read.error) } : { phase: 'pending' };
  }

  const { phase, message } = progress();
  const can_retry = republication.isError && is_retryable(republication.error);
  // Stays undefined when the processing itself or a status read failed, because repeating the
  // mutation would start new work.
  const retry = can_retry && variables ? () => mutate(variables) : undefined;
  return {
    republier,
    suivre,
    reinitialiser_republication: reset,
    republication_en_cours: republication.isPending,
    phase,
    barre: (phase === 'pending' || phase === 'error') && (
      <div data-slot="documents-suivi" className="shrink-0 px-4 py-2">
        <ProcessingStatusBar phase={phase} message={message} onRetry={retry} />
      </div>
    ),
  };
}

async function read_tracked_status(document_id: string): Promise<{ status: string }> {
  const record = await read_document_record(document_id, 'tracking');
  if (!record) throw new Error(DOCUMENT_GONE);
  return { status: String(record.status) };
}

function read_failure_message({ message }: Error): MessageDescriptor {
  if (message === DOCUMENT_GONE) return describe_message('documentation.documentation_home.tracking_stopped');
  // A final full stop is cut, so "Timeout." gives "Timeout". If nothing is left, the general text
  // for a failed read is used.
  return describe_message('documentation.documentation_home.tracking_interrupted', {
    message: message.replace(/\.$/, '') || translate('documentation.documentation_home.status_read_error'),
  });
}

export function ProcessingStatusBar({ phase, message, onRetry }: Progress & { onRetry?: () => void }) {
  const t = useTranslate();
  if (phase === 'error') {
    return <ErrorState message={message ?? t('documentation.processing_status.failed')} retry={onRetry} />;
  }
  if (phase !== 'pending') return null;
  return (
    <PendingState
      labelled
      slot="processing-status"
      label={t('documentation.processing_status.pending')}
      indicator={<span className="block size-2 rounded-full bg-accent motion-safe:animate-pulse" />}
    />
  );
}
