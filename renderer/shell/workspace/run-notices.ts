import { translate } from '#renderer/i18n/translate.ts';
import type { OperationRun } from './operations.ts';

/** From the best to the worst. */
const KIND_ORDER = ['done', 'degraded', 'failed'] as const;
export type RunKind = (typeof KIND_ORDER)[number];

export type NoticedRun = { run_id: string; title: string; document_id: string | null };

/** Without a run, it stands for several and has the kind of the worst. */
export type RunNotice = { kind: RunKind; run?: NoticedRun };

/** More runs than this are announced together. */
const SINGLE_NOTICES_MAX = 3;
/** Runs that end within this time of each other count as ending together. */
const BURST_MS = 15_000;

/**
 * Returns a function that gives the notices for the runs that have just ended. A few runs get one each. A burst, such
 * as an import, gets one for as long as it lasts, and another only when it gets worse.
 */
export function pace_run_notices(): (ended: readonly OperationRun[], now: number) => RunNotice[] {
  let end_times: number[] = [];
  let announced_rank = -1;
  return (ended, now) => {
    if (ended.length === 0) return [];
    end_times = end_times.filter((time) => now - time < BURST_MS);
    if (end_times.length === 0) announced_rank = -1;
    end_times.push(...ended.map(() => now));

    const notices = ended.map(run_notice);
    if (announced_rank === -1 && end_times.length <= SINGLE_NOTICES_MAX) return notices;
    const summary = summarize(notices);
    if (rank(summary) <= announced_rank) return [];
    announced_rank = rank(summary);
    return [summary];
  };
}

/** Toasts do not expire while the window is in the background, so those that pile up are merged too. */
export function add_run_notices(shown: readonly RunNotice[], added: readonly RunNotice[]): RunNotice[] {
  const all = [...shown, ...added];
  return all.length > SINGLE_NOTICES_MAX || all.some(({ run }) => !run) ? [summarize(all)] : all;
}

function run_notice({ run_id, title, status, document_id }: OperationRun): RunNotice {
  const kind = status === 'failed' || status === 'degraded' ? status : 'done';
  return { kind, run: { run_id, title: title ?? translate('core.notification_provider.document'), document_id } };
}

/** It gives no count: only the latest runs are read, so a count could be too low. */
function summarize(notices: readonly RunNotice[]): RunNotice {
  return { kind: KIND_ORDER[Math.max(...notices.map(rank))] ?? 'done' };
}

function rank({ kind }: RunNotice): number {
  return KIND_ORDER.indexOf(kind);
}
