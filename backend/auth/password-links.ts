import type { Secrets } from '../database/secrets.ts';
import type { Transaction } from '../database/transaction.ts';
import { LIFETIMES } from './lifetimes.ts';

const PURPOSE = 'password-links';

/** The address of a link that arrives at the page, which first asks whether to follow it. */
export const link_address = (origin: string, token: string) => `${origin}/auth/v1/verify?type=invite&token=${token}`;

/**
 * A link through which a member who forgot the password chooses another. It is signed with the data folder's key and
 * stored nowhere: whoever may read that folder can make one while the back end holds the database.
 */
export function make_password_link(secrets: Secrets, origin: string, email: string): string {
  const text = `${Date.now()} ${email}`;
  return link_address(origin, `${Buffer.from(text).toString('base64url')}.${secrets.sign(PURPOSE, text)}`);
}

type PasswordLink = { email: string; made_at: Date; ends_at: Date };

/** Returns undefined for any other token, and for a link that has expired. */
export function read_password_link(secrets: Secrets, token: string): PasswordLink | undefined {
  const [encoded = '', signature = ''] = token.split('.');
  const text = Buffer.from(encoded, 'base64url').toString();
  if (!secrets.verify(PURPOSE, text, signature)) return undefined;
  const [made_at = '', email = ''] = text.split(' ');
  const ends_at = new Date(Number(made_at) + LIFETIMES.password_link_hours * 3_600_000);
  return ends_at.getTime() > Date.now() ? { email, made_at: new Date(Number(made_at)), ends_at } : undefined;
}

type LinkedAccount = { id: string; email: string; firm: string; is_used: boolean };

/** The member for whom a password link was made. Somebody who is still invited has the link of the invitation. */
export const find_linked_account = (tx: Transaction, { email, made_at }: PasswordLink) =>
  tx.row<LinkedAccount>(
    `select users.id, email, companies.name as firm, coalesce(password_set_at >= $2, false) as is_used
     from auth.users join companies_roles on user_id = users.id join companies on companies.id = company_id
     where lower(email) = $1 and not exists (
       select from companies_invitations where accepted_user_id = users.id and status = 'pending'
     )`,
    [email, made_at.toISOString()],
  );
