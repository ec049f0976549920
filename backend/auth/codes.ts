import { randomInt } from 'node:crypto';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { AuthError } from './auth-error.ts';
import { LIFETIMES } from './lifetimes.ts';
import type { NewEmail } from './mailbox.ts';
import { send_email } from './send-email.ts';

const TRIES = 5;

type StoredCode = { code_hash: string; is_usable: boolean; is_recent: boolean };

const hash_code = (backend: Backend, user_id: string, code: string) =>
  backend.secrets.sign('email-codes', `${user_id} ${code}`);

/** Not "until `now()`": that is when this transaction began, and it may have waited for one that began later. */
const read_code = (tx: Transaction, user_id: string) =>
  tx.row<StoredCode>(
    `select code_hash, tries < $2 and expires_at > now() as is_usable,
       created_at between now() - interval '1 minute' and clock_timestamp() as is_recent
     from auth.codes where user_id = $1`,
    [user_id, TRIES],
  );

type User = { id: string; email: string; email_confirmed_at?: string | null };

/** A code that is stored, and still has to be sent with `send_code`. */
export type NewCode = { user: User; code: string };

/** Stores a new code, at most one a minute; otherwise throws. A clock that was put back doesn't count as waiting. */
export async function make_code(backend: Backend, tx: Transaction, user: User): Promise<NewCode> {
  if (await is_too_soon(tx, user)) throw new AuthError('over_email_send_rate_limit');
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  await tx.run(
    `insert into auth.codes (user_id, code_hash, expires_at) values ($1, $2, now() + make_interval(mins => $3))
     on conflict (user_id) do update
       set code_hash = excluded.code_hash, expires_at = excluded.expires_at, tries = 0, created_at = now()`,
    [user.id, hash_code(backend, user.id, code), LIFETIMES.code_minutes],
  );
  return { user, code };
}

/** Like `make_code`, but returns undefined while the code sent before is still valid. */
export async function make_code_if_needed(backend: Backend, tx: Transaction, user: User) {
  return (await read_code(tx, user.id))?.is_usable ? undefined : make_code(backend, tx, user);
}

/** Sends a code once it is committed. If it can't be sent, throws and deletes it, so that the next try makes another. */
export async function send_code(backend: Backend, { user, code }: NewCode): Promise<void> {
  const email = user.email_confirmed_at ? known_account_email(user) : code_email(user, code);
  if ((await send_email(backend, email)) !== 'failed') return;
  await backend.database.as_owner((tx) =>
    tx.run('delete from auth.codes where user_id = $1 and code_hash = $2', [
      user.id,
      hash_code(backend, user.id, code),
    ]),
  );
  throw new AuthError('email_not_sent');
}

const code_email = ({ email }: User, code: string): NewEmail => ({
  to: email,
  subject: 'Votre code de confirmation zelu',
  text: `Saisissez ce code dans zelu pour confirmer votre adresse. Il expire dans ${LIFETIMES.code_minutes} minutes.`,
  code,
});

/** Goes out in place of a code when somebody signs up with the address of an account. */
const known_account_email = ({ email }: User): NewEmail => ({
  to: email,
  subject: 'Vous avez déjà un compte zelu',
  text: 'Quelqu’un a voulu créer un compte avec votre adresse. Elle en a déjà un : connectez-vous avec son mot de passe. Si vous l’avez oublié, demandez un lien à l’administrateur de votre cabinet.',
});

/** A correct code works once; a wrong one counts towards the limit of five attempts. */
export async function use_code(backend: Backend, tx: Transaction, user_id: string, code: string): Promise<boolean> {
  const stored = await read_code(tx, user_id);
  if (!stored?.is_usable) return false;
  if (!backend.secrets.verify('email-codes', `${user_id} ${code}`, stored.code_hash)) {
    await tx.run('update auth.codes set tries = tries + 1 where user_id = $1', [user_id]);
    return false;
  }
  await tx.run('delete from auth.codes where user_id = $1', [user_id]);
  return true;
}

export const has_code = async (tx: Transaction, user: User) => (await read_code(tx, user.id)) !== undefined;

/** Whether `make_code` would throw. */
export const is_too_soon = async (tx: Transaction, user: User) => (await read_code(tx, user.id))?.is_recent === true;
