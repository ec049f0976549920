/*
 * Asks the back end for the pipeline plan and turns each way the call can fail into a `CallResult`
 * error. The checks run from transport to content: call error, empty body, refusal inside the
 * body, then a body that doesn't match the contract.
 */
import { PIPELINE_PLAN_CALL, type PipelinePlan } from '#contract/ai/process-models.ts';
import { post_function } from '#renderer/app/clients/function-calls.ts';
import {
  type CallResult,
  capability_error_from_body,
  capability_failure,
} from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke, nested_error_object } from '#renderer/app/errors/invoke-errors.ts';
import { describe_message } from '#renderer/i18n/translate.ts';

export const PIPELINE_PLAN_TIMEOUT_MS = 15_000;

/** The model that each step of the firm's pipeline would call now. */
export async function read_pipeline_plan(): Promise<CallResult<PipelinePlan>> {
  // The timer starts here, so the limit covers the whole call.
  const signal = AbortSignal.timeout(PIPELINE_PLAN_TIMEOUT_MS);
  const { data, error } = await post_function(PIPELINE_PLAN_CALL, {}, { signal });
  if (error) {
    const fallback = describe_message('app.pipeline_plan.network_error');
    return { ok: false, error: await capability_error_from_invoke(error, fallback) };
  }
  if (!data) return capability_failure('internal_error', 'app.pipeline_plan.empty_response');
  // A refusal can arrive in a body without a call error. It is looked for before the parse, which
  // would report it as an invalid response and lose its own code.
  const refusal = nested_error_object(data);
  if (refusal) return { ok: false, error: capability_error_from_body(refusal) };
  const plan = PIPELINE_PLAN_CALL.response.safeParse(data);
  if (plan.success) return { ok: true, value: plan.data };
  return capability_failure('internal_error', 'app.pipeline_plan.invalid_response', plan.error.issues);
}
