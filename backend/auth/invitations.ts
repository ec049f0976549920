import { createHash, randomBytes } from 'node:crypto';
import type { FirmTransaction, Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { send_letter } from './mailbox.ts';
import { give_session } from './sessions.ts';

const hash_secret = (secret: string) => createHash('sha256').update(secret).digest('base64url');

/** Gives an open invitation a new link, valid for seven days, and sends it. Former links end with that. */
export async function send_invitation(backend: Backend, tx: FirmTransaction, invitation_id: string): Promise<void> {
  const secret = randomBytes(24).toString('hex');
  const invitation = await tx.row<{ email: string; firm: string }>(
    `update companies_invitations as invitation
     set code_hash = $2, expires_at = now() + interval '7 days' from companies
     where invitation.id = $1 and companies.id = company_id returning email, companies.name as firm`,
    [invitation_id, hash_secret(secret)],
  );
  if (!invitation) throw new Error('no such invitation');
  send_letter(backend, {
    to: invitation.email,
    subject: `Invitation à rejoindre « ${invitation.firm} »`,
    text: `Ouvrez ce lien pour rejoindre « ${invitation.firm} » et choisir votre mot de passe. Il est valable sept jours.`,
    link: `${backend.origin}/auth/v1/verify?type=invite&token=${secret}`,
  });
}

type Invitation = { id: string; company_id: string; email: string; role: string };

/**
 * Opens a session for the invited person, who then chooses a password. Until that is done the link goes on working:
 * somebody who closed the page too early would otherwise be shut out.
 */
export function accept_invitation(backend: Backend, secret: string) {
  return backend.database.as_owner(async (tx) => {
    const invitation = await tx.row<Invitation>(
      `select id, company_id, email, role from companies_invitations
       where code_hash = $1 and status <> 'revoked' and expires_at > now()`,
      [hash_secret(secret)],
    );
    if (!invitation) return undefined;
    const user_id = await add_user(tx, invitation.email);
    const membership = await tx.row<{ company_id: string }>(
      `insert into companies_roles (company_id, user_id, role) values ($1, $2, $3)
       on conflict (user_id) do update set user_id = excluded.user_id returning company_id`,
      [invitation.company_id, user_id, invitation.role],
    );
    if (membership?.company_id !== invitation.company_id) return undefined;
    await tx.run(`update companies_invitations set status = 'accepted', accepted_user_id = $2 where id = $1`, [
      invitation.id,
      user_id,
    ]);
    return give_session(backend, tx, user_id);
  });
}

/** Whoever signed up with this address without confirming it may not have been its owner: that password goes. */
async function add_user(tx: Transaction, email: string): Promise<string> {
  const user = await tx.row<{ id: string }>(
    `insert into auth.users as known (email, email_confirmed_at) values ($1, now())
     on conflict (lower(email)) do update set
       password_hash = case when known.email_confirmed_at is null then null else known.password_hash end,
       email_confirmed_at = coalesce(known.email_confirmed_at, now())
     returning id`,
    [email],
  );
  if (!user) throw new Error('the account was not stored');
  return user.id;
}

/** The link has done its work once its person can sign in without it. */
export async function end_invitation_links(tx: Transaction, user_id: string): Promise<void> {
  await tx.run('update companies_invitations set code_hash = null where accepted_user_id = $1', [user_id]);
}
