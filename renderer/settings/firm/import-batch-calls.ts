import type { z } from 'zod';
import {
  type ImportLot,
  LOT_CANCEL_CALL,
  LOT_RESTORE_CALL,
  LOTS_LIST_CALL,
  LOTS_PAGE_MAX,
  LotsListRequest,
  LotsPage,
} from '#contract/documents/versions-and-lots.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { call_function } from '#renderer/app/clients/function-calls.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { call_document_lifecycle } from '#renderer/modules/documentation/data/lifecycle-client.ts';

export async function lots_import_list(
  request: Partial<LotsListRequest> = {},
  signal?: AbortSignal,
): Promise<CallResult<LotsPage>> {
  const body = LotsListRequest.safeParse(request);
  if (!body.success) {
    return capability_failure('invalid_input', 'app.import_batches.invalid_pagination', body.error.issues);
  }
  const network_message = describe_message('app.import_batches.network_error');
  const answer = await call_function(LOTS_LIST_CALL, body.data, network_message, { signal });
  if (!answer.ok) return answer;
  const page = LotsPage.safeParse(answer.value);
  if (page.success) return { ok: true, value: page.data };
  return capability_failure('internal_error', 'app.import_batches.invalid_response', page.error.issues);
}

/** Every batch of the firm, newest first, so that an old one can be cancelled too. Throws if any page fails. */
export async function read_all_import_batches(signal?: AbortSignal): Promise<ImportLot[]> {
  const batches: ImportLot[] = [];
  let avant: string | undefined;
  do {
    const page = value_or_throw(await lots_import_list({ avant, limite: LOTS_PAGE_MAX }, signal));
    batches.push(...page.lots);
    avant = (page.suite && page.curseur_suivant) || undefined;
  } while (avant !== undefined);
  return batches;
}

async function act_on_batch<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  lot_id: string,
): Promise<CallResult<z.output<A>>> {
  const request = call.request.safeParse({ lot_id });
  if (request.success) return call_document_lifecycle(call, request.data);
  return capability_failure('invalid_input', 'app.import_batches.invalid_id', request.error.issues);
}

/** Moves the batch's documents to the trash. */
export const annuler_lot_import = (lot_id: string) => act_on_batch(LOT_CANCEL_CALL, lot_id);

/** Brings back the documents that the cancellation trashed, and only those. */
export const restaurer_lot_import = (lot_id: string) => act_on_batch(LOT_RESTORE_CALL, lot_id);
