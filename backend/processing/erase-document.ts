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
 * Deletes a document and everything that holds its content, except its stored file. Versions, node, relations and
 * classification follow by foreign key. Its runs are kept, emptied of its content, because costs refer to them.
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
  await erase_vocabulary(tx, document_id);
  await tx.run('delete from documents where id = $1', [document_id]);
}

/** The tags and aliases that a model drew from the document go with it, unless the firm has taken them up. */
async function erase_vocabulary(tx: FirmTransaction, document_id: string): Promise<void> {
  await tx.run(`delete from etiquettes_equivalences where document_id = $1 and statut <> 'approuvee'`, [document_id]);
  await tx.run(
    `update etiquettes_equivalences set justification = 'Proposée d’après un document supprimé depuis.', document_id = null
     where document_id = $1`,
    [document_id],
  );
  await tx.run(
    `delete from etiquettes
     where id = any (array(select etiquette_id from classement_etiquettes where noeud_id = $1)) and origine = 'automatique'
       and not exists (select from classement_etiquettes where etiquette_id = etiquettes.id and noeud_id is distinct from $1)
       and not exists (select from etiquettes_equivalences where etiquette_id = etiquettes.id)`,
    [document_id],
  );
}
