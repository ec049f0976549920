/*
 * Reduces the answers to bulk relaunches and interruptions to one outcome shape, then words it for
 * the user. An error first becomes a failure kind, which is combined with the totals, possibly
 * partial, into counts, reasons and failure. A caller adds its own queued or interrupted count,
 * asks whether the outcome should be told at all, and stores it. The text functions then join the
 * count, the refusals and the failure into one line.
 */
import type { InterruptRefusalCode, ReprocessRefusalCode } from '#contract/documents/reprocessing.ts';
import { same_list } from '#contract/kit/lists.ts';
import type { CapabilityErrorInfo } from '#renderer/app/errors/capability-error.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export type FailureKind = 'time' | 'provider_limit' | 'permissions' | 'invalid' | 'network' | 'generic';

type Refusals<Code> = {
  /** Includes the documents that were not found. */
  refused: number;
  not_found: number;
  /**
   * One entry for each refused document, so codes can repeat; documents that were not found add
   * none.
   */
  reasons: readonly Code[];
  /**
   * Null when the call itself succeeded, even if documents were refused.
   */
  failure: FailureKind | null;
};
export type RelaunchOutcome = Refusals<ReprocessRefusalCode> & { queued: number };
export type InterruptOutcome = Refusals<InterruptRefusalCode> & { interrupted: number };

/**
 * The Record type makes the compiler demand a text for a newly added refusal code.
 */
export const RELAUNCH_REFUSAL_KEYS: Record<ReprocessRefusalCode, TextKey> = {
  DOCUMENT_IN_TRASH: 'core.record_processes.refusal_trash',
  RUN_IN_PROGRESS: 'core.record_processes.refusal_running',
  DOCUMENT_NOT_PROCESSED: 'core.record_processes.refusal_not_processed',
  PROCESS_NOT_DECLARED: 'core.record_processes.refusal_undeclared',
  PROCESS_NOT_RELAUNCHABLE: 'core.record_processes.refusal_unavailable',
  MODEL_PROCESS_MEMBER_ONLY: 'core.record_processes.refusal_member',
  ENQUEUE_FAILED: 'core.record_processes.refusal_queue',
  TIME_BUDGET_EXCEEDED: 'core.record_processes.refusal_time_limit',
  LAUNCH_TIMEOUT: 'core.record_processes.refusal_launch_expired',
  RELANCE_ENVOI_REQUIS: 'core.record_processes.refusal_without_text',
};

const INTERRUPT_REFUSAL_KEYS: Record<InterruptRefusalCode, TextKey> = {
  DOCUMENT_IDENTITY_REQUIRED: 'core.record_processes.interrupt_refusal_identity',
  RUN_NOT_ACTIVE: 'core.record_processes.interrupt_refusal_not_active',
  RUN_CHANGED: 'core.record_processes.interrupt_refusal_changed',
  FORBIDDEN: 'core.record_processes.interrupt_refusal_forbidden',
  TIME_BUDGET_EXCEEDED: 'core.record_processes.refusal_time_limit',
  INTERRUPTION_TIMEOUT: 'core.record_processes.interrupt_refusal_no_response',
  INTERRUPTION_FAILED: 'core.record_processes.interrupt_refusal_failed',
};

const RELAUNCH_FAILURE_KEYS: Record<FailureKind, TextKey> = {
  time: 'core.record_processes.error_time',
  provider_limit: 'core.record_processes.error_provider_limit',
  permissions: 'core.record_processes.error_permissions',
  invalid: 'core.record_processes.error_invalid',
  network: 'core.record_processes.error_network',
  generic: 'core.record_processes.error_generic',
};

/**
 * The spread must come first, so that the two entries after it replace the relaunch wording.
 */
const INTERRUPT_FAILURE_KEYS: Record<FailureKind, TextKey> = {
  ...RELAUNCH_FAILURE_KEYS,
  provider_limit: 'core.record_processes.interrupt_failed',
  generic: 'core.record_processes.interrupt_failed',
};

/**
 * Codes are matched exactly, case included; a code absent from this map ends as 'generic'.
 */
