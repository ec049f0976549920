import { REVEAL_SENSITIVE_CALL } from '#contract/directory/entity-records.ts';
import type { Secrets } from '../../database/secrets.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { sensitive_row_id } from './node-rows.ts';

const REVEAL = 'entites.reveler_sensible';

/** Decrypts one sensitive value. Each call writes an audit log line in the same transaction. */
export const reveal_sensitive = define_operation({
  ...REVEAL_SENSITIVE_CALL,
  rights: 'member',
}).run(async ({ request: { noeud_id, attribut_code, ligne_id }, backend, tx }) => {
  await journaliser(tx, REVEAL, { noeud_id, attribut_code, ligne_id }, { lecture: true });
  if (ligne_id !== undefined) return { forme: 'occurrence', valeur: await sensitive_cells(tx, ligne_id) };
  const valeur = await read_encrypted(tx, backend.secrets, noeud_id ?? '', attribut_code ?? '');
  // The page cannot tell an empty attribute from a filled one, so asking for an empty one is no error.
  if (valeur === null && !(await tx.row('select id from noeuds where id = $1 and deleted_at is null', [noeud_id]))) {
    throw refuse('not_found', 'Aucune valeur n’est enregistrée pour cet attribut.');
  }
  return { forme: 'attribut', valeur };
});

/** Null when the record has no such value. */
export async function read_encrypted(tx: FirmTransaction, secrets: Secrets, noeud_id: string, code: string) {
  const sealed = await tx.row<{ valeur_chiffree: string }>(
    `select valeur_chiffree from noeuds_sensibles join noeuds on noeuds.id = noeud_id
     where noeud_id = $1 and attribut_code = $2 and deleted_at is null`,
    [noeud_id, code],
  );
  return sealed ? JSON.parse(secrets.decrypt(sealed.valeur_chiffree, sensitive_row_id(noeud_id, code))) : null;
}

/** The values of the sensitive columns of a row in one of the firm's own tables. */
async function sensitive_cells(tx: FirmTransaction, row_id: string): Promise<Record<string, never>> {
  const row = await tx.row<{ cells: Record<string, never> | null }>(
    `select (
       select jsonb_object_agg(code, payload -> code)
       from table_columns join types_attributs on types_attributs.id = attribute_id
       where table_columns.table_id = table_rows.table_id and sensible and payload ? code
     ) as cells
     from table_rows where id = $1 and deleted_at is null`,
    [row_id],
  );
  if (!row?.cells) throw refuse('not_found', 'Cette ligne n’a pas de valeur sensible.');
  return row.cells;
}
