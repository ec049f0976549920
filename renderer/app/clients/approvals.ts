import {
  APPROVAL_DECIDE_CALL,
  APPROVAL_LIST_CALL,
  type ApprovalDecideRequest,
  type ApprovalDecideResponse,
  type ApprovalListRequest,
  type ApprovalListResponse,
} from '#contract/workspace/approvals.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { APPROVAL_KINDS } from '#renderer/manifest/types/module-constants.ts';
import { invoke_function } from './function-calls.ts';

/** One page of the firm's proposals, the newest first. */
export const approvals_list = (
  request: Partial<ApprovalListRequest> = {},
  signal?: AbortSignal,
): Promise<ApprovalListResponse> => invoke_function(APPROVAL_LIST_CALL, request, signal);

export const approvals_decide = (request: ApprovalDecideRequest): Promise<ApprovalDecideResponse> =>
  invoke_function(APPROVAL_DECIDE_CALL, request);

/** The text key that names a kind of proposal; null for a kind that this version doesn't know. */
export function approval_kind_label_key(kind: string): TextKey | null {
  const known = APPROVAL_KINDS.find((candidate) => candidate === kind);
  return known ? `approvals.kinds.${known}` : null;
}
