import type { z } from 'zod';
import {
  ChatModelPermission,
  MemberNoticeState,
  ProcessModelChoice,
  RevectorisationProgress,
} from '#contract/ai/process-models.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { type CallResult, make_capability_error } from '../errors/capability-error.ts';
import { call_function } from './function-calls.ts';
import { setting_refusal } from './setting-errors.ts';

export const PROCESS_MODELS_TIMEOUT = 15_000;

/** One kind of model that a process calls. */
export type ProcessUsage = { process_id: string; usage: string };
/** `revectoriser` also has the library's vectors computed anew. */
export type ProcessModelInput = ProcessUsage & { provider: string; model: string; revectoriser?: boolean };

export const set_process_model = ({ process_id, usage, provider, model, revectoriser }: ProcessModelInput) =>
  call_process_models(
    { action: 'set', process_id, usage, provider, model, ...(revectoriser && { revectoriser }) },
    ProcessModelChoice,
  );

export const reset_process_model = ({ process_id, usage }: ProcessUsage) =>
  call_process_models({ action: 'reset', process_id, usage }, ProcessModelChoice);

/** Takes up the next documents whose vectors come from another model. */
export const revectoriser_fonds = () => call_process_models({ action: 'revectoriser' }, RevectorisationProgress);

export const set_chat_model_editable = (actif: boolean) =>
  call_process_models({ action: 'chat_modele', actif }, ChatModelPermission);

export const read_member_notice = () => call_process_models({ action: 'member_notice_read' }, MemberNoticeState);
export const confirm_member_notice = () => call_process_models({ action: 'member_notice_confirm' }, MemberNoticeState);

async function call_process_models<A extends z.ZodType>(body: object, response: A): Promise<CallResult<z.output<A>>> {
  const answer = await call_function('process-models', body, describe_message('app.process_models.network_error'), {
    read_refusal: setting_refusal,
    signal: AbortSignal.timeout(PROCESS_MODELS_TIMEOUT),
  });
  if (!answer.ok) return answer;
  const parsed = response.safeParse(answer.value);
  if (parsed.success) return { ok: true, value: parsed.data };
  const error = make_capability_error('internal_error', describe_message('app.process_models.invalid_response'));
  error.details = parsed.error.issues;
  return { ok: false, error };
}
