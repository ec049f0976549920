import type { z } from 'zod';
import { backend_client } from '#renderer/app/backend/client.ts';

/**
 * Calls a function of the back end, both ways checked by contract. A failed call throws the error of the client library
 * unchanged; a request that its contract refuses is not sent.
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
