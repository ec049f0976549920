/*
 * Sends bulk relaunches, run interruptions and cost estimates for documents, in as many calls as
 * the contract's caps require. Each operation checks its whole selection before the first call,
 * then sends its chunks one after the other and stops at the first failure. What was not done
 * comes back in `remaining`, so a caller can resume from there. Relaunches also send again the
 * documents that a call had no time for, and estimates are joined into one.
 */
import type { z } from 'zod';
import {
  BULK_DOCUMENTS_MAX,
  BULK_ITEMS_MAX,
  ESTIMATE_DOCUMENTS_MAX,
  ESTIMATE_ITEMS_MAX,
  INTERRUPT_RUNS_CALL,
  InterruptRunsRequest,
  type InterruptRunsResponse,
  REPROCESS_BULK_CALL,
  REPROCESS_ESTIMATE_CALL,
  type ReprocessBulkDocument,
  ReprocessBulkRequest,
  type ReprocessBulkResponse,
  ReprocessEstimateRequest,
  type ReprocessEstimateResponse,
  type ReprocessItem,
} from '#contract/documents/reprocessing.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { runs_of } from '#contract/kit/lists.ts';
import type { CallBody } from '#renderer/app/clients/function-calls.ts';
import {
  type CallFailure,
  capability_error_from_body,
  capability_failure,
  type UntrustedEdgeError,
} from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { type CallMessages, call_document_function } from './document-calls.ts';

/** After a failure, `partial` totals the calls that succeeded and `remaining` lists what is left to send. */
export type BulkResult<Totals, Item> =
  { ok: true; value: Totals } | (CallFailure & { partial?: Totals; remaining: Item[] });

const BULK_MESSAGES: CallMessages = {
  network: describe_message('app.ingest.network_reprocess'),
  empty: 'app.ingest.empty_response',
  invalid: 'app.ingest.invalid_response_reprocess',
};

/** Keeps the back end's own code, since the canonical one does not tell an exhausted provider quota from other faults. */
function read_bulk_refusal(body: UntrustedEdgeError) {
  // These details replace the ones that the canonical error would carry.
  const details = { server_code: body.code, server_details: body.details };
  // Not a spread, which would lose the error's non-enumerable members.
  return Object.assign(capability_error_from_body(body), { details });
}

function invoke_ingest_bulk<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  signal?: AbortSignal,
) {
  return call_document_function(call, body, BULK_MESSAGES, signal, read_bulk_refusal);
}

/** Splits a selection into calls that respect both caps. The items of one document always stay together. */
export function chunk_items_by_document(
  items: readonly ReprocessItem[],
  documents_max: number,
  items_max: number,
): ReprocessItem[][] {
  // A Map keeps insertion order, so chunks follow the order in which documents first appear, even
  // when the items of one are scattered.
  const groups = new Map<string, ReprocessItem[]>();
  for (const item of items) groups.set(item.document_id, [...(groups.get(item.document_id) ?? []), item]);

  const chunks: ReprocessItem[][] = [];
  let documents = 0;
  for (const group of groups.values()) {
    const current = chunks.at(-1);
    // With caps of 2 documents and 5 items, groups of 2, 2 and 1 items give chunks of 4 and 1: the
    // third group would fit by items, but the chunk already has two documents.
    if (current && documents < documents_max && current.length + group.length <= items_max) {
      current.push(...group);
      documents += 1;
    } else {
      // A group larger than `items_max` still becomes a chunk of its own, uncut. Callers check
      // chunks against the request schema before they send any.
      chunks.push(group);
      documents = 1;
    }
  }
  return chunks;
}

/**
 * Pairs are compared with the document id in lower case, so two spellings of one id with the same
 * process count as a repeat.
 */
export function items_unique(items: readonly ReprocessItem[]): boolean {
  return new Set(items.map((item) => `${item.document_id.toLowerCase()} ${item.process_id}`)).size === items.length;
}

