/*
 * Works out what merging a source tag into a target tag would change, and carries it out.
 * plan_merge only reads: it gathers usages, records that have both tags, the fate of the source's
 * aliases and blockers, then hashes all this into a fingerprint that tells whether anything
 * changed since. merge_tags trusts the plan it is given and doesn't compute it again. It moves
 * what must survive to the target, deletes the source, then updates views, aliases, the merge
 * history and open proposals.
 */
import { createHash } from 'node:crypto';
import type {
  EquivalenceOutcome,
  MergeBlocker,
  MergePreview,
  TagMergeResult,
} from '#contract/classification/tag-merges.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type RefusalCode, refuse } from '../../http/refusals.ts';
import { type Alias, add_approved_alias, count_fates, decide_alias, read_aliases } from './aliases.ts';
import { replace_in_views } from './labels-in-views.ts';
import { move_assignments } from './move-assignments.ts';
import { IS_PROTECTED } from './vocabularies.ts';

/**
 * label_norm and forme serve only to compare the two tags; shown() removes them before the preview
 * is built and hashed.
 */
type MergedTag = MergePreview['source'] & { label_norm: string; forme: string };

/** The effects of merging the source into the target, with a fingerprint of the data that they depend on. */
export type MergePlan = MergePreview & { aliases: Alias[] };

/** Computes what merging source into target would change. Returns undefined if either tag is missing. */
export async function plan_merge(
  tx: FirmTransaction,
  source_id: string,
  target_id: string,
): Promise<MergePlan | undefined> {
  // Refusals, which have a recu_id, are excluded in the join condition. In a where clause, that
  // test would drop a tag that has nothing but refusals, and the merge would be treated as if the
  // tag were missing. A tag without assignments comes back with 0 usages.
  const tags = await tx.rows<MergedTag>(
    `select tag.id, label, label_norm, forme, origine, count(classement.id)::integer as usages,
       (count(classement.id) filter (where ${IS_PROTECTED}))::integer as usages_proteges,
       coalesce(bool_or(provenance = 'manuelle'), false) as choisie_par_personne,
       coalesce(bool_or(approbation = 'humaine'), false) as approuvee
     from etiquettes as tag left join classement_etiquettes as classement on etiquette_id = tag.id and recu_id is null
     where tag.id in ($1, $2) group by tag.id`,
    [source_id, target_id],
  );
  const source = tags.find(({ id }) => id === source_id);
  const target = tags.find(({ id }) => id === target_id);
  if (!source || !target) return undefined;
  const aliases = await read_aliases(tx, source_id, target);
  const collisions = await count_collisions(tx, source_id, target_id);
  const equivalences_source = count_fates(aliases);
  const bloquants: MergeBlocker[] = [];
  // The order matters: require_no_blocker reports the first blocker only.
  if (collisions.corbeille > 0) bloquants.push('collision_en_corbeille');
  if (equivalences_source.en_conflit > 0) bloquants.push('equivalence_en_conflit');

  // Everything in this object enters the fingerprint, through JSON. Adding, removing or reordering
  // a field changes the fingerprint for unchanged data, and open proposals then close as
  // 'preview_changed' unless they are refreshed before approval.
  const preview = {
    source: shown(source),
    cible: shown(target),
    meme_forme: source.forme === target.forme,
    collisions,
    equivalences_source,
    equivalence: await equivalence_outcome(tx, source, target),
    bloquants,
  };
  // Counts alone would miss some changes: if one document loses the tag and another gains it,
  // usages stays at 5, say, but the hash of the assignments differs.
  const state = [preview, aliases, await assignments_hash(tx, source_id, target_id)];
  const empreinte = createHash('md5').update(JSON.stringify(state)).digest('hex');
  return { ...preview, empreinte, aliases };
}

/**
 * For callers that can't go on without both tags. approve_merge calls plan_merge directly, since a
 * missing tag closes its proposal instead of failing the request.
 */
export async function require_plan(tx: FirmTransaction, source_id: string, target_id: string): Promise<MergePlan> {
  const plan = await plan_merge(tx, source_id, target_id);
  if (plan) return plan;
  throw refuse('ETIQUETTE_INTROUVABLE', 'L’une des deux Étiquettes n’existe plus dans ce cabinet.');
}

export const preview_of = ({ aliases: _, ...preview }: MergePlan): MergePreview => preview;

const shown = ({ label_norm: _, forme: __, ...tag }: MergedTag) => tag;

