/*
 * Lists the names of a record and lets members add, propose, edit, end, approve or reject them.
 * Additions and proposals share one path that copes with repeated sending and with names already
 * known. The other actions first load the stored name, refuse the official one, and mostly compare
 * it with what the user saw before writing. Names are unique within a record by kind, text without
 * regard to case, and end of validity.
 */
import {
  NAME_VARIANT_LIST_CALL,
  NAME_VARIANT_MANAGE_CALL,
  NAME_VARIANT_PROPOSE_CALL,
  type NameVariant,
  type NameVariantProposeRequest,
} from '#contract/directory/natures-and-labels.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { TODAY } from '../../database/today.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { changed_since_made, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_value } from '../../http/replaced-value.ts';

const VARIANTS_MAX = 200;

export const list_names = define_operation({
  ...NAME_VARIANT_LIST_CALL,
  rights: 'member',
  action: 'directory.name_variant_list',
}).run(async ({ request: { node_id }, tx }) => {
  // False sorts before true, so official names come first, then, within each group, names still
  // valid before ended ones.
  const rows = await tx.rows<NameVariant>(
    `select id, noeud_id as node_id, variant, kind, language, script, provenance, status, source, valid_from, valid_to
     from noeuds_noms where noeud_id = $1
     order by kind <> 'official', valid_to is not null, variant, id limit $2`,
    [node_id, VARIANTS_MAX + 1],
  );
  // The extra row, the 201st, only tells that the list was cut.
  return { variants: rows.slice(0, VARIANTS_MAX), truncated: rows.length > VARIANTS_MAX };
});

export const manage_name = define_operation({
  ...NAME_VARIANT_MANAGE_CALL,
  rights: 'member',
  action: 'directory.name_variant_propose',
}).run(async ({ request, identity, headers, tx }) => {
  const { action, node_id, variant_id } = request;
  await check_node(tx, node_id);
  // These two actions need no stored name, so they finish before the lookup below.
  if (action === 'add' || action === 'propose') {
    if (!request.variant || !request.kind) throw refuse('invalid_input', 'Un nom et sa sorte sont nécessaires.');
    const name = { ...request, variant: request.variant, kind: request.kind };
    const id = creation_id({ identity, headers });
    // The chosen action alone sets the status here; everything after it is common.
    return { id: await add_name(tx, id, name, action === 'add' ? 'approved' : 'proposed') };
  }

  // Matching the record as well keeps a variant id of another record from being changed through
  // this one.
  const stored = await tx.row<Omit<NameVariant, 'id' | 'node_id' | 'provenance'>>(
    'select variant, kind, language, script, status, source, valid_from, valid_to from noeuds_noms where id = $1 and noeud_id = $2',
    [variant_id, node_id],
  );
  if (!stored || variant_id === null) throw refuse('not_found', 'Ce nom n’existe plus.');
  // Status and source stay out of the comparison, so an approval made meanwhile does not block an
  // edit of the same text.
  const { status: _status, source: _source, ...replaced } = stored;
  if (stored.kind === 'official') throw refuse('forbidden', 'Le nom officiel ne se modifie pas ici.');

  switch (action) {
    case 'update':
      // Names from other sources can be approved or rejected here, but not edited or stopped.
      if (stored.source !== 'manual') throw refuse('forbidden', 'Seul un nom saisi à la main peut être modifié.');
      await check_replaced_value(headers, replaced);
      // Only the text and the kind fall back to the stored ones; language, script and dates are
      // written as the request has them.
      await update_name(tx, variant_id, {
        ...request,
        variant: request.variant ?? stored.variant,
        kind: request.kind ?? stored.kind,
      });
      break;
    case 'stop':
      if (stored.source !== 'manual') throw refuse('forbidden', 'Seul un nom saisi à la main peut être arrêté.');
      // An end date already set is kept, so stopping twice changes nothing.
      await tx.run(`update noeuds_noms set valid_to = coalesce(valid_to, ${TODAY}) where id = $1`, [variant_id]);
      break;
    case 'approve':
      await check_replaced_value(headers, replaced);
      await tx.run(`update noeuds_noms set status = 'approved' where id = $1`, [variant_id]);
      break;
    case 'reject':
      // An approved name cannot be rejected, because rejection deletes the row.
      if (stored.status === 'approved') throw refuse('refus_metier', 'Ce nom est déjà approuvé.');
      await check_replaced_value(headers, replaced);
      await tx.run('delete from noeuds_noms where id = $1', [variant_id]);
      break;
  }
  return { id: variant_id };
});

