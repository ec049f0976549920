/*
 * Sends the trash, restore and purge actions for a document. Each takes an id through
 * `act_on_document`, which validates it against the schema of the call and passes the parsed
 * request to `call_document_lifecycle`. An invalid id comes back as a failed `CallResult`, like
 * other refusals, so callers check the result rather than catch an error.
 */
import type { z } from 'zod';
import {
  DOCUMENT_DELETE_CALL,
  DOCUMENT_PURGE_CALL,
  DOCUMENT_RESTORE_CALL,
} from '#contract/documents/versions-and-lots.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import type { CallBody } from '#renderer/app/clients/function-calls.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { call_document_function } from './document-calls.ts';

/** Runs any action of `document-lifecycle`. The caller validates `fields`. */
export function call_document_lifecycle<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  fields: CallBody<Q>,
): Promise<CallResult<z.output<A>>> {
  // The three actions share these messages; only the network one names the action, taken from the
  // call itself.
  return call_document_function(call, fields, {
    network: describe_message('app.ingest.network_lifecycle', { action: call.body_action }),
    empty: 'app.ingest.empty_lifecycle_response',
    invalid: 'app.ingest.invalid_lifecycle_response',
  });
}

async function act_on_document<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  document_id: string,
): Promise<CallResult<z.output<A>>> {
  // Parsed with the call's own schema, so a malformed id is refused before any request is sent.
  const request = call.request.safeParse({ document_id });
  if (request.success) return call_document_lifecycle(call, request.data);
  return capability_failure('invalid_input', 'app.ingest.invalid_document_id', request.error.issues);
}

/** Moves the document to the trash. */
export const delete_document = (document_id: string) => act_on_document(DOCUMENT_DELETE_CALL, document_id);

export const restore_document = (document_id: string) => act_on_document(DOCUMENT_RESTORE_CALL, document_id);

/** Deletes a trashed document permanently. */
export const purge_document = (document_id: string) => act_on_document(DOCUMENT_PURGE_CALL, document_id);
