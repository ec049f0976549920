import type { z } from 'zod';
import {
  VOCABULARY_ADD_VALUE_CALL,
  VOCABULARY_UPDATE_VALUE_CALL,
  type VocabularyAddValueRequest,
  type VocabularyUpdateValueRequest,
} from '#contract/firm/vocabulary-values.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { capability_error_from_invoke, read_invoke_error_body } from '../errors/invoke-errors.ts';
import { invoke_function, is_failed_call } from './function-calls.ts';

/** Adds a value of the firm to a value list. */
export const vocabulary_add_value = ({ creation_key, ...request }: VocabularyAddValueRequest & RequestMarks) =>
  write_value(VOCABULARY_ADD_VALUE_CALL, request, { creation_key });

export const vocabulary_update_value = (request: VocabularyUpdateValueRequest, marks?: RequestMarks) =>
  write_value(VOCABULARY_UPDATE_VALUE_CALL, request, marks);

/** Throws "code — message" when the call fails, and a `ZodError` for an invalid request or response. */
async function write_value<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<z.output<A>> {
  try {
    return await invoke_function(call, request, undefined, mark_headers(marks));
  } catch (error) {
    if (!is_failed_call(error)) throw error;
    const body = await read_invoke_error_body(error);
    const is_refusal = typeof body?.code === 'string' && body.code.startsWith('VOCABULAIRE_');
    const { code, message } = is_refusal
      ? body
      : await capability_error_from_invoke(error, 'Écriture de la liste de valeurs impossible.');
    throw new Error(`${code} — ${message}`);
  }
}
