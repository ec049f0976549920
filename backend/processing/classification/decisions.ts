/*
 * Approves or refuses values that were proposed for a record. Both functions first read the rows
 * whose recu_id is null, meaning not yet refused, and leave protected ones unchanged. A refusal
 * fills recu_id instead of deleting the row, which lets add_values recognise the value later and
 * keep an automated author from adding it again.
 */
import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire, ecrire_tous } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { make_receipt } from '../refusal-receipts.ts';
import { IS_PROTECTED, VOCABULARIES } from './vocabularies.ts';

const gone = () => refuse('CLASSEMENT_ASSIGNATION_INTROUVABLE', 'Cette valeur a déjà été refusée ou retirée.');

type Decided = { noeud_id: string | null; ligne_id: string | null; valeur_id: string; est_protegee: boolean };

/** Protects a proposed value from later analyses. */
export async function approve_assignment(tx: FirmTransaction, kind: ClassificationKind, id: string) {
  const { assignments, value_id } = VOCABULARIES[kind];
  const found = await tx.row<Decided>(
    `select noeud_id, ligne_id, ${value_id} as valeur_id, ${IS_PROTECTED} as est_protegee
     from ${assignments} where id = $1 and recu_id is null`,
    [id],
  );
  if (!found) throw gone();
  // A value already protected is not written again, so an earlier approver and date are kept.
  if (!found.est_protegee) {
    const approuvee_le = new Date().toISOString();
    await ecrire(tx, assignments, id, { approbation: 'humaine', approuvee_par: tx.identity.user_id, approuvee_le });
  }
  return {
    resultat: found.est_protegee ? ('deja_protegee' as const) : ('approuvee' as const),
    noeud_id: found.noeud_id ?? undefined,
    ligne_id: found.ligne_id ?? undefined,
    valeur_id: found.valeur_id,
    classement: kind,
  };
}

/** Refuses proposed values; one that was approved meanwhile stays. */
export async function refuse_assignments(tx: FirmTransaction, kind: ClassificationKind, ids: readonly string[]) {
  const { assignments } = VOCABULARIES[kind];
  // Ids that were removed or already refused simply drop out here; the call fails only if none is
  // left.
  const found = await tx.rows<{ id: string; est_protegee: boolean }>(
    `select id, ${IS_PROTECTED} as est_protegee from ${assignments} where id = any ($1) and recu_id is null`,
    [ids],
  );
  if (found.length === 0) throw gone();
  // With three ids, one already refused, one approved and one pending, a single row is refused and
  // refusees is 1.
  const refused = found.filter(({ est_protegee }) => !est_protegee).map(({ id }) => id);
  if (refused.length === 0) {
    throw refuse('CLASSEMENT_CONFLIT_REESSAYER', 'Ces valeurs ont été approuvées entre-temps : relisez le classement.');
  }
  // Made after the checks, so a receipt always covers at least one value. All values refused in
  // this call share it.
  const recu_id = await make_receipt(tx, 'classification');
  await ecrire_tous(tx, assignments, refused, { recu_id });
  return { refusees: refused.length, recu_id };
}