/**
 * Refusals are included here, unlike in usages, because the merge moves them too. Sorting by id
 * keeps the hash the same for the same rows.
 */
const assignments_hash = (tx: FirmTransaction, source_id: string, target_id: string) =>
  tx.row(
    `select md5(string_agg(concat_ws(' ', id, provenance, approbation, recu_id), ',' order by id))
     from classement_etiquettes where etiquette_id in ($1, $2)`,
    [source_id, target_id],
  );

/**
 * A group of two rows means that the record has both tags, provided it has at most one assignment
 * of each. A record counts as trashed if it is a trashed node, a trashed row or a row of a trashed
 * table. source_conservee counts the records where only the source's assignment is protected:
 * there move_assignments keeps that row and deletes the target's.
 */
async function count_collisions(tx: FirmTransaction, source_id: string, target_id: string) {
  // Grouped by record: joining the rows to themselves takes quadratic time when the planner expects few.
  const counted = await tx.row<MergePreview['collisions']>(
    `with shared as materialized (
       select coalesce(noeud_id, ligne_id) as record_id,
         bool_or(${IS_PROTECTED}) filter (where etiquette_id = $1) as source_protegee,
         bool_or(${IS_PROTECTED}) filter (where etiquette_id = $2) as cible_protegee
       from classement_etiquettes where etiquette_id in ($1, $2) and recu_id is null
       group by 1 having count(*) = 2
     )
     select count(*)::integer as nombre,
       (count(*) filter (
         where coalesce(noeuds.deleted_at, table_rows.deleted_at, declared_tables.deleted_at) is not null
       ))::integer as corbeille,
       (count(*) filter (where source_protegee and not cible_protegee))::integer as source_conservee
     from shared
     left join noeuds on noeuds.id = record_id left join table_rows on table_rows.id = record_id
       left join declared_tables on declared_tables.id = table_rows.table_id`,
    [source_id, target_id],
  );
  // An aggregate without grouping returns a row even when nothing matches, so this fallback mainly
  // satisfies the type.
  return counted ?? { nombre: 0, corbeille: 0, source_conservee: 0 };
}

/** Whether the label of the source can stay as an alias of the target. */
async function equivalence_outcome(
  tx: FirmTransaction,
  source: MergedTag,
  target: MergedTag,
): Promise<EquivalenceOutcome> {
  if (source.forme === target.forme) return 'forme_identique';
  // The source's own aliases are left out: only a claim by another tag, the target included, bears
  // on the outcome.
  const known = await tx.rows<{ statut: string; etiquette_id: string }>(
    `select statut, etiquette_id from etiquettes_equivalences where alias_norm = $1 and etiquette_id <> $2`,
    [source.label_norm, source.id],
  );
  const status_here = known.find(({ etiquette_id }) => etiquette_id === target.id)?.statut;
  if (status_here === 'approuvee') return 'deja_approuvee';
  // A proposal pending at the target can simply be approved, but only if no other tag claims the
  // label. With a second row, or another status at the target, the label isn't kept.
  if (known.length > 0) return status_here === 'proposee' && known.length === 1 ? 'approuvee' : 'alias_existant';
  // A third tag of the same form would make the alias ambiguous. The query selects no column, so
  // what counts is whether a row came back.
  const sharing = await tx.row('select from etiquettes where forme = $1 and id not in ($2, $3)', [
    source.forme,
    source.id,
    target.id,
  ]);
  return sharing ? 'forme_partagee' : 'creee';
}

/**
 * The type check requires an entry for each MergeBlocker, so a new kind of blocker doesn't compile
 * until it has a code and a sentence.
 */
const BLOCKERS = {
  collision_en_corbeille: [
    'ETIQUETTE_FUSION_COLLISION_EN_CORBEILLE',
    'Un document à la corbeille porte les deux Étiquettes : restaurez-le ou purgez-le avant de fusionner.',
  ],
  equivalence_en_conflit: [
    'ETIQUETTE_FUSION_EQUIVALENCE_CONFLIT',
    'Une équivalence approuvée de l’Étiquette absorbée désigne déjà une autre Étiquette : révoquez-la avant de fusionner.',
  ],
} as const satisfies Record<MergeBlocker, [RefusalCode, string]>;

/**
 * With two blockers, the user learns of the second only after the first is resolved.
 */
export function require_no_blocker({ bloquants: [blocker] }: MergePlan) {
  if (!blocker) return;
  const [code, sentence] = BLOCKERS[blocker];
  throw refuse(code, sentence);
}

