import { randomUUID } from 'node:crypto';
import { hash_password } from '../database/secrets.ts';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { find_account, with_password } from './check-password.ts';
import { has_code, is_too_soon, make_code, make_code_if_needed, send_code, use_code } from './codes.ts';
import { open_firm } from './firms.ts';
import { require_strong_password } from './password-rules.ts';
import { code_try, count_try, forget_tries, type PasswordTry, remember_caller } from './password-tries.ts';
import { issue_session } from './sessions.ts';

/** On a network only the first firm is opened by signing up; everybody else joins by invitation. */
async function is_sign_up_closed(backend: Backend, tx: Transaction): Promise<boolean> {
  return backend.network !== undefined && (await tx.row('select from companies limit 1')) !== undefined;
}

async function require_open_sign_up(backend: Backend, tx: Transaction): Promise<void> {
  if (await is_sign_up_closed(backend, tx)) throw new AuthError('signup_disabled');
}

export type SignUp = { email: string; password: string; firm_name: string };

/**
 * Keeps the account until its address is confirmed; signing up again before that replaces it (see `confirm_address`).
 * For an address that has an account the response is the same, and the e-mail says so to its owner.
 */
export async function sign_up(backend: Backend, { email, password, firm_name }: SignUp) {
  require_strong_password(password);
  // Also before hashing, which is slow on purpose: a closed server must not do it for anybody who asks.
  if (backend.network) await backend.database.as_owner((tx) => require_open_sign_up(backend, tx));
  const password_hash = await hash_password(password);
  const new_code = await backend.database.as_owner(async (tx) => {
    await require_open_sign_up(backend, tx);
    const known = await find_account(tx, email);
    if (known?.email_confirmed_at) return make_code_if_needed(backend, tx, known);
    const stored = await tx.one<{ id: string; email: string }>(
      `insert into auth.users (email, password_hash, user_metadata) values ($1, $2, $3)
       on conflict (lower(email)) do update
         set password_hash = excluded.password_hash, user_metadata = excluded.user_metadata, signed_up_again = true
       returning id, email`,
      [email, password_hash, { firm_name }],
    );
    return make_code_if_needed(backend, tx, stored);
  });
  if (new_code) await send_code(backend, new_code);
  const created_at = new Date().toISOString();
  return { id: randomUUID(), aud: 'authenticated', email, created_at, app_metadata: {}, user_metadata: { firm_name } };
}

/** The code, and what its holder typed on the card before. */
export type Confirmation = { code: string; password?: string; firm_name?: string };

/**
 * Confirms the address, opens the firm and signs in, in one transaction. Anybody can sign up with any address, and
 * only the code proves who owns it: the password that comes with the code is the one that counts. Without one, the
 * stored password is kept only if there was a single sign-up.
 */
export async function confirm_address(
  backend: Backend,
  attempt: PasswordTry,
  { code, password, firm_name }: Confirmation,
) {
  if (password !== undefined) require_strong_password(password);
  // A code has five tries, but a caller could sign up with any number of addresses until one guess is right.
  await backend.database.as_owner((tx) => count_try(tx, code_try(attempt)));
  const password_hash = password === undefined ? null : await hash_password(password);
  const session = await backend.database.as_owner(async (tx) => {
    await require_open_sign_up(backend, tx);
    const account = await find_account(tx, attempt.email);
    // The code first, so that the tries of an address that has an account end like those of any other.
    if (!account || !(await use_code(backend, tx, account.id, code)) || account.email_confirmed_at) return undefined;
    const name = firm_name ?? account.firm_name ?? account.email;
    await tx.run(
      `update auth.users set email_confirmed_at = now(), user_metadata = $3,
         password_hash = coalesce($2, case when not signed_up_again then password_hash end)
       where id = $1`,
      [account.id, password_hash, { firm_name: name }],
    );
    await open_firm(tx, name, account.id);
    await forget_tries(tx, code_try(attempt));
    await remember_caller(tx, attempt);
    return issue_session(backend, tx, account.id);
  });
  if (!session) throw new AuthError('otp_expired');
  return session;
}

/** Succeeds silently for an address that nobody signed up with, so that it reveals no accounts. */
export async function resend_code(backend: Backend, email: string): Promise<void> {
  const new_code = await backend.database.as_owner(async (tx) => {
    await require_open_sign_up(backend, tx);
    const account = await find_account(tx, email);
    if (!account || (account.email_confirmed_at && !(await has_code(tx, account)))) return undefined;
    return make_code(backend, tx, account);
  });
  if (new_code) await send_code(backend, new_code);
}

export function sign_in(backend: Backend, attempt: PasswordTry, password: string) {
  return with_password(backend, attempt, password, async (checked) => {
    const { session, new_code } = await backend.database.as_owner(async (tx) => {
      // The password may have been replaced while it was being checked.
      const account = await find_account(tx, attempt.email);
      if (!account || account.password_hash !== checked.password_hash) throw new AuthError('invalid_credentials');
      await forget_tries(tx, attempt);
      if (account.email_confirmed_at) {
        await remember_caller(tx, attempt);
        return { session: await issue_session(backend, tx, account.id) };
      }
      // An account that can never be confirmed is treated as missing.
      if (await is_sign_up_closed(backend, tx)) throw new AuthError('invalid_credentials');
      const is_waiting = await is_too_soon(tx, account);
      return { new_code: is_waiting ? undefined : await make_code_if_needed(backend, tx, account) };
    });
    if (new_code) await send_code(backend, new_code);
    if (!session) throw new AuthError('email_not_confirmed');
    return session;
  });
}