/**
 * Nothing has been sent at this point, so the whole selection remains and there is no `partial`.
 */
const invalid_selection = (items: readonly ReprocessItem[]) => ({
  ...capability_failure('invalid_input', 'app.ingest.invalid_reprocess'),
  remaining: [...items],
});

const ran_out_of_time = (document: ReprocessBulkDocument) =>
  document.status === 'refused' && document.reason_code === 'TIME_BUDGET_EXCEEDED';

/** Relaunches processes on documents. Documents that a call had no time for are sent again right after it. */
export async function reprocess_documents(
  items: readonly ReprocessItem[],
): Promise<BulkResult<ReprocessBulkResponse, ReprocessItem>> {
  const request_of = (chunk: ReprocessItem[]) => ({ reprocess_bulk: true as const, items: chunk });
  const chunks = chunk_items_by_document(items, BULK_DOCUMENTS_MAX, BULK_ITEMS_MAX);
  // Every chunk is checked before the first is sent, so an invalid one can't leave a selection
  // half relaunched.
  const are_valid = chunks.every((chunk) => ReprocessBulkRequest.safeParse(request_of(chunk)).success);
  if (items.length === 0 || !items_unique(items) || !are_valid) return invalid_selection(items);

  const totals: ReprocessBulkResponse = { documents: [], not_found: [], queued: 0, refused: 0 };
  let is_resend = false;
  // `chunks` serves as a work queue: the loop takes from its head, and late documents are put back
  // there.
  for (let chunk = chunks.shift(); chunk; chunk = chunks.shift()) {
    const result = await invoke_ingest_bulk(REPROCESS_BULK_CALL, request_of(chunk));
    // The failed chunk counts as not done and comes first in what remains.
    if (!result.ok) return { ...result, partial: totals, remaining: [...chunk, ...chunks.flat()] };

    const { documents, not_found, queued, refused } = result.value;
    // Lower case on both sides, since the answer may spell an id otherwise than the request did.
    const late = new Set(documents.filter(ran_out_of_time).map(({ document_id }) => document_id.toLowerCase()));
    totals.documents.push(...documents.filter((document) => !ran_out_of_time(document)));
    totals.not_found.push(...not_found);
    totals.queued += queued;
    // Late documents are not final refusals. With 3 refused of which 1 is late, 2 are added, and
    // the late one is counted when its resend is answered.
    totals.refused += refused - late.size;

    // Put back at the head, so the next turn of the loop is the resend. All the items of a late
    // document go again.
    if (late.size > 0) chunks.unshift(chunk.filter(({ document_id }) => late.has(document_id.toLowerCase())));
    // A resend that queued nothing and still has late documents would repeat without end. As long
    // as a resend queues something, the loop goes on. The late items are already back in `chunks`,
    // so `remaining` includes them.
    if (late.size > 0 && is_resend && queued === 0) {
      const failure = capability_failure('internal_error', 'app.ingest.time_limit_reprocess', { time_limit: true });
      return { ...failure, partial: totals, remaining: chunks.flat() };
    }
    is_resend = late.size > 0;
  }
  return { ok: true, value: totals };
}

/** Stops the runs in progress of these documents. */
export async function interrupt_document_runs(
  document_ids: readonly string[],
): Promise<BulkResult<InterruptRunsResponse, string>> {
  // Repeats are merged here rather than refused, because stopping the same document twice means
  // nothing more than stopping it once.
  const ids = [...new Set(document_ids.map((id) => id.toLowerCase()))];
  const requests = runs_of(ids, BULK_DOCUMENTS_MAX).map((chunk) => ({
    interrupt_runs: true as const,
    document_ids: chunk,
  }));
  if (ids.length === 0 || !requests.every((request) => InterruptRunsRequest.safeParse(request).success)) {
    return { ...capability_failure('invalid_input', 'app.ingest.invalid_interrupt'), remaining: ids };
  }

  const totals: InterruptRunsResponse = { documents: [], not_found: [], interrupted: 0, refused: 0 };
  for (const [index, request] of requests.entries()) {
    const result = await invoke_ingest_bulk(INTERRUPT_RUNS_CALL, request);
    // Relies on the runs being cut from `ids` in order and at this same size: a failure at index 1
    // leaves everything after the first full run.
    if (!result.ok) return { ...result, partial: totals, remaining: ids.slice(index * BULK_DOCUMENTS_MAX) };
    totals.documents.push(...result.value.documents);
    totals.not_found.push(...result.value.not_found);
    totals.interrupted += result.value.interrupted;
    totals.refused += result.value.refused;
  }
  return { ok: true, value: totals };
}