/** External assistants may only propose a name. */
export const propose_name = define_operation({
  ...NAME_VARIANT_PROPOSE_CALL,
  rights: 'member',
  action: 'directory.name_variant_propose',
}).run(async ({ request, identity, headers, tx }) => {
  await check_node(tx, request.node_id);
  // The status is fixed here rather than read from the request, which is what limits this
  // operation to proposals.
  return { id: await add_name(tx, creation_id({ identity, headers }), request, 'proposed') };
});

/**
 * Refuses a record in the bin just like an absent one.
 */
async function check_node(tx: FirmTransaction, id: string): Promise<void> {
  const node = await tx.row('select from noeuds where id = $1 and deleted_at is null', [id]);
  if (!node) throw refuse('not_found', 'Cette fiche n’existe plus.');
}

type NewName = NameVariantProposeRequest;

/** The same name of the same kind is kept once. */
const find_name = (tx: FirmTransaction, { node_id, kind, variant, valid_to }: NewName, besides: string | null = null) =>
  tx.row<{ id: string }>(
    `select id from noeuds_noms
     where noeud_id = $1 and kind = $2 and lower(variant) = lower($3) and valid_to is not distinct from $4
       and id is distinct from $5`,
    [node_id, kind, variant, valid_to, besides],
  );

/** Returns the name's id, which is the given one for a new name. */
async function add_name(
  tx: FirmTransaction,
  id: string,
  name: NewName,
  status: NameVariant['status'],
): Promise<string> {
  // Must precede the deletion and the search, so that an invalid period is refused before anything
  // is touched.
  check_period(name);
  // A form that is sent again, with another text maybe, replaces the name that its first attempt made.
  await tx.run('delete from noeuds_noms where id = $1 and updated_at = created_at', [id]);
  // Searched after the deletion, or the first attempt would be found as its own duplicate. 'Le
  // Port' and 'LE PORT', of one kind and both without an end, are the same name; a different start
  // does not separate them.
  const known = await find_name(tx, name);
  if (known) {
    // Adding a name that was only proposed approves it, while proposing an approved name leaves
    // its status alone. The other fields of the known name are not updated.
    if (status === 'approved') await tx.run('update noeuds_noms set status = $2 where id = $1', [known.id, status]);
    return known.id;
  }
  // A row that still has this id escaped the deletion because it was changed after its creation,
  // so it must not be overwritten.
  if (await tx.row('select from noeuds_noms where id = $1', [id])) throw changed_since_made();
  const { node_id, variant, kind, language, script, valid_from, valid_to } = name;
  // The normalised text is stored beside the name; whoever changes one must change the other, as
  // update_name does. The channel decides the provenance.
  await tx.insert('noeuds_noms', {
    id,
    noeud_id: node_id,
    variant,
    variant_norm: normalised_text(variant),
    kind,
    language,
    script,
    valid_from,
    valid_to,
    provenance: tx.identity.channel === 'mcp' ? 'inferred' : 'manual',
    status,
  });
  return id;
}

async function update_name(tx: FirmTransaction, id: string, name: NewName) {
  check_period(name);
  // The name's own id is left out of the search, or changing only its language would clash with
  // itself.
  if (await find_name(tx, name, id)) throw refuse('refus_metier', 'Cette fiche porte déjà ce nom.');
  const { variant, kind, language, script, valid_from, valid_to } = name;
  await tx.run(
    `update noeuds_noms set variant = $2, variant_norm = $3, kind = $4, language = $5, script = $6, valid_from = $7,
       valid_to = $8 where id = $1`,
    [id, variant, normalised_text(variant), kind, language, script, valid_from, valid_to],
  );
}

function check_period({ valid_from, valid_to }: Pick<NewName, 'valid_from' | 'valid_to'>) {
  // An open start or end passes, and so does a period that starts and ends on the same day.
  if (valid_from !== null && valid_to !== null && valid_to < valid_from) {
    throw refuse('refus_metier', 'La fin de validité précède son début.');
  }
}
