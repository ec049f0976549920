import type { ImportLotDeclaration } from '#contract/documents/ingest.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** How a document came in. */
export const origin_columns = ({ identity }: FirmTransaction) => ({
  ingestion_origin: identity.channel === 'mcp' ? 'mcp' : 'app',
  ingestion_actor: identity.credential ?? identity.user_id,
});

export const cancelled_batch = () =>
  refuse('lot_annule', 'Ce lot d’import a été annulé : ouvrez un nouveau lot pour reprendre.');

/** A batch exists from its first document on. Refuses one that was cancelled. */
export async function open_batch(tx: FirmTransaction, { id, libelle, taille_annoncee }: ImportLotDeclaration) {
  const { company_id, user_id } = tx.identity;
  await tx.run(
    `insert into documents_lots (id, company_id, ouvert_le, ouvert_par, canal, libelle, taille_annoncee)
     values ($1, $2, now(), $3, $4, $5, $6) on conflict do nothing`,
    [id, company_id, user_id, origin_columns(tx).ingestion_origin, libelle ?? null, taille_annoncee ?? null],
  );
  // The client chooses the id, which may be that of another firm's batch.
  if (!(await check_batch(tx, id))) throw refuse('not_found', 'Ce lot d’import est introuvable dans votre cabinet.');
}

/** Refuses a batch that was cancelled. Returns whether it exists. */
export async function check_batch(tx: FirmTransaction, id: string): Promise<boolean> {
  const batch = await tx.row<{ annule_le: string | null }>('select annule_le from documents_lots where id = $1', [id]);
  if (batch?.annule_le) throw cancelled_batch();
  return batch !== undefined;
}
