import { createHash, randomUUID } from 'node:crypto';
import { read_marks } from '#contract/kit/request-marks.ts';
import { type FirmTransaction, identifier } from '../database/transaction.ts';
import type { Call } from './operation.ts';
import { refuse } from './refusals.ts';

/**
 * The id of the row that a call creates. The same member sending the same key gets the same id, so a creation whose answer
 * was lost can be sent again: the operation finds the row, and writes only what the form says otherwise by now.
 */
export function creation_id({ identity, headers }: Pick<Call<unknown>, 'identity' | 'headers'>): string {
  const key = read_marks(headers).creation_key;
  if (!key) return randomUUID();
  const hash = createHash('sha256')
    .update(JSON.stringify([identity.company_id, identity.user_id, key]))
    .digest('hex');
  // Shaped like a random UUID, with its version and variant digits.
  return hash.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, '$1-$2-4$3-8$4-$5');
}

/**
 * The row that an earlier attempt of the same form has made, with the values that the form has by now. Undefined when there
 * is none yet. Refuses when somebody has worked on it since.
 */
export async function corrected_row<Row extends object = { id: string }>(
  tx: FirmTransaction,
  table: string,
  id: string,
  values: Record<string, unknown>,
  returning = 'id',
): Promise<Row | undefined> {
  const columns = Object.keys(values).map((column, index) => `${identifier(column)} = $${index + 2}`);
  // Its `created_at` moves on, so that only the work of others tells the two dates apart.
  const corrected = await tx.row<Row>(
    `update ${table} set ${columns.join(', ')}, created_at = now()
     where id = $1 and updated_at = created_at returning ${returning}`,
    [id, ...Object.values(values)],
  );
  if (!corrected && (await tx.row(`select from ${table} where id = $1`, [id]))) throw changed_since_made();
  return corrected;
}

/** For a form that is sent again after somebody has worked on what it had made: that work may not be replaced unseen. */
export const changed_since_made = () =>
  refuse(
    'content_conflict',
    'Un envoi précédent de ce formulaire avait abouti, et ce qu’il a créé a été modifié ou mis à la corbeille depuis. Fermez le formulaire pour le retrouver.',
  );
