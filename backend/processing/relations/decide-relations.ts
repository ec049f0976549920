import type { RelationApproveResponse, RelationRefuseResponse } from '#contract/directory/relation-writes.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { make_receipt } from '../refusal-receipts.ts';

/** Approves the proposed relations among these. */
export async function approve_relations(tx: FirmTransaction, ids: readonly string[]): Promise<RelationApproveResponse> {
  const before = await count_visible(tx, ids);
  const approuvees = await tx.run(
    `update relations set status = 'approved', approved_by = $2, approved_at = now()
     where id = any ($1) and status = 'proposed' and recu_id is null and date_fin is null`,
    [ids, tx.identity.user_id],
  );
  return { approuvees, ...before };
}

/** Refuses the proposed relations among these; approved ones stay. */
export async function refuse_relations(tx: FirmTransaction, ids: readonly string[]): Promise<RelationRefuseResponse> {
  const before = await count_visible(tx, ids);
  const recu_id = await make_receipt(tx, 'relations');
  const refusees = await tx.run(
    `update relations set recu_id = $2
     where id = any ($1) and status = 'proposed' and recu_id is null and date_fin is null`,
    [ids, recu_id],
  );
  return { refusees, ...before, recu_id };
}

async function count_visible(tx: FirmTransaction, ids: readonly string[]) {
  const counted = await tx.row<{ approved: number; found: number }>(
    `select (count(*) filter (where status = 'approved'))::integer as approved, count(*)::integer as found
     from relations where id = any ($1) and recu_id is null and date_fin is null`,
    [ids],
  );
  const { approved = 0, found = 0 } = counted ?? {};
  return { deja_approuvees: approved, introuvables: ids.length - found };
}
