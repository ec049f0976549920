/*
 * Reads a firm's team and sends, resends or revokes invitations, reporting failures as `ok: false`
 * values rather than exceptions. The three invitation actions share `invite_user_call`, which adds
 * the request marks as headers and fills in the fields that an answer lacks.
 * `firm_directory_query` wraps `list_team` for cached reads and turns its failure back into an
 * exception. `member_label` makes no request and works only on what it is given.
 */
import type { z } from 'zod';
import {
  INVITATION_CREATE_CALL,
  INVITATION_RESEND_CALL,
  INVITATION_REVOKE_CALL,
  type InviteResult,
  TEAM_CALL,
  type TeamInvitation,
  type TeamResponse,
} from '#contract/firm/team.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { describe_message, type MessageDescriptor, translate } from '#renderer/i18n/translate.ts';
import { type CallResult, CapabilityError, make_capability_error } from '../errors/capability-error.ts';
import { capability_error_from_status } from '../errors/invoke-errors.ts';
import { type CallBody, call_function, invoke_function, is_failed_call } from './function-calls.ts';
import { database_call_error } from './setting-errors.ts';

const DATABASE_ACCESS = describe_message('app.errors.database_access');

/** The firm's members and open invitations. Somebody who is no administrator gets two empty lists. */
export async function list_team(): Promise<CallResult<TeamResponse>> {
  try {
    return { ok: true, value: await invoke_function(TEAM_CALL, {}) };
  } catch (error) {
    // A failed call is described from its status, anything else as a database error. `Object`
    // turns a thrown null or undefined into an empty object.
    const info = is_failed_call(error)
      ? capability_error_from_status(error, DATABASE_ACCESS)
      : database_call_error(Object(error));
    return { ok: false, error: info };
  }
}

/** The team as screens read it to name members by their address. */
export const firm_directory_query = (keys: QueryKeys) => ({
  queryKey: keys.annuaireCabinet,
  staleTime: QUERY_FRESHNESS.liste,
  // The query library sees a failure only when this function throws, so an `ok: false` result must
  // not be returned as data.
  async queryFn(): Promise<TeamResponse> {
    const team = await list_team();
    if (!team.ok) throw new CapabilityError(team.error);
    return team.value;
  },
});

/** The same `creation_key` sends one letter, however often the button is pressed. */
export const invite_user = (email: string, role: FirmRole, marks?: RequestMarks) =>
  invite_user_call(INVITATION_CREATE_CALL, { email, role }, describe_message('app.team.network_invite'), marks);

export const resend_invitation = ({ id }: Pick<TeamInvitation, 'id'>, marks?: RequestMarks) =>
  invite_user_call(
    INVITATION_RESEND_CALL,
    { resend_invitation_id: id },
    describe_message('app.team.network_resend'),
    marks,
  );

/** Counts as done only when the back end confirms it. */
export async function revoke_invitation(invitation_id: string): Promise<CallResult<true>> {
  const answer = await invite_user_call(
    INVITATION_REVOKE_CALL,
    { revoke_invitation_id: invitation_id },
    describe_message('app.team.network_invite'),
  );
  // A failed call keeps its own error. Only an answer that arrived without `revoked` becomes the
  // internal error below.
  if (!answer.ok) return answer;
  if (answer.value.revoked) return { ok: true, value: true };
  return { ok: false, error: make_capability_error('internal_error', DATABASE_ACCESS) };
}

/**
 * `Q` ties the body to the request schema of the call, so one function serves creating, resending
 * and revoking. The caller gives the message for a network failure.
 */
export async function invite_user_call<Q extends z.ZodType<object, object>>(
  call: FunctionCall<Q, typeof InviteResult>,
  body: CallBody<Q>,
  network_message: MessageDescriptor,
  marks: RequestMarks = {},
): Promise<CallResult<InviteResult>> {
  const answer = await call_function(call, body, network_message, { headers: mark_headers(marks) });
  if (!answer.ok) return answer;
  // `Object` lets an answer of null be destructured without throwing; its fields then take the
  // defaults below, with `revoked` false unless it is exactly true. `new_role` is left out
  // altogether when empty.
  const { invitation, email_sent, revoked, new_role } = Object(answer.value);
  return {
    ok: true,
    value: {
      invitation: invitation ?? null,
      email_sent: email_sent ?? false,
      revoked: revoked === true,
      ...(new_role && { new_role }),
    },
  };
}

/** A member's label in a log: the e-mail address if known, else the start of the id. */
export function member_label(
  user_id: string | null,
  is_current_user: boolean,
  emails: ReadonlyMap<string, string>,
  t: typeof translate = translate,
): string {
  // Comes before the other cases, so a null id gives an empty label even if `is_current_user` is
  // true.
  if (user_id === null) return '';
  const email = emails.get(user_id);
  if (email !== undefined) return is_current_user ? t('app.team.me_named', { email }) : email;
  // Without an address, another member with the id '3f2a91c7-04bd' is named by '3f2a91c7'.
  return is_current_user ? t('app.team.me') : t('app.team.firm_member', { id: user_id.slice(0, 8) });
}
