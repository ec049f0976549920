import {
  INVITATION_CREATE_CALL,
  INVITATION_RESEND_CALL,
  INVITATION_REVOKE_CALL,
  type TeamInvitation,
} from '#contract/firm/team.ts';
import { renew_link } from '../../auth/invitations.ts';
import { send_email } from '../../auth/send-email.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { Backend } from '../../http/backend.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

async function read_invitation(tx: FirmTransaction, id: string): Promise<TeamInvitation> {
  const invitation = await tx.row<TeamInvitation>('select * from companies_invitations where id = $1', [id]);
  if (!invitation) throw refuse('not_found', 'Cette invitation n’existe plus.');
  return invitation;
}

/** The invitation stays when its e-mail can't be sent: `email_sent` says so, and it can be sent again. */
async function send_invitation(backend: Backend, tx: FirmTransaction, id: string) {
  const message = await renew_link(backend, tx, id);
  // Whoever opened the former link could otherwise still choose the password.
  await tx.row('select end_invited_sessions($1)', [id]);
  const answer = { invitation: await read_invitation(tx, id), email_sent: false, revoked: false };
  const after_commit = async () => ({ ...answer, email_sent: (await send_email(backend, message)) === 'sent' });
  return { answer, after_commit };
}

const create = define_operation({
  ...INVITATION_CREATE_CALL,
  when: (body) => 'email' in body,
  rights: 'admin',
  action: 'invitation_create',
}).run_then(async ({ request, identity, backend, tx }) => {
  const member = await tx.row<{ is_taken: boolean }>('select adresse_deja_membre($1) as is_taken', [request.email]);
  if (member?.is_taken) throw refuse('refus_metier', 'Cette adresse appartient déjà au membre d’un cabinet.');
  const added = await tx.one<{ id: string }>(
    `insert into companies_invitations (company_id, email, role, invited_by, expires_at)
     values ($1, $2, $3, $4, now())
     on conflict (company_id, email) where status = 'pending' do update
       set role = excluded.role, invited_by = excluded.invited_by
     returning id`,
    [identity.company_id, request.email, request.role, identity.user_id],
  );
  // The person may have opened the former link already.
  await tx.run(
    `update companies_roles set role = $2
     where user_id = (select accepted_user_id from companies_invitations where id = $1)`,
    [added.id, request.role],
  );
  return send_invitation(backend, tx, added.id);
});

const resend = define_operation({
  ...INVITATION_RESEND_CALL,
  when: (body) => 'resend_invitation_id' in body,
  rights: 'admin',
  action: 'invitation_replace',
}).run_then(async ({ request, backend, tx }) => {
  const { id, status } = await read_invitation(tx, request.resend_invitation_id);
  if (status !== 'pending') throw refuse('refus_metier', 'Cette invitation n’est plus ouverte.');
  return send_invitation(backend, tx, id);
});

const revoke = define_operation({
  ...INVITATION_REVOKE_CALL,
  when: (body) => 'revoke_invitation_id' in body,
  rights: 'admin',
  action: 'invitation_revoke',
}).run(async ({ request, tx }) => {
  await tx.row('select revoke_invitation($1)', [request.revoke_invitation_id]);
  const invitation = await read_invitation(tx, request.revoke_invitation_id);
  if (invitation.status === 'accepted') throw refuse('refus_metier', 'Cette personne a déjà rejoint le cabinet.');
  return { invitation, email_sent: false, revoked: true };
});

export const INVITE_USER: Operation[] = [create, resend, revoke];