const FAILURE_KINDS = new Map<string, FailureKind>([
  ['auth_missing', 'permissions'],
  ['auth_malformed', 'permissions'],
  ['no_tenant', 'permissions'],
  ['RELANCE_MODELE_RESERVEE_MEMBRE', 'permissions'],
  ['invalid_input', 'invalid'],
  ['network_error', 'network'],
]);

/**
 * The order decides: a time limit wins over an exhausted quota, and both win over the code. An
 * 'invalid_input' error whose details carry a truthy `time_limit` is therefore told as 'time'.
 */
export function failure_kind({ code, message, details }: CapabilityErrorInfo): FailureKind {
  const { time_limit, server_code } = is_record(details) ? details : {};
  if (time_limit) return 'time';
  // Either text may be missing or not a string; String() turns undefined into 'undefined', which
  // does not match the prefix.
  if ([server_code, message].some((text) => String(text).startsWith('PROVIDER_QUOTA_EXHAUSTED'))) {
    return 'provider_limit';
  }
  return FAILURE_KINDS.get(code) ?? 'generic';
}

type BulkTotals<Code> = {
  documents: readonly ({ status: 'refused'; reason_code: Code } | { status: 'queued' | 'interrupted' })[];
  not_found: readonly string[];
  refused: number;
};

/** `totals` is absent when nothing is known of what the back end did. */
export function refusals_of<Code>(totals: BulkTotals<Code> | undefined, failure: FailureKind | null): Refusals<Code> {
  // Without totals the counts become 0 and the reasons empty, so only the failure is left to tell.
  const { documents = [], not_found = [], refused = 0 } = totals ?? {};
  // The back end counts missing documents apart from refused ones: 2 refused and 1 not found give
  // 3 here.
  return {
    refused: refused + not_found.length,
    not_found: not_found.length,
    reasons: documents.flatMap((document) => (document.status === 'refused' ? [document.reason_code] : [])),
    failure,
  };
}

/** Beside other documents than it was asked for, a success would be taken for theirs. A failure has to be told. */
export function is_outcome_told(
  { refused, failure }: Pick<Refusals<unknown>, 'refused' | 'failure'>,
  asked_for: readonly string[],
  shown: readonly string[],
): boolean {
  // A refusal or a failure passes even when the shown documents have changed; a clean success
  // needs the same list.
  return same_list(shown, asked_for) || refused > 0 || failure !== null;
}

/**
 * The queued count comes first, even at 0. A failure adds its cause and a note that the account is
 * partial, since some items may have been handled before it.
 */
export function relaunch_outcome_text(outcome: RelaunchOutcome, t: Translate): string {
  return [
    t('core.record_processes.queued', { count: outcome.queued }),
    ...refusal_texts(outcome, RELAUNCH_REFUSAL_KEYS, t),
    ...(outcome.failure
      ? [t(RELAUNCH_FAILURE_KEYS[outcome.failure]), t('core.record_processes.reprocess_partial')]
      : []),
  ].join(' · ');
}

export function interrupt_outcome_text(outcome: InterruptOutcome, t: Translate): string {
  return [
    t('core.record_processes.interrupted', { count: outcome.interrupted }),
    ...refusal_texts(outcome, INTERRUPT_REFUSAL_KEYS, t),
    ...(outcome.failure
      ? [t(INTERRUPT_FAILURE_KEYS[outcome.failure]), t('core.record_processes.interrupt_partial')]
      : []),
  ].join(' · ');
}

/**
 * Shared by both texts. Repeated reasons are said once while the count keeps them all: three
 * documents in the trash give a count of 3 and one reason. The refused count is written even when
 * it is 0.
 */
function refusal_texts<Code extends string>(outcome: Refusals<Code>, keys: Record<Code, TextKey>, t: Translate) {
  return [
    t('core.record_processes.refused', { count: outcome.refused }),
    ...[...new Set(outcome.reasons)].map((reason) => t(keys[reason])),
    ...(outcome.not_found > 0 ? [t('core.record_processes.refusal_not_found')] : []),
  ];
}
