import type { z } from 'zod';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import {
  type CallResult,
  type CapabilityErrorInfo,
  capability_error_from_body,
  type UntrustedEdgeError,
} from '../errors/capability-error.ts';
import { capability_error_from_status, nested_error_object, read_invoke_error_body } from '../errors/invoke-errors.ts';

type CallOptions = { signal?: AbortSignal; read_refusal?: (body: UntrustedEdgeError) => CapabilityErrorInfo };

/**
 * Calls a function of the back end and answers its failure as a value. `network_message` is shown when nothing readable
 * came back. The answer isn't checked yet.
 */
export async function call_function(
  path: string,
  body: object,
  network_message: MessageDescriptor,
  { signal, read_refusal = capability_error_from_body }: CallOptions = {},
): Promise<CallResult<unknown>> {
  const { data, error } = await backend_client.functions.invoke(path, { body, signal });
  const refusal = error ? await read_invoke_error_body(error) : nested_error_object(data);
  if (refusal) return { ok: false, error: read_refusal(refusal) };
  if (error) return { ok: false, error: capability_error_from_status(error, network_message) };
  return { ok: true, value: data };
}

/** A call that failed, as the client library throws it: everything else is a fault of the request or the answer. */
export const is_failed_call = (error: unknown): error is Error =>
  error instanceof Error && error.name.startsWith('Functions');

/**
 * The same for the families whose errors are thrown, both ways checked by contract: a failed call throws the error of
 * the client library unchanged; a request that its contract refuses is not sent.
 */
export async function invoke_function<Q extends z.ZodType<object>, A extends z.ZodType>(
  path: string,
  contracts: { request: Q; response: A },
  request: z.input<Q>,
  signal?: AbortSignal,
): Promise<z.output<A>> {
  const body = contracts.request.parse(request);
  const { data, error } = await backend_client.functions.invoke(path, { body, signal });
  if (error) throw error;
  return contracts.response.parse(data);
}
