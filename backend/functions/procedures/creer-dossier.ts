import { MATTER_CREATE_PROCEDURE } from '#contract/documents/matters.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { inserer } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** Creates a matter: a graph node whose label is unique among matters, ignoring case and accents. */
export const creer_dossier = define_operation({
  ...MATTER_CREATE_PROCEDURE,
  rights: 'member',
  action: 'create_dossier',
}).run(async ({ request: { p_label: label }, identity, tx }) => {
  const nature = await tx.row<{ id: string }>(
    `select id from types_entites where code = 'dossier' and company_id is null`,
  );
  const label_norm = normalised_text(label);
  const cle = label_norm || label;
  const taken = await tx.row('select from noeuds where type_id = $1 and cle = $2', [nature?.id, cle]);
  if (taken) throw refuse('conflit_unicite', 'Un dossier porte déjà ce libellé.');

  const type_id = nature?.id;
  const id = await inserer(tx, 'noeuds', { type_id, label, label_norm, cle, created_by: identity.user_id });
  return [{ dossier_id: id, noeud_id: id }];
});
