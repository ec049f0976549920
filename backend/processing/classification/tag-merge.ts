import type { EquivalenceOutcome, MergeBlocker, MergePreview } from '#contract/classification/tag-merges.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { move_assignments } from './move-assignments.ts';
import { IS_PROTECTED } from './vocabularies.ts';

type Tag = MergePreview['source'] & { label_norm: string; forme: string };

export const tag_gone = () => refuse('ETIQUETTE_INTROUVABLE', 'L’une des deux Étiquettes n’existe plus dans ce cabinet.');

/** What merging the source into the target would do, with a fingerprint of all that this depends on. */
export async function preview_merge(tx: FirmTransaction, source_id: string, target_id: string): Promise<MergePreview> {
  const tags = await tx.rows<Tag>(
    `select id, label, label_norm, forme, origine,
       count(classement.id)::integer as usages,
       (count(*) filter (where classement.id is not null and ${IS_PROTECTED}))::integer as usages_proteges,
       coalesce(bool_or(provenance = 'manuelle'), false) as choisie_par_personne,
       coalesce(bool_or(approbation = 'humaine'), false) as approuvee
     from etiquettes left join classement_etiquettes as classement on etiquette_id = etiquettes.id and recu_id is null
     where etiquettes.id in ($1, $2) group by etiquettes.id`,
    [source_id, target_id],
  );