/** What a relaunch would read and cost. Throws when `signal` aborts. */
export async function estimate_reprocess(
  items: readonly ReprocessItem[],
  signal?: AbortSignal,
): Promise<BulkResult<ReprocessEstimateResponse, ReprocessItem>> {
  const chunks = chunk_items_by_document(items, ESTIMATE_DOCUMENTS_MAX, ESTIMATE_ITEMS_MAX);
  const requests = chunks.map((chunk) => ({ reprocess_estimate: true as const, items: chunk }));
  const are_valid = requests.every((request) => ReprocessEstimateRequest.safeParse(request).success);
  if (items.length === 0 || !items_unique(items) || !are_valid) return invalid_selection(items);

  const estimates: ReprocessEstimateResponse[] = [];
  for (const [index, request] of requests.entries()) {
    const result = await invoke_ingest_bulk(REPROCESS_ESTIMATE_CALL, request, signal);
    // Estimates already received are dropped, so there is no `partial`, but `remaining` starts at
    // the failed chunk. To get a total, the whole selection has to be estimated again.
    if (!result.ok) return { ...result, remaining: chunks.slice(index).flat() };
    estimates.push(result.value);
  }
  return { ok: true, value: join_estimates(estimates) };
}

/**
 * Lists are concatenated and counts added. Tokens, cost and status are left out altogether as soon
 * as one estimate hides its pricing, since the sum would otherwise cover a part of the selection.
 */
export function join_estimates(estimates: readonly ReprocessEstimateResponse[]): ReprocessEstimateResponse {
  const totals = estimates.map(({ total }) => total);
  const pricing_visible = estimates.every((estimate) => estimate.pricing_visible);
  // The first total without a numeric cost gives its status to the whole, in line with the null
  // cost. Costs of 2 and null give null, not 2.
  const unpriced = totals.find(({ cost_eur }) => typeof cost_eur !== 'number');
  // One priced part is enough to make the whole "priced"; "no_model_call" needs all parts to
  // agree.
  const calls_no_model = totals.every(({ cost_status }) => cost_status === 'no_model_call');
  return {
    documents: estimates.flatMap(({ documents }) => documents),
    not_found: estimates.flatMap(({ not_found }) => not_found),
    processes: estimates.flatMap(({ processes }) => processes),
    pricing_visible,
    total: {
      documents: totals.reduce((sum, { documents }) => sum + documents, 0),
      refused: totals.reduce((sum, { refused }) => sum + refused, 0),
      ...(pricing_visible && {
        input_tokens: complete_sum(totals.map(({ input_tokens }) => input_tokens)),
        cost_eur: complete_sum(totals.map(({ cost_eur }) => cost_eur)),
        cost_status: unpriced ? unpriced.cost_status : calls_no_model ? 'no_model_call' : 'priced',
      }),
    },
  };
}

/** Null when a term is unknown: a partial sum would pass for the whole. */
function complete_sum(terms: readonly (number | null | undefined)[]): number | null {
  // Zero is a known term and is added like the others; null and undefined both make the sum null.
  return terms.every((term) => typeof term === 'number') ? terms.reduce((sum, term) => sum + term, 0) : null;
}
