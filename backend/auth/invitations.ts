import { randomBytes } from 'node:crypto';
import type { FirmTransaction, Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { LINK_DAYS, type NewEmail } from './mailbox.ts';
import { hash_token, issue_session } from './sessions.ts';

/** Gives an open invitation a new link, and returns the e-mail that carries it. Former links stop working. */
export async function renew_link(backend: Backend, tx: FirmTransaction, invitation_id: string): Promise<NewEmail> {
  const secret = randomBytes(24).toString('hex');
  const invitation = await tx.one<{ email: string; firm: string }>(
    `update companies_invitations as invitation
     set code_hash = $2, expires_at = now() + make_interval(days => $3) from companies
     where invitation.id = $1 and companies.id = company_id returning email, companies.name as firm`,
    [invitation_id, hash_token(secret), LINK_DAYS],
  );
  return {
    to: invitation.email,
    subject: `Invitation à rejoindre « ${invitation.firm} »`,
    text: `Ouvrez ce lien pour rejoindre « ${invitation.firm} » et choisir votre mot de passe. Il est valable ${LINK_DAYS} jours.`,
    link: `${backend.network?.public_origin ?? backend.origin}/auth/v1/verify?type=invite&token=${secret}`,
  };
}

type Invitation = { id: string; company_id: string; email: string; role: string };

/**
 * Opens a session for the invited person, who then chooses a password. Until then the invitation stays pending: it can
 * be revoked, and its link still works for somebody who closed the page too early.
 */
export function accept_invitation(backend: Backend, secret: string) {
  return backend.database.as_owner(async (tx) => {
    const invitation = await tx.row<Invitation>(
      `select id, company_id, email, role from companies_invitations
       where code_hash = $1 and status = 'pending' and expires_at > now() for update`,
      [hash_token(secret)],
    );
    if (!invitation) return undefined;
    const user_id = await add_user(tx, invitation.email);
    const membership = await tx.row<{ company_id: string }>(
      `insert into companies_roles (company_id, user_id, role) values ($1, $2, $3)
       on conflict (user_id) do update set user_id = excluded.user_id returning company_id`,
      [invitation.company_id, user_id, invitation.role],
    );
    if (membership?.company_id !== invitation.company_id) return undefined;
    await tx.run('update companies_invitations set accepted_user_id = $2 where id = $1', [invitation.id, user_id]);
    return issue_session(backend, tx, user_id);
  });
}

/** Discards the password of an unconfirmed sign-up with this address: it may not have been the owner's. */
async function add_user(tx: Transaction, email: string): Promise<string> {
  const user = await tx.one<{ id: string }>(
    `insert into auth.users as known (email, email_confirmed_at) values ($1, now())
     on conflict (lower(email)) do update set
       password_hash = case when known.email_confirmed_at is null then null else known.password_hash end,
       email_confirmed_at = coalesce(known.email_confirmed_at, now())
     returning id`,
    [email],
  );
  return user.id;
}

/** Marks the invitation that a person came by as accepted, which ends its link. Called when they choose a password. */
export async function complete_invitation(tx: Transaction, user_id: string): Promise<void> {
  await tx.run(
    `update companies_invitations set status = 'accepted', code_hash = null
     where accepted_user_id = $1 and status = 'pending'`,
    [user_id],
  );
}
