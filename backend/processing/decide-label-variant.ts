import type { FirmTransaction } from '../database/transaction.ts';

/** Approves or rejects a proposed variant of a label. Returns false if it was no longer pending. */
export async function decide_label_variant(tx: FirmTransaction, id: string, is_approved: boolean): Promise<boolean> {
  const decided = await tx.run(
    `update concept_labels set review_status = case when $2 then 'approved' else 'rejected' end, revision = revision + 1,
       approved_by = case when $2 then $3::uuid end, approved_at = case when $2 then now() end
     where id = $1 and review_status = 'proposed'`,
    [id, is_approved, tx.identity.user_id],
  );
  return decided > 0;
}
