import {
  ENTITY_IDENTIFIERS_CALL,
  ENTITY_OPEN_RECORD_CALL,
  type EntityIdentifiersResponse,
  IDENTIFIERS_MAX,
} from '#contract/directory/entity-records.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** Logs that a member opens a record; the page shows the record only after this call. */
export const open_record = define_operation({
  ...ENTITY_OPEN_RECORD_CALL,
  rights: 'member',
  action: 'annuaire.open_record',
}).run(async ({ request: { noeud_id, table_id }, tx }) => {
  const natures = MANIFEST_TABLES.find(({ id }) => id === table_id)?.natures ?? [];
  const record = await tx.row(
    `select from noeuds join types_entites as type on type.id = type_id
     where noeuds.id = $1 and type.code = any ($2) and deleted_at is null`,
    [noeud_id, natures],
  );
  if (!record) throw refuse('not_found', 'Cette fiche n’existe plus dans cette table.');
  return { opened: true };
});

export const read_identifiers = define_operation({
  ...ENTITY_IDENTIFIERS_CALL,
  rights: 'member',
  action: 'directory_identifiers_read',
}).run(({ request: { noeud_id }, tx }) =>
  tx.rows<EntityIdentifiersResponse[number]>(
    `select id, noeud_id, type_code, valeur, pays, date_debut, date_fin from noeuds_identifiants
     where noeud_id = $1 order by date_fin is not null, type_code, created_at, id limit $2`,
    [noeud_id, IDENTIFIERS_MAX + 1],
  ),
);
