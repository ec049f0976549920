/*
 * Sets the complete list of matters of a document, as a difference against the open relations.
 * After checking the document, the list that the caller believed to be current and the requested
 * ids, it ends the relations that are no longer wanted and then adds or approves the others. With
 * matters A and B stored and B and C requested, A ends, B stays as it is and C is inserted.
 */
import { SET_DOCUMENT_MATTERS_PROCEDURE } from '#contract/documents/matters.ts';
import { TODAY } from '../../database/today.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_value } from '../../http/replaced-value.ts';
import { require_resource } from '../../processing/classification/resources.ts';

const PIECE_OF_MATTER = `(select id from types_relations where code = 'piece_du_dossier' and company_id is null)`;

/** Replaces the matters that a document belongs to. Relations to removed matters end today. */
export const set_document_dossiers = define_operation({
  ...SET_DOCUMENT_MATTERS_PROCEDURE,
  rights: 'member',
  action: 'set_document_dossiers',
}).run(async ({ request: { p_document_id: document_id, p_dossier_ids }, identity, headers, tx }) => {
  await require_resource(tx, { document_id });
  const current = await tx.rows<{ id: string }>(
    'select dossier_id as id from documents_dossiers where document_id = $1',
    [document_id],
  );
  // Must come before the writes, which change the very list being compared. Sorting makes the
  // comparison independent of the order in which rows arrive.
  await check_replaced_value(headers, current.map(({ id }) => id).toSorted());
  // The count below needs distinct ids: the same UUID sent in upper and lower case would be two
  // ids for one row, and an existing matter would be reported as not found.
  const ids = [...new Set(p_dossier_ids.map((id) => id.toLowerCase()))];
  const matters = await tx.rows('select id from dossiers where id = any ($1)', [ids]);
  if (matters.length < ids.length) throw refuse('not_found', 'Ce dossier est introuvable dans votre cabinet.');

  // `<> all` holds for every row when the list is empty, so an empty request ends all the
  // relations this statement covers. Relations that carry a `recu_id` or are not approved are left
  // alone.
  await tx.run(
    `update relations set date_fin = ${TODAY}
     where source_id = $1 and type_id = ${PIECE_OF_MATTER} and date_fin is null and recu_id is null
       and status = 'approved' and target_id <> all ($2)`,
    [document_id, ids],
  );
  // The conflict rule looks at open relations only, so a matter removed earlier gets a new row and
  // the ended one stays as history. An open relation is updated only if it is unapproved or has a
  // `recu_id`; otherwise it keeps its first approver and date.
  await tx.run(
    `insert into relations as known
       (company_id, type_id, source_id, target_id, status, provenance, created_by, approved_by, approved_at)
     select $1, ${PIECE_OF_MATTER}, $2, matter, 'approved', 'manuelle', $4, $4, now() from unnest($3::uuid[]) as matter
     on conflict (company_id, source_id, type_id, target_id) where date_fin is null do update
       set status = 'approved', provenance = 'manuelle', approved_by = $4, approved_at = now(), recu_id = null
       where known.status <> 'approved' or known.recu_id is not null`,
    [identity.company_id, document_id, ids, identity.user_id],
  );
  return null;
});
