/*
 * Runs the interruption of active document runs, from confirmation to reported outcome. Preparing
 * the action opens the dialog and returns a promise that closing the dialog settles; the request
 * follows a confirmation. Progress and outcome live in the selection store under `store_key`,
 * whereas the open question belongs to this hook. After the request, the outcome is told or
 * dropped depending on the documents then shown, and the cached views are refreshed.
 */
import { useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import {
  type DocumentRef,
  OBJECT_ACTION_IDS,
  type ObjectActionId,
  type ObjectRef,
  type PreparedFields,
} from '#renderer/manifest/runtime/object-actions.ts';
import { interrupt_document_runs } from '#renderer/modules/documentation/data/reprocess-client.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import {
  failure_kind,
  type InterruptOutcome,
  interrupt_outcome_text,
  is_outcome_told,
  refusals_of,
} from './outcomes.ts';
import { invalidate_process_views } from './relaunch.ts';
import { read_selection_state, update_selection_state, useSelectionState } from './selection-store.ts';

/** The handlers that `useObjectActions` needs for the "interrupt-runs" action, with its confirmation and outcome. */
export function useRunInterruption(store_key: string) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const { interrupting, interrupt_result } = useSelectionState(store_key);
  const [asked_count, set_asked_count] = useState(0);
  // Resolves the promise of the open question; null means that no question is waiting.
  const answer = useRef<((prepared: PreparedFields | null) => void) | null>(null);
  /** The documents that the panel showed then. */
  const asked_beside = useRef<readonly string[]>([]);

  // Unmounting answers as a cancellation, so the caller is not left waiting on a promise that
  // nothing can settle.
  useEffect(() => () => answer.current?.(null), []);

  const clear_outcome = useCallback(() => update_selection_state(store_key, { interrupt_result: null }), [store_key]);

  const prepare_object_action = useCallback(
    async (object: ObjectRef, action_id: ObjectActionId): Promise<PreparedFields | null> => {
      // Other actions need no confirmation here and go on with no extra fields.
      if (action_id !== OBJECT_ACTION_IDS.interrupt_runs) return {};
      const count = object.kind === 'document' ? (object.running_ids?.length ?? 0) : 0;
      // Null stops the action: nothing is running, a question is already open, or an interruption
      // is under way.
      if (count === 0 || answer.current || read_selection_state(store_key).interrupting) return null;
      clear_outcome();
      asked_beside.current = read_selection_state(store_key).document_ids;
      set_asked_count(count);
      return new Promise((resolve) => {
        answer.current = resolve;
      });
    },
    [store_key, clear_outcome],
  );

  function close(confirmed: boolean) {
    // The dialog can still be clicked while it fades out.
    if (!answer.current) return;
    // Marked before the promise resolves, so no second question can open between the confirmation
    // and the request.
    if (confirmed) update_selection_state(store_key, { interrupting: true });
    answer.current(confirmed ? {} : null);
    answer.current = null;
    set_asked_count(0);
  }

  const requestInterrupt = useCallback(
    async ({ running_ids = [] }: DocumentRef) => {
      // With no runs left this also clears the flag that the confirmation had set; otherwise the
      // panel would stay busy.
      update_selection_state(store_key, { interrupting: running_ids.length > 0 });
      if (running_ids.length === 0) return;
      const result = await interrupt_document_runs(running_ids).catch(() => undefined);
      const totals = result?.ok ? result.value : result?.partial;
      // An undefined result means the call threw, which is told as a network failure.
      const failure = result?.ok ? null : result ? failure_kind(result.error) : 'network';
      const outcome = { interrupted: totals?.interrupted ?? 0, ...refusals_of(totals, failure) };
      const is_told = is_outcome_told(outcome, asked_beside.current, read_selection_state(store_key).document_ids);
      update_selection_state(store_key, { interrupting: false, interrupt_result: is_told ? outcome : null });
      invalidate_process_views(client, keys, running_ids);
    },
    [store_key, client, keys],
  );

  // Handles an action that ended in an error: it releases the busy flag and stores an outcome with
  // 0 interrupted and the kind of failure. It returns undefined for other actions and for
  // successes.
  const on_object_outcome = useCallback(
    (_object: ObjectRef, action_id: ObjectActionId, error: CapabilityErrorInfo | null) => {
      if (action_id !== OBJECT_ACTION_IDS.interrupt_runs || !error) return undefined;
      const outcome: InterruptOutcome = { interrupted: 0, ...refusals_of(undefined, failure_kind(error)) };
      update_selection_state(store_key, { interrupting: false, interrupt_result: outcome });
      return true;
    },
    [store_key],
  );

  // Any open change counts as a refusal. If one follows a confirmation it has no effect, because
  // `close` has already cleared the resolver.
  const dialog = (
    <DestructiveConfirmDialog
      open={asked_count > 0}
      onOpenChange={() => close(false)}
      title={t('core.record_processes.interrupt_title')}
      description={t('core.record_processes.interrupt_description', { count: asked_count })}
      details={t('core.record_processes.interrupt_details')}
      confirmLabel={t('core.record_processes.interrupt_confirm')}
      confirmIcon={<Icon.Square className="size-4" />}
      onConfirm={() => close(true)}
    />
  );
  return {
    prepare_object_action,
    on_object_outcome,
    requestInterrupt,
    pending: interrupting,
    outcome: interrupt_result,
    clear_outcome,
    dialog,
  };
}

export function InterruptOutcomeText({ outcome }: { outcome: InterruptOutcome }) {
  return interrupt_outcome_text(outcome, useTranslate());
}
