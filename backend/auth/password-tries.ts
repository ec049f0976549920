import type { Transaction } from '../database/transaction.ts';
import { AuthError } from './auth-error.ts';

/** A wrong password counts for this long. Refused tries don't count, so no wait is longer. */
const WINDOW_MINUTES = 5;
/** How long an address from which somebody was signed in is remembered for that account. */
const KNOWN_CALLER_DAYS = 30;

/** The most wrong passwords within the window. */
export const TRIES_MAX = {
  /** From one caller for one account. */
  pair: 10,
  /** From one caller for all accounts; a whole office may share one address. */
  caller: 50,
  /** For one account from all callers. It spares known callers, or strangers could lock the owner out. */
  account: 30,
};

export type PasswordTry = { email: string; caller: string };

type Counts = typeof TRIES_MAX & { is_known: boolean };

/**
 * Counts a try as wrong before its password is checked, so that simultaneous tries can't pass the limit together.
 * Throws when a limit is reached. Unknown addresses count alike: the response doesn't tell who has an account.
 */
export async function count_try(tx: Transaction, { email, caller }: PasswordTry): Promise<void> {
  // Tries dated in the future are left by a clock that was put back.
  await tx.run(
    `delete from auth.password_tries
     where not is_right and tried_at not between clock_timestamp() - make_interval(mins => $1) and clock_timestamp()
       or tried_at < clock_timestamp() - make_interval(days => $2)`,
    [WINDOW_MINUTES, KNOWN_CALLER_DAYS],
  );
  const counts = await tx.row<Counts>(
    `select count(*) filter (where not is_right and email = $1 and caller = $2) as pair,
       count(*) filter (where not is_right and caller = $2) as caller,
       count(*) filter (where not is_right and email = $1) as account,
       count(*) filter (where is_right and email = $1 and caller = $2) > 0 as is_known
     from auth.password_tries where email = $1 or caller = $2`,
    [email, caller],
  );
  if (counts && is_over_limit(counts)) throw new AuthError('over_request_rate_limit');
  await tx.run('insert into auth.password_tries (email, caller) values ($1, $2)', [email, caller]);
}

const is_over_limit = ({ pair, caller, account, is_known }: Counts) =>
  pair >= TRIES_MAX.pair || caller >= TRIES_MAX.caller || (account >= TRIES_MAX.account && !is_known);

/** Wrong confirmation codes are counted like wrong passwords, under a name that no address can have. */
export const code_try = ({ email, caller }: PasswordTry): PasswordTry => ({ email: `code ${email}`, caller });

/** Forgets this caller's wrong tries for the account. */
export async function forget_tries(tx: Transaction, { email, caller }: PasswordTry): Promise<void> {
  await tx.run('delete from auth.password_tries where email = $1 and caller = $2 and not is_right', [email, caller]);
}

/** Notes that the account's owner has been at this address: strangers' tries then don't lock it out. */
export async function remember_caller(tx: Transaction, { email, caller }: PasswordTry): Promise<void> {
  await tx.run('delete from auth.password_tries where email = $1 and caller = $2 and is_right', [email, caller]);
  await tx.run('insert into auth.password_tries (email, caller, is_right) values ($1, $2, true)', [email, caller]);
}
