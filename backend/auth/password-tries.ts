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
  /** From one caller for all accounts. */
  caller: 50,
  /** The same where members sign in: their whole office may share one address. */
  office: 500,
  /** For one account from all callers. */
  account: 30,
};

export type PasswordTry = { email: string; caller: string };

type Counts = Omit<typeof TRIES_MAX, 'office'> & { is_known: boolean; is_office: boolean };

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
       count(*) filter (where is_right and email = $1 and caller = $2) > 0 as is_known,
       count(*) filter (where is_right and caller = $2) > 0 as is_office
     from auth.password_tries where email = $1 or caller = $2`,
    [email, caller],
  );
  if (counts && is_over_limit(counts)) throw new AuthError('over_request_rate_limit');
  await tx.run('insert into auth.password_tries (email, caller) values ($1, $2)', [email, caller]);
}

/** What others have tried doesn't count against somebody who has signed in from here before. */
function is_over_limit({ pair, caller, account, is_known, is_office }: Counts): boolean {
  if (pair >= TRIES_MAX.pair) return true;
  return !is_known && (account >= TRIES_MAX.account || caller >= (is_office ? TRIES_MAX.office : TRIES_MAX.caller));
}

/** Wrong confirmation codes are counted like wrong passwords, but apart: under names that no address and caller have. */
export const code_try = ({ email, caller }: PasswordTry): PasswordTry => ({
  email: `code ${email}`,
  caller: `code ${caller}`,
});

/** Forgets this caller's wrong tries for the account. */
export async function forget_tries(tx: Transaction, { email, caller }: PasswordTry): Promise<void> {
  await tx.run('delete from auth.password_tries where email = $1 and caller = $2 and not is_right', [email, caller]);
}

/** Notes that the account's owner has been at this address: strangers' tries then don't lock it out. */
export async function remember_caller(tx: Transaction, { email, caller }: PasswordTry): Promise<void> {
  await tx.run('delete from auth.password_tries where email = $1 and caller = $2 and is_right', [email, caller]);
  await tx.run('insert into auth.password_tries (email, caller, is_right) values ($1, $2, true)', [email, caller]);
}
