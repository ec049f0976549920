import { hash_password, is_password } from '../database/secrets.ts';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { send_code, send_code_if_needed, use_code } from './codes.ts';
import { open_firm } from './firms.ts';
import { require_strong_password } from './password-rules.ts';
import { give_session, read_user } from './sessions.ts';

type Account = {
  id: string;
  email: string;
  password_hash: string | null;
  email_confirmed_at: string | null;
  firm_name: string | null;
};

const find_account = (tx: Transaction, email: string) =>
  tx.row<Account>(
    `select id, email, password_hash, email_confirmed_at, user_metadata ->> 'firm_name' as firm_name
     from auth.users where lower(email) = $1`,
    [email],
  );

export type SignUp = { email: string; password: string; firm_name: string };

/** Keeps the account until its address is confirmed; signing up again before that corrects it. */
export async function sign_up(backend: Backend, { email, password, firm_name }: SignUp) {
  require_strong_password(password);
  const password_hash = await hash_password(password);
  return backend.database.as_owner(async (tx) => {
    const known = await find_account(tx, email);
    if (known?.email_confirmed_at) throw new AuthError('user_already_exists');
    const user = await tx.row<{ id: string; email: string }>(
      `insert into auth.users (email, password_hash, user_metadata) values ($1, $2, $3)
       on conflict (lower(email)) do update
         set password_hash = excluded.password_hash, user_metadata = excluded.user_metadata
       returning id, email`,
      [email, password_hash, { firm_name }],
    );
    if (!user) throw new Error('the account was not stored');
    if (!(await send_code_if_needed(backend, tx, user))) throw new AuthError('over_email_send_rate_limit');
    return read_user(tx, user.id);
  });
}

/** Confirms the address, opens the firm and signs in, all in one: nobody is left with half a firm. */
export async function confirm_address(backend: Backend, email: string, code: string) {
  const session = await backend.database.as_owner(async (tx) => {
    const account = await find_account(tx, email);
    if (!account || account.email_confirmed_at || !(await use_code(backend, tx, account.id, code))) return undefined;
    await tx.run('update auth.users set email_confirmed_at = now() where id = $1', [account.id]);
    await open_firm(tx, account.firm_name ?? account.email, account.id);
    return give_session(backend, tx, account.id);
  });
  if (!session) throw new AuthError('otp_expired');
  return session;
}

/** Says nothing about addresses that wait for no code. */
export function resend_code(backend: Backend, email: string) {
  return backend.database.as_owner(async (tx) => {
    const account = await find_account(tx, email);
    if (!account || account.email_confirmed_at) return;
    if (!(await send_code(backend, tx, account))) throw new AuthError('over_email_send_rate_limit');
  });
}

export async function sign_in(backend: Backend, email: string, password: string) {
  const account = await backend.database.as_owner((tx) => find_account(tx, email));
  const is_right = await is_password(password, account?.password_hash ?? null);
  if (!account || !is_right) throw new AuthError('invalid_credentials');
  if (!account.email_confirmed_at) {
    await backend.database.as_owner((tx) => send_code_if_needed(backend, tx, account));
    throw new AuthError('email_not_confirmed');
  }
  return backend.database.as_owner((tx) => give_session(backend, tx, account.id));
}
