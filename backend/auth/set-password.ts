import { hash_password } from '../database/secrets.ts';
import type { Backend } from '../http/backend.ts';
import { complete_invitation } from './invitations.ts';
import { FOR_INVITED, require_strong_password } from './password-rules.ts';
import { remember_caller } from './password-tries.ts';
import { end_sessions, require_session, type SessionOwner } from './sessions.ts';

/** Sets a signed-in person's password. This ends their invitation link and all their other sessions. */
export async function set_password(backend: Backend, owner: SessionOwner, password: string, caller: string) {
  require_strong_password(password, FOR_INVITED);
  const password_hash = await hash_password(password);
  await backend.database.as_owner(async (tx) => {
    // First, so that a revocation under way has to finish before the session is checked.
    await complete_invitation(tx, owner.user_id);
    // Another browser may have chosen a password while this one was being hashed.
    await require_session(tx, owner);
    const sql = 'update auth.users set password_hash = $2 where id = $1 returning email';
    const { email } = await tx.one<{ email: string }>(sql, [owner.user_id, password_hash]);
    await remember_caller(tx, { email, caller });
    await end_sessions(tx, 'others', owner.user_id, owner.session_id);
  });
}
