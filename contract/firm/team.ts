import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** Maximum number of members, and of invitations, in one response. */
export const TEAM_LIST_MAX = 1000;

export const TeamMember = stripping(() => ({
  user_id: UUID,
  email: z.string(),
  role: z.string(),
  created_at: z.string(),
}));
export type TeamMember = z.infer<typeof TeamMember>;

export const TeamInvitation = stripping(() => ({
  id: UUID,
  company_id: UUID,
  email: z.string(),
  role: z.string(),
  status: z.string(),
  invited_by: UUID,
  expires_at: z.string(),
  accepted_user_id: UUID.nullable(),
  dossier_id: UUID.nullable(),
  created_at: z.string(),
  updated_at: z.string(),
}));
export type TeamInvitation = z.infer<typeof TeamInvitation>;

export const TeamRequest = closed(() => ({}));
export type TeamRequest = z.infer<typeof TeamRequest>;

export const TeamResponse = closed(() => ({
  members: z.array(TeamMember).max(TEAM_LIST_MAX),
  invitations: z.array(TeamInvitation).max(TEAM_LIST_MAX),
}));
export type TeamResponse = z.infer<typeof TeamResponse>;

export const TEAM_CALL = define_call({ path: 'settings-read/team', request: TeamRequest, response: TeamResponse });

/** One "@" between two parts without white space, with a dot inside the second. Each character is read once. */
export const INVITE_EMAIL_PATTERN = /^[^@\s\p{C}]+@[^@\s\p{C}][^@\s.\p{C}]*\.[^@\s\p{C}]+$/u;

export const EMAIL_ADDRESS = text({ max: 254, trim: true, lower: true, pattern: INVITE_EMAIL_PATTERN });

const FIRM_ROLE = z.enum(['membre', 'admin']);

/**
 * Inviting an address that already has an open invitation renews that one. A member of the firm takes the role, and gets a
 * link to choose a new password; `invitation` is then null.
 */
export const InvitationCreateRequest = closed(() => ({
  email: EMAIL_ADDRESS,
  role: FIRM_ROLE,
}));
export type InvitationCreateRequest = z.infer<typeof InvitationCreateRequest>;

export const InvitationResendRequest = closed(() => ({ resend_invitation_id: UUID }));
export type InvitationResendRequest = z.infer<typeof InvitationResendRequest>;

export const InvitationRevokeRequest = closed(() => ({ revoke_invitation_id: UUID }));
export type InvitationRevokeRequest = z.infer<typeof InvitationRevokeRequest>;

export const InviteResult = stripping(() => ({
  invitation: TeamInvitation.nullable(),
  email_sent: z.boolean(),
  revoked: z.boolean(),
  /** The role that a member of the firm has now, if it was another one before. */
  new_role: FIRM_ROLE.optional(),
}));
export type InviteResult = z.infer<typeof InviteResult>;

export const INVITATION_CREATE_CALL = define_call({
  path: 'invite-user',
  request: InvitationCreateRequest,
  response: InviteResult,
  creates: true,
});

export const INVITATION_RESEND_CALL = define_call({
  path: 'invite-user',
  request: InvitationResendRequest,
  response: InviteResult,
});

export const INVITATION_REVOKE_CALL = define_call({
  path: 'invite-user',
  request: InvitationRevokeRequest,
  response: InviteResult,
});
