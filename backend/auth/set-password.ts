import { hash_password } from '../database/secrets.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { type Account, with_password } from './check-password.ts';
import { complete_invitation } from './invitations.ts';
import { FOR_LINK, require_strong_password } from './password-rules.ts';
import { forget_tries, remember_caller } from './password-tries.ts';
import { end_sessions, keep_session, read_user, require_session, type SessionOwner } from './sessions.ts';

export type NewPassword = { password: string; current_password?: string };

/**
 * Sets a signed-in person's password. This ends the link they came by and all their other sessions. A present password
 * is asked for, or whoever finds the browser open could lock its owner out; having come by a link proves as much.
 */
export async function set_password(
  backend: Backend,
  owner: SessionOwner,
  { password, current_password }: NewPassword,
  caller: string,
) {
  require_strong_password(password, FOR_LINK);
  const { email, needs_current } = await backend.database.look_as_owner(async (tx) => {
    const user = await read_user(tx, owner);
    const sql = 'select password_hash from auth.users where id = $1';
    const { password_hash } = await tx.one<Pick<Account, 'password_hash'>>(sql, [owner.user_id]);
    const came_by_link = user.app_metadata.password_to_choose !== null;
    return { email: user.email, needs_current: password_hash !== null && !came_by_link };
  });
  const attempt = { email: email.toLowerCase(), caller };

  async function save() {
    const password_hash = await hash_password(password);
    await backend.database.as_owner(async (tx) => {
      // First, so that a revocation under way has to finish before the session is checked.
      await complete_invitation(tx, owner.user_id);
      // Another browser may have chosen a password while this one was being hashed.
      await require_session(tx, owner);
      // The time of this machine, as in the links that it ends.
      const sql = 'update auth.users set password_hash = $2, password_set_at = $3 where id = $1';
      await tx.run(sql, [owner.user_id, password_hash, new Date().toISOString()]);
      await forget_tries(tx, attempt);
      await remember_caller(tx, attempt);
      await end_sessions(tx, 'others', owner.user_id, owner.session_id);
      await keep_session(tx, owner.session_id);
    });
  }
  if (!needs_current) return save();
  if (current_password === undefined) throw new AuthError('current_password_required');
  return with_password(backend, attempt, current_password, save);
}
