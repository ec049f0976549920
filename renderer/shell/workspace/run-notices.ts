import { translate } from '#renderer/i18n/translate.ts';
import type { OperationRun } from './operations.ts';

export type RunKind = 'done' | 'degraded' | 'failed';

export type NoticedRun = { run_id: string; title: string; document_id: string | null };

/** Without a run, it stands for several successes. */
export type RunNotice = { kind: RunKind; run?: NoticedRun };

/** More successes than this are announced together. */
const SINGLE_SUCCESSES_MAX = 3;
/** Successes within this time of each other count as one burst, such as an import. */
const BURST_MS = 15_000;

/**
 * Returns a function that gives the notices to add for the runs that have just ended. A run that failed, even in part,
 * always gets its own. Successes are merged when many come or are still shown, and a burst of them is announced once.
 */
export function pace_run_notices() {
  let end_times: number[] = [];
  let is_announced = false;
  return (shown: readonly RunNotice[], ended: readonly OperationRun[], now: number): RunNotice[] => {
    const notices = ended.map(run_notice);
    const successes = notices.filter(is_success);
    if (successes.length === 0) return notices;
    end_times = end_times.filter((time) => now - time < BURST_MS);
    if (end_times.length === 0) is_announced = false;
    end_times.push(...successes.map(() => now));

    const problems = notices.filter((notice) => !is_success(notice));
    const shown_successes = shown.filter(is_success);
    if (is_announced || shown_successes.some(({ run }) => !run)) return problems;
    const count = Math.max(end_times.length, shown_successes.length + successes.length);
    if (count <= SINGLE_SUCCESSES_MAX) return notices;
    is_announced = true;
    return [...problems, { kind: 'done' }];
  };
}

/** The notice of several successes takes the place of the single ones. */
export function add_run_notices(shown: readonly RunNotice[], added: readonly RunNotice[]): RunNotice[] {
  const is_merged = added.some(({ run }) => !run);
  return [...shown.filter((notice) => !is_merged || !is_success(notice)), ...added];
}

const is_success = ({ kind }: RunNotice) => kind === 'done';

function run_notice({ run_id, title, status, document_id }: OperationRun): RunNotice {
  const kind = status === 'failed' || status === 'degraded' ? status : 'done';
  return { kind, run: { run_id, title: title ?? translate('core.notification_provider.document'), document_id } };
}
