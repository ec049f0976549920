import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire_tous } from '../../database/write.ts';
import { IS_PROTECTED, VOCABULARIES, type VocabularyValue } from './vocabularies.ts';

/** Priority when a record has both values: a person's choice, then a proposal, then a refusal. */
const WEIGHT = `case when recu_id is not null then 0 when ${IS_PROTECTED} then 2 else 1 end`;

/**
 * Replaces one value by another wherever it is assigned or refused. Returns how many assignments moved, and how many
 * the other value already had; refusals are not counted.
 */
export async function move_assignments(
  tx: FirmTransaction,
  kind: ClassificationKind,
  source_id: string,
  target: VocabularyValue,
) {
  const { assignments, value_id } = VOCABULARIES[kind];
  // Ranked with a window: joining the rows to themselves takes quadratic time when the planner expects few.
  const doubles = await tx.rows<{ both_assigned: boolean; is_source: boolean }>(
    `with ranked as materialized (
       select id, ${value_id} = $1 as is_source, bool_and(recu_id is null) over same_record as both_assigned,
         row_number() over (same_record order by ${WEIGHT} desc, ${value_id} = $1) as place
       from ${assignments} where ${value_id} in ($1, $2)
       window same_record as (partition by coalesce(noeud_id, ligne_id))
     )
     delete from ${assignments} using ranked where ${assignments}.id = ranked.id and place = 2
     returning both_assigned, is_source`,
    [source_id, target.id],
  );
  const moved = await tx.rows<{ id: string; is_assigned: boolean }>(
    `select id, recu_id is null as is_assigned from ${assignments} where ${value_id} = $1`,
    [source_id],
  );
  const ids = moved.map(({ id }) => id);
  await ecrire_tous(tx, assignments, ids, { [value_id]: target.id, libelle: target.label });
  const absorbed = doubles.filter(({ both_assigned }) => both_assigned);
  const replacing = absorbed.filter(({ is_source }) => !is_source).length;
  return { transferees: moved.filter(({ is_assigned }) => is_assigned).length - replacing, absorbees: absorbed.length };
}
