import { setImmediate as next_turn } from 'node:timers/promises';
import type { FirmTransaction } from '../../database/transaction.ts';
import { end_reservation } from '../../processing/reservations.ts';
import type { Chore } from '../../processing/worker.ts';

/**
 * The page reports its open uploads every half minute: after three missed reports it is gone. One that was only cut off or
 * asleep goes on with its uploads, but no longer with a likely duplicate whose decision it had left to the user.
 */
const IS_ABANDONED = `etat = 'ouvert'
  and vu_le < now() - case when doublon is null then interval '2 minutes' else interval '25 minutes' end`;
const CLOSED_AT_ONCE = 50;

/** Fails the reserved uploads that are no longer reported, so that every batch ends. */
export const reservation_sweep: Chore = {
  name: 'closing abandoned uploads',
  every_ms: 30_000,
  async run({ database }, stopping) {
    const firms = await database.as_owner(async (tx) => {
      // Otherwise a clock that was set back would keep them open for just as long.
      await tx.run('update envois_reserves set vu_le = now() where vu_le > clock_timestamp()');
      return tx.rows<{ company_id: string }>(`select distinct company_id from envois_reserves where ${IS_ABANDONED}`);
    });
    for (const firm of firms) {
      while (!stopping.aborted && (await database.as_system(firm, close_some))) await next_turn();
    }
  },
};

/** Returns whether there may be more. */
async function close_some(tx: FirmTransaction): Promise<boolean> {
  const abandoned = await tx.rows<{ document_id: string }>(
    `select document_id from envois_reserves where ${IS_ABANDONED} limit ${CLOSED_AT_ONCE}`,
  );
  for (const { document_id } of abandoned) await end_reservation(tx, document_id, 'ENVOI_NON_ABOUTI');
  return abandoned.length === CLOSED_AT_ONCE;
}
