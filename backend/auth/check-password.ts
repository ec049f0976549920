import { is_password } from '../database/secrets.ts';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { count_try, type PasswordTry } from './password-tries.ts';

export type Account = {
  id: string;
  email: string;
  password_hash: string | null;
  email_confirmed_at: string | null;
  firm_name: string | null;
};

export const find_account = (tx: Transaction, email: string) =>
  tx.row<Account>(
    `select id, email, password_hash, email_confirmed_at, user_metadata ->> 'firm_name' as firm_name
     from auth.users where lower(email) = $1`,
    [email],
  );

const last_checks = new Map<string, Promise<unknown>>();

/**
 * Checks a password, and then does `work`, which calls `forget_tries`. The checks of one account from one caller take
 * turns: each counts as wrong while it lasts, so simultaneous right ones would otherwise reach the limit.
 */
export function with_password<T>(
  backend: Backend,
  attempt: PasswordTry,
  password: string,
  work: (account: Account) => Promise<T>,
): Promise<T> {
  const key = `${attempt.email} ${attempt.caller}`;
  const check = (last_checks.get(key) ?? Promise.resolve()).then(async () => {
    const account = await backend.database.as_owner(async (tx) => {
      await count_try(tx, attempt);
      return find_account(tx, attempt.email);
    });
    const is_right = await is_password(password, account?.password_hash ?? null);
    if (!account || !is_right) throw new AuthError('invalid_credentials');
    return work(account);
  });
  const ended = check.then(
    () => undefined,
    () => undefined,
  );
  last_checks.set(key, ended);
  void ended.then(() => last_checks.get(key) === ended && last_checks.delete(key));
  return check;
}
