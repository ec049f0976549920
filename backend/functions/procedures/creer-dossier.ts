/*
 * Creates a matter as a row in `noeuds`, in such a way that repeating the request does not make a
 * second one. The id comes from the identity and the headers, and it is used first to look for
 * another node with the same key, then to find a row left by an earlier attempt. Such a row is
 * rewritten if it still counts as the caller's own; otherwise the request is refused.
 */
import { MATTER_CREATE_PROCEDURE } from '#contract/documents/matters.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { ecrire, inserer } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { changed_since_made, creation_id } from '../../http/repeated-creation.ts';

/** Creates a matter: a graph node whose label is unique among matters, ignoring case and accents. */
export const creer_dossier = define_operation({
  ...MATTER_CREATE_PROCEDURE,
  rights: 'member',
  action: 'create_dossier',
}).run(async ({ request: { p_label: label }, identity, headers, tx }) => {
  const nature = await tx.row<{ id: string }>(
    `select id from types_entites where code = 'dossier' and company_id is null`,
  );
  const label_norm = normalised_text(label);
  // A label of which normalisation leaves nothing is its own key; otherwise all such labels would
  // collide on one empty key.
  const cle = label_norm || label;
  const id = creation_id({ identity, headers });
  // `id <> $3` leaves out the row of an earlier attempt, which would otherwise make a repeated
  // request conflict with itself.
  const taken = await tx.row('select from noeuds where type_id = $1 and cle = $2 and id <> $3', [nature?.id, cle, id]);
  if (taken) throw refuse('conflit_unicite', 'Un dossier porte déjà ce libellé.');

  // A row from an earlier attempt is still its own if it is not deleted and either has the
  // requested label or was never updated. A matter renamed since then fails both tests, so a late
  // repeat cannot undo the rename.
  const made = await tx.row<{ is_own: boolean }>(
    `select deleted_at is null and (label = $2 or updated_at = created_at) as is_own from noeuds where id = $1`,
    [id, label],
  );
  if (made && !made.is_own) throw changed_since_made();
  const names = { label, label_norm, cle };
  if (made) await ecrire(tx, 'noeuds', id, names);
  else await inserer(tx, 'noeuds', { id, type_id: nature?.id, ...names, created_by: identity.user_id });
  return [{ dossier_id: id, noeud_id: id }];
});
