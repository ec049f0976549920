/*
 * Changes or resets the model that a process uses, queues new vectors, and handles the chat model
 * permission and the member notice. All but one of these go through a private helper, which adds
 * the marks and a time limit, then checks the answer against the contract's response schema.
 * Reading the permission is the exception: it queries the settings table directly. Callers get a
 * `CallResult` and test `ok` before using `value`.
 */
import type { z } from 'zod';
import {
  CHAT_MODEL_PERMISSION_CALL,
  MEMBER_NOTICE_CONFIRM_CALL,
  MEMBER_NOTICE_READ_CALL,
  PROCESS_MODEL_RESET_CALL,
  PROCESS_MODEL_SET_CALL,
  REVECTORISATION_CALL,
} from '#contract/ai/process-models.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { type CallResult, capability_failure } from '../errors/capability-error.ts';
import { call_function } from './function-calls.ts';
import { is_missing_setting_error, NO_RIGHT_CODE, setting_refusal } from './setting-errors.ts';

/**
 * In milliseconds: a call still unanswered after 15 seconds is aborted.
 */
export const PROCESS_MODELS_TIMEOUT = 15_000;

/** One kind of model that a process calls. */
export type ProcessUsage = { process_id: string; usage: string };
/** `revectoriser` also recomputes the library's vectors. */
export type ProcessModelInput = ProcessUsage & { provider: string; model: string; revectoriser?: boolean };

/**
 * `revectoriser` goes into the body only when it is true; spreading `false` or `undefined` adds no
 * key.
 */
export const set_process_model = (
  { process_id, usage, provider, model, revectoriser }: ProcessModelInput,
  marks?: RequestMarks,
) =>
  call_process_models(
    PROCESS_MODEL_SET_CALL,
    { process_id, usage, provider, model, ...(revectoriser && { revectoriser }) },
    marks,
  );

export const reset_process_model = ({ process_id, usage }: ProcessUsage) =>
  call_process_models(PROCESS_MODEL_RESET_CALL, { process_id, usage });

/** Queues the next documents whose vectors come from another model. */
export const revectoriser_fonds = () => call_process_models(REVECTORISATION_CALL, {});

/** Whether members may pick another model for their conversation. They may not unless the firm has said so. */
export async function read_chat_model_editable(): Promise<CallResult<boolean>> {
  const query = backend_client.from('company_settings').select('chat_modele_modifiable_par_membre');
  const { data, error } = await query.limit(1);
  // Only a stored `true` allows the choice: no row, null and false all read as false.
  if (!error) return { ok: true, value: data[0]?.chat_modele_modifiable_par_membre === true };
  // A setting that does not exist yet counts as "not allowed", not as a failure to show.
  if (is_missing_setting_error(error.code)) return { ok: true, value: false };
  console.error('GET_CHAT_MODELE_MODIFIABLE_ERROR', error);
  const code = error.code === NO_RIGHT_CODE ? 'no_tenant' : 'internal_error';
  return capability_failure(code, 'app.chat_model.read_failed');
}

export const set_chat_model_editable = (actif: boolean) => call_process_models(CHAT_MODEL_PERMISSION_CALL, { actif });

export const read_member_notice = () => call_process_models(MEMBER_NOTICE_READ_CALL, {});
export const confirm_member_notice = () => call_process_models(MEMBER_NOTICE_CONFIRM_CALL, {});

/** The back end validates the request: its refusal is the message to show. */
async function call_process_models<A extends z.ZodType>(
  call: FunctionCall<z.ZodType<object, object>, A>,
  body: object,
  marks: RequestMarks = {},
): Promise<CallResult<z.output<A>>> {
  const answer = await call_function(call, body, describe_message('app.process_models.network_error'), {
    read_refusal: setting_refusal,
    signal: AbortSignal.timeout(PROCESS_MODELS_TIMEOUT),
    headers: mark_headers(marks),
  });
  // A refusal goes back unchanged, so the message read by `setting_refusal` reaches the caller.
  if (!answer.ok) return answer;
  // `safeParse` reports a mismatch instead of throwing, so an answer of the wrong shape becomes an
  // ordinary failure with its issues attached.
  const parsed = call.response.safeParse(answer.value);
  if (parsed.success) return { ok: true, value: parsed.data };
  return capability_failure('internal_error', 'app.process_models.invalid_response', parsed.error.issues);
}
