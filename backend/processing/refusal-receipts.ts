import type { FirmTransaction } from '../database/transaction.ts';
import { ecrire_tous } from '../database/write.ts';
import { refuse } from '../http/refusals.ts';

const UNDO_SECONDS = 12;

type Domain = 'relations' | 'classification';

/** A refused row stays in its table with the id of such a receipt: hidden, and never proposed again. */
export async function make_receipt(tx: FirmTransaction, domain: Domain): Promise<string> {
  const { company_id, user_id, channel } = tx.identity;
  if (channel === 'mcp') throw refuse('forbidden', 'Seule une personne peut refuser une proposition.');
  const receipt = await tx.one<{ id: string }>(
    `insert into recus_refus (company_id, user_id, domaine, expires_at)
     values ($1, $2, $3, now() + make_interval(secs => $4)) returning id`,
    [company_id, user_id, domain, UNDO_SECONDS],
  );
  return receipt.id;
}

/** Restores what was refused under a receipt. Only its author can, and only for a few seconds. */
export async function undo_refusal(tx: FirmTransaction, recu_id: string) {
  const receipt = await tx.row<{ domaine: Domain; is_late: boolean; is_undone: boolean }>(
    'select domaine, expires_at < now() as is_late, annule_le is not null as is_undone from recus_refus where id = $1',
    [recu_id],
  );
  if (!receipt) throw refuse('not_found', 'Ce refus n’existe pas, ou une autre personne l’a décidé.');
  if (receipt.is_undone) throw refuse('refus_metier', 'Ce refus est déjà annulé.');
  if (receipt.is_late) throw refuse('refus_metier', 'Ce refus ne peut plus être annulé : le délai est passé.');

  const restaurees = await RESTORE[receipt.domaine](tx, recu_id);
  if (restaurees === 0) throw refuse('not_found', 'Ce qui avait été refusé n’existe plus.');
  await tx.run('update recus_refus set annule_le = now() where id = $1', [recu_id]);
  return { domain: receipt.domaine, restaurees };
}

const RESTORE: Record<Domain, (tx: FirmTransaction, recu_id: string) => Promise<number>> = {
  relations: (tx, recu_id) => tx.run('update relations set recu_id = null where recu_id = $1', [recu_id]),
  async classification(tx, recu_id) {
    let restored = 0;
    for (const table of ['classement_categories', 'classement_etiquettes'] as const) {
      const rows = await tx.rows<{ id: string }>(`select id from ${table} where recu_id = $1`, [recu_id]);
      const ids = rows.map(({ id }) => id);
      restored += (await ecrire_tous(tx, table, ids, { recu_id: null })).length;
    }
    return restored;
  },
};
