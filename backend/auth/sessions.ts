import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { ACCESS_TOKEN_SECONDS, make_access_token } from '../http/request-identity.ts';
import { AuthError } from './auth-error.ts';
import { LIFETIMES } from './lifetimes.ts';
import { remember_caller } from './password-tries.ts';

type StoredUser = {
  id: string;
  email: string;
  email_confirmed_at: string | null;
  user_metadata: Record<string, unknown>;
  last_sign_in_at: string | null;
  created_at: string;
  updated_at: string;
  company_id: string | null;
  role: string | null;
  /** "first" for an invited person, "new" for a member who came by a password link. Nothing else is possible before. */
  password_to_choose: 'first' | 'new' | null;
};

/** The hash that is stored instead of a refresh token or an invitation secret. */
export const hash_token = (token: string) => createHash('sha256').update(token).digest('base64url');

/** A user in the client library's format. `app_metadata` holds what the page needs to know about the session. */
export async function read_user(tx: Transaction, { user_id, session_id }: SessionOwner) {
  const stored = await tx.row<StoredUser>(
    `select id, email, email_confirmed_at, user_metadata, last_sign_in_at, users.created_at, updated_at, company_id, role,
       case
         when exists (select from companies_invitations where accepted_user_id = users.id and status = 'pending') then 'first'
         when exists (select from auth.sessions where session_id = $2 and is_for_password) then 'new'
       end as password_to_choose
     from auth.users left join companies_roles on user_id = id where id = $1`,
    [user_id, session_id],
  );
  if (!stored) throw new AuthError('session_not_found');
  const { company_id, role, password_to_choose, ...user } = stored;
  const app_metadata = { provider: 'email', providers: ['email'], company_id, role, password_to_choose };
  return { ...user, aud: 'authenticated', role: 'authenticated', app_metadata, identities: [] };
}

type SessionOptions = {
  /** Continues this session. */
  session_id?: string;
  /** For a session that a password link opened: the end of that link. */
  password_link_end?: string | null;
};

/** Starts a session, or continues one with a new refresh token. Every row keeps the time of the sign-in. */
export async function issue_session(
  backend: Backend,
  tx: Transaction,
  user_id: string,
  { session_id, password_link_end = null }: SessionOptions = {},
) {
  const id = session_id ?? randomUUID();
  const refresh_token = randomBytes(32).toString('base64url');
  await tx.run(
    `insert into auth.sessions (session_id, user_id, refresh_hash, expires_at, is_for_password, created_at)
     values ($1, $2, $3, coalesce($4::timestamptz, now() + make_interval(days => $5)), $4::timestamptz is not null,
       coalesce((select min(created_at) from auth.sessions where session_id = $1), now()))`,
    [id, user_id, hash_token(refresh_token), password_link_end, LIFETIMES.session_days],
  );
  if (!session_id) await tx.run('update auth.users set last_sign_in_at = now() where id = $1', [user_id]);

  const user = await read_user(tx, { user_id, session_id: id });
  // A member who was removed. The page has nothing to show without a firm.
  if (!user.app_metadata.company_id) throw new AuthError('no_firm');
  const expires_at = Math.floor(Date.now() / 1000) + ACCESS_TOKEN_SECONDS;
  const person = { user_id, session_id: id, email: user.email, app_metadata: user.app_metadata };
  const access_token = await make_access_token(backend.secrets, person, expires_at);
  // Without `expires_at`: the client computes it by its own clock, which may be hours ahead of this one or behind.
  return { access_token, token_type: 'bearer', expires_in: ACCESS_TOKEN_SECONDS, refresh_token, user };
}

/** A used refresh token works for this long more: two windows that wake up together both send it. */
const REUSE_SECONDS = 10;

/**
 * Exchanges a refresh token for the next one. A token that comes back after its grace was copied, and nobody can tell
 * which holder is the thief: its whole session ends.
 */
export async function refresh_session(backend: Backend, refresh_token: string, caller: string) {
  const session = await backend.database.as_owner(async (tx) => {
    await tx.run('delete from auth.sessions where expires_at < now()');
    const found = await tx.row<SessionOwner & { is_replayed: boolean; password_link_end: string | null }>(
      `update auth.sessions set rotated_at = coalesce(rotated_at, now()) where refresh_hash = $1
       returning user_id, session_id, rotated_at < now() - make_interval(secs => $2) as is_replayed,
         case when is_for_password then expires_at end as password_link_end`,
      [hash_token(refresh_token), REUSE_SECONDS],
    );
    if (!found) return undefined;
    if (found.is_replayed || (await has_expired_link(tx, found.user_id))) {
      await end_sessions(tx, 'local', found.user_id, found.session_id);
      return undefined;
    }
    const next = await issue_session(backend, tx, found.user_id, found);
    await remember_caller(tx, { email: next.user.email, caller });
    return next;
  });
  // Thrown outside the transaction, which would otherwise be undone.
  if (!session) throw new AuthError('refresh_token_not_found');
  return session;
}

export type SessionOwner = { user_id: string; session_id: string };

/** Throws unless the session is still open and belongs to this person. */
export async function require_session(tx: Transaction, { user_id, session_id }: SessionOwner): Promise<void> {
  const open_session = await tx.row(
    `select from auth.sessions
     where session_id = $1 and user_id = $2 and (expires_at > now() or not is_for_password) limit 1`,
    [session_id, user_id],
  );
  const is_open = open_session && !(await has_expired_link(tx, user_id));
  if (!is_open) throw new AuthError('session_not_found');
}

/** Until an invited person has chosen a password, their sessions last no longer than their link. */
async function has_expired_link(tx: Transaction, user_id: string): Promise<boolean> {
  const sql = `select from companies_invitations where accepted_user_id = $1 and status = 'pending' and expires_at <= now()`;
  return (await tx.row(sql, [user_id])) !== undefined;
}

/** Makes a session that a password link opened an ordinary one. */
export async function keep_session(tx: Transaction, session_id: string): Promise<void> {
  await tx.run(
    `update auth.sessions set is_for_password = false, expires_at = now() + make_interval(days => $2)
     where session_id = $1 and is_for_password`,
    [session_id, LIFETIMES.session_days],
  );
}

export type SignOutScope = 'global' | 'local' | 'others';

export async function end_sessions(tx: Transaction, scope: SignOutScope, user_id: string, session_id: string) {
  const which = {
    global: 'true',
    local: 'session_id = $2',
    others: 'session_id <> $2',
  } satisfies Record<SignOutScope, string>;
  await tx.run(`delete from auth.sessions where user_id = $1 and $2::uuid is not null and ${which[scope]}`, [
    user_id,
    session_id,
  ]);
}
