import { randomInt } from 'node:crypto';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { send_letter } from './mailbox.ts';

const TRIES = 5;

type StoredCode = { code_hash: string; is_usable: boolean; is_recent: boolean };

const hash_code = (backend: Backend, user_id: string, code: string) =>
  backend.secrets.sign('email-codes', `${user_id} ${code}`);

const read_code = (tx: Transaction, user_id: string) =>
  tx.row<StoredCode>(
    `select code_hash, tries < $2 and expires_at > now() as is_usable, created_at between now() - interval '1 minute' and now() as is_recent
     from auth.codes where user_id = $1`,
    [user_id, TRIES],
  );

/** Sends a new code, at most one a minute. Answers whether it did. A clock that was put back doesn't count as waiting. */
export async function send_code(backend: Backend, tx: Transaction, user: { id: string; email: string }) {
  if ((await read_code(tx, user.id))?.is_recent) return false;
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  await tx.run(
    `insert into auth.codes (user_id, code_hash, expires_at) values ($1, $2, now() + interval '15 minutes')
     on conflict (user_id) do update
       set code_hash = excluded.code_hash, expires_at = excluded.expires_at, tries = 0, created_at = now()`,
    [user.id, hash_code(backend, user.id, code)],
  );
  send_letter(backend, {
    to: user.email,
    subject: 'Votre code de confirmation zelu',
    text: 'Saisissez ce code dans zelu pour confirmer votre adresse. Il expire dans 15 minutes.',
    code,
  });
  return true;
}

/** For someone who is about to be asked for a code: the one sent before serves as long as it can. */
export async function send_code_if_needed(backend: Backend, tx: Transaction, user: { id: string; email: string }) {
  return (await read_code(tx, user.id))?.is_usable || (await send_code(backend, tx, user));
}

/** A right code works once; a wrong one counts against the five tries. */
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
