/*
 * Sends menu actions to back-end functions and checks both directions against the contract: the
 * request before it leaves and the response before it is used. Views share one call, threads have
 * one for each action, and the records of a table use another whose answer is dropped. Whatever
 * the route, an error reported by post_function is thrown as a CapabilityError.
 */
import type { z } from 'zod';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import {
  MENU_ACTION_CALL,
  type MenuActionRequest,
  type ObjectMenuActionRequest,
  type ObjectMenuActionResponse,
  THREAD_ARCHIVE_CALL,
  THREAD_OPEN_CALL,
  THREAD_RENAME_CALL,
  VIEW_MENU_CALL,
} from '#contract/workspace/journal-and-menu.ts';
import { post_function } from '#renderer/app/clients/function-calls.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';

const THREAD_CALLS = new Map([
  ['thread-open', THREAD_OPEN_CALL],
  ['thread-rename', THREAD_RENAME_CALL],
  ['thread-archive', THREAD_ARCHIVE_CALL],
]);

/** Sends an action on a view or a thread to the back end, which logs it. */
export async function object_menu_action(
  request: ObjectMenuActionRequest,
  marks?: RequestMarks,
): Promise<ObjectMenuActionResponse> {
  // The flag goes on a copy, so that VIEW_MENU_CALL stays unchanged for later requests without a
  // creation key.
  const view_call = marks?.creation_key ? { ...VIEW_MENU_CALL, creates: true as const } : VIEW_MENU_CALL;
  const call = request.kind === 'view' ? view_call : THREAD_CALLS.get(request.action_id);
  if (!call) throw new Error(`Unknown action on a thread: ${request.action_id}`);
  return invoke(call, request, marks);
}

/** For the records of a table. The back end only authorises and logs the action; the screen performs it. */
export async function documentation_menu_action(request: MenuActionRequest): Promise<void> {
  await invoke(MENU_ACTION_CALL, request);
}

async function invoke<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<z.output<A>> {
  // parse throws on a request that breaks the schema, so nothing is sent and the caller gets a
  // validation error instead of a CapabilityError.
  const { data, error } = await post_function(call, call.request.parse(request), { headers: mark_headers(marks) });
  if (error) throw new CapabilityError(await capability_error_from_invoke(error));
  return call.response.parse(data);
}
