import {
  INVITATION_CREATE_CALL,
  INVITATION_RESEND_CALL,
  INVITATION_REVOKE_CALL,
  type TeamInvitation,
} from '#contract/firm/team.ts';
import { read_marks } from '#contract/kit/request-marks.ts';
import { password_link_email, renew_link } from '../../auth/invitations.ts';
import type { NewEmail } from '../../auth/mailbox.ts';
import { send_email } from '../../auth/send-email.ts';
import type { FirmTransaction, Role } from '../../database/transaction.ts';
import { answered_once } from '../../http/answered-once.ts';
import type { Backend } from '../../http/backend.ts';
import { type Call, define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { creation_id } from '../../http/repeated-creation.ts';

async function read_invitation(tx: FirmTransaction, id: string): Promise<TeamInvitation> {
  const invitation = await tx.row<TeamInvitation>('select * from companies_invitations where id = $1', [id]);
  if (!invitation) throw refuse('not_found', 'Cette invitation n’existe plus.');
  return invitation;
}

/** Within 24 hours. Otherwise a firm could use this server to flood strangers. */
const EMAILS_MAX = { to_one_address: 5, in_all: 100 };

async function count_email(tx: FirmTransaction, address: string) {
  await tx.run(`delete from invitation_emails where sent_at < now() - interval '1 day'`);
  const sent = await tx.one<typeof EMAILS_MAX>(
    `select count(*) filter (where email = $1) as to_one_address, count(*) as in_all from invitation_emails`,
    [address],
  );
  if (sent.to_one_address >= EMAILS_MAX.to_one_address) {
    throw refuse('refus_metier', 'Cette personne a déjà reçu plusieurs invitations aujourd’hui. Réessayez demain.');
  }
  if (sent.in_all >= EMAILS_MAX.in_all) {
    throw refuse('refus_metier', 'Votre cabinet a envoyé beaucoup d’invitations aujourd’hui. Réessayez demain.');
  }
  return tx.insert<{ email: string; sent_at: string }>('invitation_emails', { email: address });
}

type Invited = { invitation: TeamInvitation } | { invitation: null; user_id: string; new_role?: Role };

/**
 * An e-mail that can't be sent undoes nothing: `email_sent` says so, and it can be sent again. One that tells a member of a new
 * role isn't counted: the limit would undo the change, and members are no strangers.
 */
async function answer_and_send(backend: Backend, tx: FirmTransaction, invited: Invited, message: NewEmail) {
  const counted = invited.invitation || !invited.new_role ? await count_email(tx, message.to) : undefined;
  const answer = { ...invited, email_sent: false, revoked: false };
  const { company_id } = tx.identity;
  async function after_commit() {
    const delivery = await send_email(backend, message);
    // Nobody has received it.
    if (delivery === 'failed' && counted)
      await backend.database.as_system({ company_id }, (own) =>
        own.run('delete from invitation_emails where email = $1 and sent_at = $2', [counted.email, counted.sent_at]),
      );
    return { ...answer, email_sent: delivery === 'sent' };
  }
  return { answer, after_commit };
}

type Caller = Pick<Call<unknown>, 'backend' | 'identity' | 'headers'>;

async function send_invitation({ backend, ...call }: Caller, tx: FirmTransaction, id: string) {
  const message = await renew_link(backend, tx, id, creation_id(call));
  // Whoever opened the former link could otherwise still choose the password.
  await tx.row('select end_invited_sessions($1)', [id]);
  return answer_and_send(backend, tx, { invitation: await read_invitation(tx, id) }, message);
}

type FoundMember = { user_id: string; email: string; role: Role };

/** Somebody of this firm who has finished joining it. Members of other firms are invited like anybody else. */
const find_member = (tx: FirmTransaction, email: string) =>
  tx.row<FoundMember>(
    `select user_id, email, role from membres() where lower(email) = $1
       and not exists (select from companies_invitations where accepted_user_id = user_id and status = 'pending')`,
    [email],
  );

/** The firm keeps an administrator, the caller: nobody changes their own role, and the firm's writers take turns. */
async function invite_member(
  backend: Backend,
  tx: FirmTransaction,
  { user_id, email, role }: FoundMember,
  wanted: Role,
) {
  const new_role = wanted === role ? undefined : wanted;
  if (new_role) await tx.run('update companies_roles set role = $2 where user_id = $1', [user_id, new_role]);
  const message = password_link_email(backend, email, new_role);
  return answer_and_send(backend, tx, { invitation: null, user_id, new_role }, message);
}

const create = define_operation({
  ...INVITATION_CREATE_CALL,
  when: (body) => 'email' in body,
  rights: 'admin',
  action: 'invitation_create',
  recent_sign_in: true,
}).run_then(async ({ request, tx, ...call }) => {
  const { identity } = call;
  const member = await find_member(tx, request.email);
  // On a machine that keeps its e-mails, whoever finds the browser open could otherwise lock its owner out.
  if (member?.user_id === identity.user_id) throw refuse('refus_metier', 'Cette adresse est déjà la vôtre.');
  const keeps_role = read_marks(call.headers).keeps_role !== undefined;
  if (member) return invite_member(call.backend, tx, member, keeps_role ? member.role : request.role);
  const added = await tx.one<{ id: string; role: Role }>(
    `insert into companies_invitations as known (company_id, email, role, invited_by, expires_at)
     values ($1, $2, $3, $4, now())
     on conflict (company_id, email) where status = 'pending' do update
       set role = case when $5 then known.role else excluded.role end, invited_by = excluded.invited_by
     returning id, role`,
    [identity.company_id, request.email, request.role, identity.user_id, keeps_role],
  );
  // The person may have opened the former link already.
  await tx.run(
    `update companies_roles set role = $2
     where user_id = (select accepted_user_id from companies_invitations where id = $1)`,
    [added.id, added.role],
  );
  return send_invitation(call, tx, added.id);
});

const resend = define_operation({
  ...INVITATION_RESEND_CALL,
  when: (body) => 'resend_invitation_id' in body,
  rights: 'admin',
  action: 'invitation_replace',
  recent_sign_in: true,
}).run_then(async ({ request, tx, ...call }) => {
  const { id, status } = await read_invitation(tx, request.resend_invitation_id);
  if (status !== 'pending') throw refuse('refus_metier', 'Cette invitation n’est plus ouverte.');
  return send_invitation(call, tx, id);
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

export const INVITE_USER: Operation[] = [answered_once(create), answered_once(resend), revoke];
