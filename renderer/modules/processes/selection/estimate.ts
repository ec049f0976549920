/*
 * Asks the back end what relaunching the ticked items would run and cost, then reads that answer
 * for display. The hook holds the request and its answer; the plain functions below it take the
 * resulting estimate and derive the total, or the figures of one process or one document. They
 * accept an undefined estimate or document where the answer may still be pending, and return
 * undefined rather than zero for an unknown cost.
 */
import { useEffect, useMemo, useState } from 'react';
import type {
  ReprocessEstimateDocument,
  ReprocessEstimateResponse,
  ReprocessItem,
} from '#contract/documents/reprocessing.ts';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { estimate_reprocess } from '#renderer/modules/documentation/data/reprocess-client.ts';
import { selection_key } from './selection-rules.ts';

const ESTIMATE_DEBOUNCE_MS = 150;

type Answer = { request: string; estimate: ReprocessEstimateResponse | undefined };

/** Estimates a relaunch once the selection has stopped changing. An answer is only shown for its own items. */
export function useRelaunchEstimate(items: readonly ReprocessItem[]) {
  const company_id = useCompanyId();
  const [attempt, set_attempt] = useState(0);
  const [answer, set_answer] = useState<Answer | null>(null);
  // Company, attempt and items become one string, so a new array with equal items starts no new
  // request, while a retry does because the attempt goes from 0 to 1.
  const request = useMemo(() => JSON.stringify([company_id, attempt, items]), [company_id, attempt, items]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `request` stands for the items, compared by value
  useEffect(() => {
    if (items.length === 0) return;
    const controller = new AbortController();
    const timer = setTimeout(async () => {
      const result = await estimate_reprocess(items, controller.signal).catch(() => undefined);
      // A late answer to an aborted request is dropped here; otherwise it would undo the reset
      // made by the cleanup. A thrown call and a refused one both end as an undefined estimate,
      // which reads as failed.
      if (!controller.signal.aborted) set_answer({ request, estimate: result?.ok ? result.value : undefined });
    }, ESTIMATE_DEBOUNCE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
      // The same items may be ticked again later, when their documents have changed.
      set_answer(null);
    };
  }, [request]);

  // On the render where the items change, the cleanup has not run yet, so this comparison is what
  // hides the previous answer.
  const is_answered = answer?.request === request;
  return {
    estimate: is_answered ? answer.estimate : undefined,
    is_pending: items.length > 0 && !is_answered,
    is_failed: is_answered && !answer.estimate,
    retry: () => set_attempt(attempt + 1),
  };
}

/**
 * Zero is a known cost; null and undefined are not.
 */
const has_cost = ({ cost_eur }: { cost_eur?: number | null }) => typeof cost_eur === 'number';

/** Undefined as soon as one cost is unknown: a partial sum would pass for the whole. */
export function estimate_total_cost({ documents, total }: ReprocessEstimateResponse): number | undefined {
  // Refused documents will not run, so they need no cost. One estimated document costing 2 with a
  // line at null makes the total undefined, not 2.
  const is_complete = documents.every(
    (document) => document.status === 'refused' || (has_cost(document) && document.process_lines.every(has_cost)),
  );
  return is_complete ? (total.cost_eur ?? undefined) : undefined;
}

export function will_run(document: ReprocessEstimateDocument | undefined, process_id: string): boolean {
  return document?.status === 'estimated' && document.processes.includes(process_id);
}

export function estimate_line(document: ReprocessEstimateDocument | undefined, process_id: string) {
  return document?.status === 'estimated'
    ? document.process_lines.find((line) => line.process_id === process_id)
    : undefined;
}

/** What the estimate says of one process over all documents. */
export function process_estimate(
  estimate: ReprocessEstimateResponse | undefined,
  process_id: string,
  selected: ReadonlySet<string>,
) {
  // Counts what would really run, including processes nobody ticked.
  const running = (estimate?.documents ?? []).filter((document) => will_run(document, process_id));
  const models = running.flatMap((document) => estimate_line(document, process_id)?.model?.model ?? []);
  // Costs of 0.2 and 0.3 give 0.5; one null, or no line for the process, gives undefined.
  const costs = (estimate?.processes ?? []).filter((line) => line.process_id === process_id);
  return {
    will_run: running.length > 0,
    models: [...new Set(models)],
    cost:
      costs.length > 0 && costs.every(has_cost)
        ? costs.reduce((sum, { cost_eur }) => sum + (cost_eur ?? 0), 0)
        : undefined,
    added_by_dependency: running.some(
      (document) =>
        document.status === 'estimated' &&
        (document.widened || document.extended_by_data) &&
        !document.requested.includes(process_id) &&
        !selected.has(selection_key(document.document_id, process_id)),
    ),
  };
}
