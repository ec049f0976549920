import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** A record that can have categories and tags. */
export type ClassifiedResource = {
  /** The column of the assignments that holds its id. */
  column: 'noeud_id' | 'ligne_id';
  id: string;
  /** The table whose caps apply; null for a nature that no table shows. */
  table: string | null;
};

export type ResourceIds = { document_id?: string; noeud_id?: string; ligne_id?: string };

/**
 * Finds the record that the request names. Throws for a trashed one, which must keep its values in case it is restored.
 */
export async function require_resource(tx: FirmTransaction, ids: ResourceIds): Promise<ClassifiedResource> {
  const { document_id, ligne_id } = ids;
  const noeud_id = document_id ?? ids.noeud_id;
  const found = noeud_id ? await find_node(tx, noeud_id) : await find_row(tx, ligne_id);
  if (!found || (document_id && found.nature !== 'document')) {
    throw refuse('not_found', document_id ? 'Ce document n’existe plus.' : 'Cette fiche n’existe plus.');
  }
  if (found.is_trashed) {
    throw refuse('RESSOURCE_EN_CORBEILLE', 'Cet élément est dans la corbeille : restaurez-le avant de le classer.');
  }
  if (found.nature === null) return { column: 'ligne_id', id: found.id, table: found.table_id };
  const table = MANIFEST_TABLES.find(({ natures }) => found.nature !== null && natures.includes(found.nature));
  return { column: 'noeud_id', id: found.id, table: table?.id ?? null };
}

type Found = { id: string; is_trashed: boolean; nature: string | null; table_id: string | null };

const find_node = (tx: FirmTransaction, id: string) =>
  tx.row<Found>(
    `select noeuds.id, deleted_at is not null as is_trashed, types_entites.code as nature, null as table_id
     from noeuds join types_entites on types_entites.id = type_id where noeuds.id = $1`,
    [id],
  );

const find_row = (tx: FirmTransaction, id: string | undefined) =>
  tx.row<Found>(
    `select table_rows.id, coalesce(table_rows.deleted_at, declared_tables.deleted_at) is not null as is_trashed,
       null as nature, table_id
     from table_rows join declared_tables on declared_tables.id = table_id where table_rows.id = $1`,
    [id],
  );