/** Outcomes after which the source's label, and the labels merged into it before, resolve to the target. */
const LEADS_TO_TARGET: readonly string[] = ['creee', 'approuvee', 'deja_approuvee', 'forme_identique'];

/**
 * motif goes into the merge history and becomes the justification of a new alias.
 * retenir_equivalence matters only where the plan allows the label to be kept.
 */
export type MergeOrder = { motif: string; retenir_equivalence: boolean };

/** Carries out a plan that was made in the same transaction. */
export async function merge_tags(tx: FirmTransaction, plan: MergePlan, order: MergeOrder): Promise<TagMergeResult> {
  const { source, cible, equivalences_source } = plan;
  require_no_blocker(plan);
  // Assignments and aliases must move before the source is deleted, while their rows still refer
  // to it.
  const moved = await move_assignments(tx, 'etiquettes', source.id, cible);
  // Only aliases whose fate is 'reportee' follow to the target; the others aren't reassigned.
  const carried = plan.aliases.filter(({ fate }) => fate === 'reportee').map(({ id }) => id);
  await tx.run('update etiquettes_equivalences set etiquette_id = $2 where id = any ($1)', [carried, cible.id]);
  await tx.run('delete from etiquettes where id = $1', [source.id]);
  // A filter on both tags ends up with the target once: ['A', 'B'] becomes ['B'] when A is merged
  // into B.
  await replace_in_views(tx, 'etiquettes', { from: source.label, to: cible.label });
  const kept = await keep_label(tx, plan, order);
  if (LEADS_TO_TARGET.includes(kept.equivalence_resultat)) {
    // If X was merged into A earlier and A now goes into B, the record of X points to B. After an
    // outcome such as 'non_demandee' it is left alone, since A's label doesn't lead to B.
    await tx.run('update etiquettes_fusions set cible_id = $2 where cible_id = $1', [source.id, cible.id]);
  }

  // Both labels are stored as text, because the source's row no longer exists to be looked up.
  const merge = await tx.insert('etiquettes_fusions', {
    source_label: source.label,
    cible_label: cible.label,
    cible_id: cible.id,
    motif: order.motif,
    acteur_id: tx.identity.user_id,
    assignations_transferees: moved.transferees,
    assignations_absorbees: moved.absorbees,
    equivalence_resultat: kept.equivalence_resultat,
    equivalence_id: kept.equivalence_id,
  });
  // Proposals that name the source on either side can no longer be carried out. Those that name
  // only the target stay open, though their fingerprint may no longer match.
  await tx.run(
    `update tag_merge_proposals set status = 'stale', status_reason = 'related_merge'
     where status = 'proposed' and $1 in (source_tag_id, target_tag_id)`,
    [source.id],
  );
  return {
    fusion_id: merge.id,
    source_id: source.id,
    cible_id: cible.id,
    assignations_transferees: moved.transferees,
    assignations_absorbees: moved.absorbees,
    equivalences_reportees: carried.length,
    equivalences_abandonnees: equivalences_source.abandonnees,
    ...kept,
  };
}

/** Keeps the source's label as an approved alias of the target, if requested and possible. */
async function keep_label(
  tx: FirmTransaction,
  { source, cible, equivalence }: MergePlan,
  { motif, retenir_equivalence }: MergeOrder,
): Promise<Pick<TagMergeResult, 'equivalence_resultat' | 'equivalence_id'>> {
  // The other outcomes are reported as they are, whether or not the label was to be kept: either
  // it needs no new alias, or it can't have one.
  if (equivalence !== 'creee' && equivalence !== 'approuvee') {
    return { equivalence_resultat: equivalence, equivalence_id: null };
  }
  if (!retenir_equivalence) return { equivalence_resultat: 'non_demandee', equivalence_id: null };
  // Reusing a pending proposal avoids a second alias for the same label. As this runs after the
  // aliases were carried over, it can also find one that came from the source.
  const proposed = await tx.row<{ id: string }>(
    `select id from etiquettes_equivalences where alias_norm = lower($1) and etiquette_id = $2 and statut = 'proposee'`,
    [source.label, cible.id],
  );
  if (proposed) await decide_alias(tx, proposed.id, true);
  const alias = { tag_id: cible.id, label: source.label, justification: motif };
  return { equivalence_resultat: equivalence, equivalence_id: proposed?.id ?? (await add_approved_alias(tx, alias)) };
}
