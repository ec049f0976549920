/*
 * Reads the cap on how many values of a vocabulary a record may carry, or counts the documents
 * that exceed it. Every projection goes through `require_cap`, so each is refused when no cap is
 * declared for the table concerned. The two counting projections always look at documents, one for
 * categories and the other for tags.
 */
import { CLASSIFICATION_LIMITS_CALL } from '#contract/classification/assignments.ts';
import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { find_declared_cap, read_cap } from '../../processing/classification/caps.ts';
import { VOCABULARIES } from '../../processing/classification/vocabularies.ts';

const DOCUMENTS = 'documents';

export const classification_limits = define_operation({
  ...CLASSIFICATION_LIMITS_CALL,
  rights: 'member',
  action: 'classification_limits_read',
}).run(async ({ request, tx }) => {
  switch (request.projection) {
    case 'limit':
      return require_cap(tx, request.table, request.vocabulary);
    case 'row_limit':
      return require_cap(tx, request.table_id, request.vocabulary);
    case 'excess':
      return count_documents_over(tx, 'categories');
    case 'excess_labels':
      return count_documents_over(tx, 'etiquettes');
  }
});

/**
 * Looks for the declaration first, because `read_cap` needs it to work out the number. Without one
 * the call fails rather than returning a default that could pass for a real cap.
 */
async function require_cap(tx: FirmTransaction, table: string, kind: ClassificationKind): Promise<number> {
  const declared = await find_declared_cap(tx, table, kind);
  if (declared) return read_cap(tx, table, kind, declared);
  throw refuse('22023', 'PLAFOND_NON_DECLARE : aucun plafond n’est déclaré pour cette table.');
}

/** Counts documents above their cap, which happens when the cap is lowered later. */
async function count_documents_over(tx: FirmTransaction, kind: ClassificationKind): Promise<number> {
  const cap = await require_cap(tx, DOCUMENTS, kind);
  // The comparison is strict: with a cap of 3, a document with three values is within it and one
  // with four is counted. The join then drops nodes that aren't live documents.
  const counted = await tx.row<{ total: number }>(
    `select count(*)::integer as total from (
       select noeud_id from ${VOCABULARIES[kind].assignments}
       where recu_id is null and noeud_id is not null group by noeud_id having count(*) > $1
     ) as full_record join documents on documents.id = noeud_id and deleted_at is null`,
    [cap],
  );
  return counted?.total ?? 0;
}
