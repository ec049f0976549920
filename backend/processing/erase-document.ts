import type { FirmTransaction } from '../database/transaction.ts';

/** Takes the documents out of every search. */
export async function delete_passages(tx: FirmTransaction, document_ids: string[]): Promise<void> {
  await tx.run(
    `with passage as (delete from documents_chunks where document_id = any ($1) returning id)
     delete from cell_value_provenance where row_id = any (array(select id from passage))`,
    [document_ids],
  );
}

/**
 * Deletes a document with all that holds any of its content, except its stored file. Versions, node, relations and
 * classification follow by their keys. Its runs stay, without a word of it, since costs refer to them.
 */
export async function erase_document(tx: FirmTransaction, document_id: string): Promise<void> {
  await delete_passages(tx, [document_id]);
  await tx.run(
    `delete from cell_value_provenance where row_id = any (array(
       select $1::uuid
       union all select id from classement_categories where noeud_id = $1
       union all select id from classement_etiquettes where noeud_id = $1))`,
    [document_id],
  );
  await tx.run(`update process_runs set record_label = null, metrics = '{}', plan = '{}' where row_id = $1`, [
    document_id,
  ]);
  await tx.run('delete from documents where id = $1', [document_id]);
}
