import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { accept_invitation, read_invitation_link } from './invitations.ts';
import { find_linked_account, read_password_link } from './password-links.ts';
import { issue_session } from './sessions.ts';

/** Whom a link signs in, and where. The page shows it and asks before it follows the link. */
export type LinkOwner = { email: string; firm: string };

export async function read_link(backend: Backend, token: string): Promise<LinkOwner> {
  const link = read_password_link(backend.secrets, token);
  const { email, firm } = await backend.database.look_as_owner<LinkOwner>(async (tx) =>
    link ? usable(await find_linked_account(tx, link)) : read_invitation_link(tx, token),
  );
  return { email, firm };
}

/** Opens a session in which nothing but a password can be chosen. Until then the link can be followed again. */
export function follow_link(backend: Backend, token: string) {
  const link = read_password_link(backend.secrets, token);
  return backend.database.as_owner(async (tx) => {
    if (!link) return accept_invitation(backend, tx, token);
    const { id } = usable(await find_linked_account(tx, link));
    return issue_session(backend, tx, id, { password_link_end: link.ends_at.toISOString() });
  });
}

function usable<T extends { is_used: boolean }>(account: T | undefined): T {
  if (!account) throw new AuthError('user_not_found');
  if (account.is_used) throw new AuthError('otp_expired');
  return account;
}
