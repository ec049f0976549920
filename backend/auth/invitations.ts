import type { FirmTransaction, Role, Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { LIFETIMES } from './lifetimes.ts';
import type { NewEmail } from './mailbox.ts';
import { link_address, make_password_link } from './password-links.ts';
import { hash_token, issue_session } from './sessions.ts';

/**
 * Gives an open invitation a new link, and returns the e-mail that carries it. Former links stop working. The same
 * `attempt` makes the same link, so that the first letter stays good if a second one leaves for it.
 */
export async function renew_link(
  backend: Backend,
  tx: FirmTransaction,
  invitation_id: string,
  attempt: string,
): Promise<NewEmail> {
  const days = LIFETIMES.invitation_days;
  const signature = backend.secrets.sign('invitation-links', `${invitation_id} ${attempt}`);
  // Mail programs leave out a dash at the end of a link.
  const secret = Buffer.from(signature, 'base64url').toString('hex');
  const invitation = await tx.one<{ email: string; firm: string }>(
    `update companies_invitations as invitation
     set code_hash = $2, expires_at = now() + make_interval(days => $3) from companies
     where invitation.id = $1 and companies.id = company_id returning email, companies.name as firm`,
    [invitation_id, hash_token(secret), days],
  );
  const firm = without_links(invitation.firm);
  return {
    to: invitation.email,
    subject: `Invitation à rejoindre « ${firm} »`,
    text: `Ouvrez ce lien pour rejoindre « ${firm} » et choisir votre mot de passe. Il est valable ${days} jours.`,
    link: link_address(public_origin(backend), secret),
  };
}

/** The e-mail with which an administrator helps a member who has forgotten the password, or gives them another role. */
export function password_link_email(backend: Backend, email: string, new_role?: Role): NewEmail {
  const hours = LIFETIMES.password_link_hours;
  const link = make_password_link(backend.secrets, public_origin(backend), email.toLowerCase());
  if (new_role) {
    return {
      to: email,
      subject: 'Votre rôle dans zelu a changé',
      text: `${NEW_ROLES[new_role]} Si vous connaissez votre mot de passe, vous n’avez rien à faire. Sinon, ce lien permet d’en choisir un nouveau ; il est valable ${hours} heures.`,
      link,
    };
  }
  return {
    to: email,
    subject: 'Choisir un nouveau mot de passe zelu',
    text: `L’administrateur de votre cabinet vous envoie ce lien pour choisir un nouveau mot de passe. Il est valable ${hours} heures. Si vous connaissez votre mot de passe, ignorez ce message.`,
    link,
  };
}

const NEW_ROLES: Record<Role, string> = {
  admin: 'Vous êtes maintenant administrateur de votre cabinet.',
  membre: 'Vous êtes maintenant membre de votre cabinet, sans en gérer les réglages.',
};

const public_origin = ({ network, origin }: Backend) => network?.public_origin ?? origin;

/** Anybody can name a firm "www.exemple.fr", and mail programs make a link of that unless a space follows the dot. */
const without_links = (name: string) => name.replace(/([.:/@])(?=\S)/g, '$1 ').replace(/\s+/g, ' ');

type Invitation = { id: string; company_id: string; email: string; role: string; firm: string };

/** The open invitation of a link. Only its holder learns here that the address belongs to another firm's member. */
export async function read_invitation_link(tx: Transaction, secret: string): Promise<Invitation> {
  const invitation = await tx.row<Invitation & { is_taken: boolean }>(
    `select invitation.id, company_id, email, role, companies.name as firm, exists (
       select from auth.users join companies_roles as membre on membre.user_id = users.id
       where lower(users.email) = lower(invitation.email) and membre.company_id <> invitation.company_id
     ) as is_taken
     from companies_invitations as invitation join companies on companies.id = company_id
     where code_hash = $1 and status = 'pending' and expires_at > now()`,
    [hash_token(secret)],
  );
  if (!invitation) throw new AuthError('otp_expired');
  if (invitation.is_taken) throw new AuthError('user_already_exists');
  return invitation;
}

/**
 * Opens a session for the invited person, who then chooses a password. Until then the invitation stays pending: it can
 * be revoked, and its link still works for somebody who closed the page too early.
 */
export async function accept_invitation(backend: Backend, tx: Transaction, secret: string) {
  await tx.run('select from companies_invitations where code_hash = $1 for update', [hash_token(secret)]);
  const invitation = await read_invitation_link(tx, secret);
  const user_id = await add_user(tx, invitation.email);
  await tx.run(
    'insert into companies_roles (company_id, user_id, role) values ($1, $2, $3) on conflict (user_id) do nothing',
    [invitation.company_id, user_id, invitation.role],
  );
  await tx.run('update companies_invitations set accepted_user_id = $2 where id = $1', [invitation.id, user_id]);
  return issue_session(backend, tx, user_id);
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
