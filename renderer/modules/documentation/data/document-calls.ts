/*
 * Posts a call to a function and reduces its outcome to a CallResult: either the value that the
 * response schema accepted, or one error. The outcomes are sorted in a fixed order: abort,
 * transport error, empty body, refusal inside the body, then a body of the wrong shape.
 */
import type { z } from 'zod';
import type { FunctionCall } from '#contract/kit/call.ts';
import { type CallBody, post_function } from '#renderer/app/clients/function-calls.ts';
import {
  type CallResult,
  capability_error_from_body,
  capability_failure,
} from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke, nested_error_object } from '#renderer/app/errors/invoke-errors.ts';
import type { MessageDescriptor, TextKey } from '#renderer/i18n/translate.ts';

/** The messages for a missing, empty or invalid response. */
export type CallMessages = { network: MessageDescriptor; empty: TextKey; invalid: TextKey };

/** Calls a function about documents and validates its response. Failures are returned; only an abort throws. */
export async function call_document_function<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  messages: CallMessages,
  signal?: AbortSignal,
  read_refusal = capability_error_from_body,
  headers?: Record<string, string>,
): Promise<CallResult<z.output<A>>> {
  const { data, error } = await post_function(call, body, { signal, headers });
  // Comes before the error is looked at, so that an aborted call throws and is not returned as a
  // network failure.
  signal?.throwIfAborted();
  if (error) return { ok: false, error: await capability_error_from_invoke(error, messages.network, 'document') };
  if (data === null || data === undefined || data === '') return capability_failure('internal_error', messages.empty);

  // A refusal can sit in a body that came without a transport error. Checking the schema first
  // would report it as an invalid response and lose its reason.
  const refusal = nested_error_object(data);
  if (refusal) return { ok: false, error: read_refusal(refusal) };
  const response = call.response.safeParse(data);
  if (!response.success) return capability_failure('internal_error', messages.invalid, response.error.issues);
  return { ok: true, value: response.data };
}
