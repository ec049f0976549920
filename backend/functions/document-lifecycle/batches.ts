import { setImmediate as next_turn } from 'node:timers/promises';
import { LOT_CANCEL_CALL, LOT_RESTORE_CALL } from '#contract/documents/versions-and-lots.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { open_run } from '../../processing/runs.ts';
import { type LifecycleState, move_to_trash, STATE_COLUMNS, take_from_trash } from './trash.ts';

const CANCEL = 'annuler_lot_import';
const RESTORE = 'restaurer_lot_import';
/** A batch may hold thousands of documents, and others wait for each transaction. */
const DOCUMENTS_AT_ONCE = 25;

const unknown_batch = () => refuse('not_found', 'Ce lot d’import est introuvable dans votre cabinet.');

/**
 * Moves the batch's documents to the trash, then closes it to further deposits. One whose cancellation was interrupted
 * is therefore still open, and can be cancelled again.
 */
export const cancel_batch = define_operation({
  ...LOT_CANCEL_CALL,
  rights: 'member',
  action: CANCEL,
}).in_steps(async ({ request: { lot_id }, transact }) => {
  await transact(async (tx) => {
    if (!(await tx.row('select from documents_lots where id = $1', [lot_id]))) throw unknown_batch();
    await journaliser(tx, CANCEL, { lot_id }, { id: tx.audit_id });
  });
  for (let documents = 0; ; ) {
    await next_turn();
    const { moved, annule_le } = await transact((tx) => cancel_some(tx, lot_id));
    documents += moved;
    if (annule_le) return { lot_id, documents, annule_le };
  }
});

/** The batch is closed in the same transaction as its last documents, so that none can arrive in between. */
async function cancel_some(tx: FirmTransaction, lot_id: string): Promise<{ moved: number; annule_le?: string }> {
  const active = await tx.rows<{ id: string }>(
    `select id from documents where lot_id = $1 and deleted_at is null limit ${DOCUMENTS_AT_ONCE}`,
    [lot_id],
  );
  await move_to_trash(
    tx,
    active.map(({ id }) => id),
    { annulation_lot: true },
  );
  if (active.length === DOCUMENTS_AT_ONCE) return { moved: active.length };
  const { annule_le } = await tx.one<{ annule_le: string }>(
    `update documents_lots set annule_le = coalesce(annule_le, now()), annule_par = coalesce(annule_par, $2)
     where id = $1 returning annule_le`,
    [lot_id, tx.identity.user_id],
  );
  return { moved: active.length, annule_le };
}

/** Brings back what the cancellation moved, and nothing else. The batch stays cancelled until all of that is back. */
export const restore_batch = define_operation({
  ...LOT_RESTORE_CALL,
  rights: 'member',
  action: RESTORE,
}).in_steps(async ({ request: { lot_id }, transact }) => {
  const moved = await transact(async (tx) => {
    if (!(await tx.row('select from documents_lots where id = $1', [lot_id]))) throw unknown_batch();
    await journaliser(tx, RESTORE, { lot_id }, { id: tx.audit_id });
    return tx.rows<{ id: string }>(
      'select id from documents where lot_id = $1 and annulation_lot order by created_at',
      [lot_id],
    );
  });
  let restaures = 0;
  for (let start = 0; start < moved.length; start += DOCUMENTS_AT_ONCE) {
    const ids = moved.slice(start, start + DOCUMENTS_AT_ONCE).map(({ id }) => id);
    await next_turn();
    restaures += await transact((tx) => restore_some(tx, ids));
  }
  return transact(async (tx) => {
    const counts = await tx.one<{ echecs: number; documents_actifs: number }>(
      `select (count(*) filter (where annulation_lot))::integer as echecs,
         (count(*) filter (where deleted_at is null))::integer as documents_actifs
       from documents where lot_id = $1`,
      [lot_id],
    );
    const cloture = counts.echecs === 0;
    if (cloture) await tx.run('update documents_lots set annule_le = null, annule_par = null where id = $1', [lot_id]);
    return { lot_id, restaures, ...counts, cloture };
  });
});

/** A reserved upload whose file never arrived is restored as failed, so that the batch can close. */
async function restore_some(tx: FirmTransaction, ids: string[]): Promise<number> {
  const documents = await tx.rows<LifecycleState>(
    `select ${STATE_COLUMNS} from documents where id = any ($1) and annulation_lot`,
    [ids],
  );
  let restored = 0;
  for (const document of documents) {
    if (!(await take_from_trash(tx, document))) continue;
    if (document.has_text) await open_run(tx, document.id, { reread_file: document.reread_file });
    restored += 1;
  }
  return restored;
}
