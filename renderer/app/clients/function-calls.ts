import type { z } from 'zod';
import type { CallContract, FunctionCall, ProcedureCall } from '#contract/kit/call.ts';
import { mark_headers, marks_in, read_marks, value_mark } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { key_of_request, note_creation } from '#renderer/ui/unanswered-creations.ts';
import { until_written } from '#renderer/ui/unsaved-input.ts';
import {
  type CallResult,
  type CapabilityErrorInfo,
  capability_error_from_body,
  type UntrustedEdgeError,
} from '../errors/capability-error.ts';
import {
  capability_error_from_status,
  explain_failed_call,
  nested_error_object,
  read_invoke_error_body,
} from '../errors/invoke-errors.ts';
import { note_no_answer, note_stored_value } from '../errors/value-conflict.ts';

/** A request before or after its contract has parsed it. */
export type CallBody<Q extends z.ZodType> = z.input<Q> | z.output<Q>;

type HeaderValues = Record<string, string>;
type PostOptions = { signal?: AbortSignal; headers?: HeaderValues };

/**
 * What is created carries a key, by which the back end finds it again: that of the form, which may be sent again with other
 * values, or else one for this very request. `note` is told whether an answer came.
 */
async function keyed({ path, creates }: CallContract, body: unknown, headers: HeaderValues = {}) {
  const marks = read_marks(new Headers(headers));
  // Other marks are about a record that exists.
  if (!creates || marks.replaced_value) return { headers, note: (_is_answered: boolean) => {} };
  // Remembered by its hash, since it may hold a secret.
  const request = await value_mark([path, body]);
  const creation_key = marks.creation_key ?? key_of_request(request);
  return {
    headers: { ...headers, ...mark_headers({ ...marks, creation_key }) },
    note: (is_answered: boolean) => note_creation(request, creation_key, is_answered),
  };
}

/**
 * Closing the window asks while something that people have entered is on its way. A screen that doesn't mark what it replaces
 * would overwrite a colleague's value: tests of screens and `npm run dev` refuse its call.
 */
function send_safely<T>({ path, creates, replaces }: CallContract, headers: HeaderValues = {}, send: () => Promise<T>) {
  const is_marked = creates || !replaces || Object.keys(marks_in(headers) ?? {}).length > 0;
  if (!is_marked && import.meta.env.DEV && globalThis.document)
    throw new Error(`${path} replaces a value: say which one with replace_values (value-edits.ts)`);
  return creates || replaces ? until_written(send()) : send();
}

/** Sends a call and validates nothing: for clients that have their own message for each way to fail. */
export const post_function = async <Q extends z.ZodType<object, object>>(
  call: FunctionCall<Q>,
  request: CallBody<Q>,
  options: PostOptions = {},
) => send_safely(call, options.headers, () => send_function(call, request, options));

async function send_function<Q extends z.ZodType<object, object>>(
  call: FunctionCall<Q>,
  request: CallBody<Q>,
  options: PostOptions,
) {
  const { path, body_action } = call;
  const body = body_action === undefined ? request : { action: body_action, ...request };
  const { headers, note } = await keyed(call, body, options.headers);
  const answer = await backend_client.functions.invoke<unknown>(path, { body, ...options, headers });
  if (is_failed_call(answer.error)) await explain_failed_call(answer.error);
  const refusal = answer.error === null ? undefined : await read_invoke_error_body(answer.error);
  const is_answered = answer.error === null || refusal !== undefined;
  note(is_answered);
  // Nobody waits for a second attempt after a time limit.
  if (!is_answered && !options.signal?.aborted) note_no_answer(marks_in(options.headers));
  note_stored_value(marks_in(options.headers), refusal?.details);
  return answer;
}

/** Sends the call of a procedure and validates nothing. */
export const post_procedure = async <Q extends z.ZodType<object, object>>(
  call: ProcedureCall<Q>,
  parameters: CallBody<Q>,
  signal?: AbortSignal,
  headers?: HeaderValues,
) => send_safely(call, headers, () => send_procedure(call, parameters, signal, headers));

async function send_procedure<Q extends z.ZodType<object, object>>(
  call: ProcedureCall<Q>,
  parameters: CallBody<Q>,
  signal?: AbortSignal,
  given_headers?: HeaderValues,
) {
  const { headers, note } = await keyed(call, parameters, given_headers);
  const query = backend_client.rpc(call.path, parameters);
  for (const [name, value] of Object.entries(headers)) query.setHeader(name, value);
  const { data, error } = await (signal ? query.abortSignal(signal) : query);
  const is_answered = error === null || Boolean(error.code);
  note(is_answered);
  if (!is_answered) note_no_answer(marks_in(given_headers));
  if (error) note_stored_value(marks_in(given_headers), error.details);
  const unchecked: unknown = data;
  return { data: unchecked, error };
}

/**
 * Validates the request, sends it and validates the response. Throws a `ZodError` when either breaks its contract, and
 * the client library's own error when the call fails.
 */
export async function invoke_function<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  signal?: AbortSignal,
  headers?: PostOptions['headers'],
): Promise<z.output<A>> {
  const sent = call.request.safeParse(request);
  // By its code, a request that was not sent is told from an answer that breaks its contract.
  if (!sent.success) throw Object.assign(sent.error, { code: 'invalid_input' });
  const { data, error } = await post_function(call, sent.data, { signal, headers });
  if (error) throw error;
  return call.response.parse(data);
}

/** True for the client library's errors; any other error of `invoke_function` comes from a contract. */
export const is_failed_call = (error: unknown): error is Error =>
  error instanceof Error && error.name.startsWith('Functions');

type CallOptions = PostOptions & { read_refusal?: (body: UntrustedEdgeError) => CapabilityErrorInfo };

/**
 * Sends a call and returns its failure as a value. `network_message` is shown when nothing readable came back. The
 * caller validates the response.
 */
export async function call_function<Q extends z.ZodType<object, object>>(
  call: FunctionCall<Q>,
  request: CallBody<Q>,
  network_message: MessageDescriptor,
  { read_refusal = capability_error_from_body, ...options }: CallOptions = {},
): Promise<CallResult<unknown>> {
  const { data, error } = await post_function(call, request, options);
  const refusal = error ? await read_invoke_error_body(error) : nested_error_object(data);
  if (refusal) return { ok: false, error: read_refusal(refusal) };
  if (error) return { ok: false, error: capability_error_from_status(error, network_message) };
  return { ok: true, value: data };
}
