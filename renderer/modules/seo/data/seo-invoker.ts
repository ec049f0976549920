import type { z } from 'zod';
import type { FunctionCall } from '#contract/kit/call.ts';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import type { CallBody } from '#renderer/app/clients/function-calls.ts';
import { call_seo } from '#renderer/app/clients/seo-sites.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';

/**
 * Returns the sender of one family of calls. `invalid_response` is the message for an answer that breaks its contract,
 * and `network` the one for a call that fails without a readable error.
 */
export function seo_invoker(invalid_response: TextKey) {
  return <Q extends z.ZodType<object, object>, A extends z.ZodType>(
    call: FunctionCall<Q, A>,
    request: CallBody<Q>,
    network: TextKey,
    marks?: RequestMarks,
  ) =>
    call_seo(
      call,
      request,
      {
        network: describe_message(network),
        broken: describe_message(invalid_response, { action: call.body_action }),
      },
      marks,
    );
}
