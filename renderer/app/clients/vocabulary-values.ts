/*
 * Sends the two writes of a value list, adding a value and changing one, through a shared function
 * that calls the back end and rethrows a failed call as a refusal. The two take their request
 * marks differently: adding lifts `creation_key` out of the request, while changing receives the
 * marks as a second argument.
 */
import type { z } from 'zod';
import {
  VOCABULARY_ADD_VALUE_CALL,
  VOCABULARY_UPDATE_VALUE_CALL,
  type VocabularyAddValueRequest,
  type VocabularyUpdateValueRequest,
} from '#contract/firm/vocabulary-values.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { RefusedCall, refused_call } from '../errors/refused-call.ts';
import { invoke_function, is_failed_call } from './function-calls.ts';

/** Adds a value of the firm to a value list. */
export const vocabulary_add_value = ({ creation_key, ...request }: VocabularyAddValueRequest & RequestMarks) =>
  write_value(VOCABULARY_ADD_VALUE_CALL, request, { creation_key });

export const vocabulary_update_value = (request: VocabularyUpdateValueRequest, marks?: RequestMarks) =>
  write_value(VOCABULARY_UPDATE_VALUE_CALL, request, marks);

async function write_value<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<z.output<A>> {
  try {
    return await invoke_function(call, request, undefined, mark_headers(marks));
  } catch (error) {
    // Only a failed call gets the French sentence below; anything else goes on to the caller
    // unchanged.
    if (!is_failed_call(error)) throw error;
    throw await refused_call(error, 'Écriture de la liste de valeurs impossible.', RefusedCall);
  }
}
