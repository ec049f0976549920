/*
 * Works out what a tag merge does to the aliases of the source tag, and stores decisions on
 * aliases. read_aliases fetches the facts in one query and derives a fate for each alias, and
 * count_fates sums up that list; neither writes anything. decide_alias and add_approved_alias
 * change etiquettes_equivalences within the caller's transaction. The status matters beyond this
 * table, since find_or_create_tags resolves a label only through approved aliases.
 */
import type { MergePreview } from '#contract/classification/tag-merges.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';

/** An equivalence of a tag that is about to disappear, and what becomes of it. */
export type Alias = { id: string; statut: string; fate: 'reportee' | 'en_conflit' | 'abandonnee' };

/**
 * The three flags exist only to choose the fate; read_aliases drops them from what it returns.
 */
type ComparedAlias = Omit<Alias, 'fate'> & { names_target: boolean; names_other: boolean; is_taken: boolean };

/** The aliases of a merge's source tag. One that already resolves to another tag cannot move to the target. */
export async function read_aliases(
  tx: FirmTransaction,
  source_id: string,
  target: { id: string; label_norm: string },
): Promise<Alias[]> {
  const aliases = await tx.rows<ComparedAlias>(
    `select id, statut, alias_norm = $3 as names_target,
       exists (select from etiquettes where label_norm = alias_norm and id not in ($1, $2)) as names_other,
       exists (
         select from etiquettes_equivalences as other
         where other.alias_norm = alias.alias_norm and other.statut = 'approuvee' and other.etiquette_id <> $1
       ) as is_taken
     from etiquettes_equivalences as alias where etiquette_id = $1 order by id`,
    [source_id, target.id, target.label_norm],
  );
  return aliases.map(({ names_target, names_other, is_taken, ...alias }) => {
    // Only an approved alias can be in conflict, because labels already resolve through it. If
    // another tag is called "bail", an approved alias "bail" gives en_conflit, while a merely
    // proposed one is dropped as abandonnee.
    if (alias.statut === 'approuvee' && names_other) return { ...alias, fate: 'en_conflit' };
    // An alias equal to the target's own label would add nothing after the merge, so it is dropped
    // whatever its status.
    const is_idle = names_target || (alias.statut === 'proposee' && (names_other || is_taken));
    return { ...alias, fate: is_idle ? 'abandonnee' : 'reportee' };
  });
}

/**
 * The status counts add up to the total, and the fates cut across them. Two approved aliases, one
 * of them in conflict, plus one abandoned proposal give approuvees 2, autres 1, en_conflit 1,
 * abandonnees 1.
 */
export function count_fates(aliases: readonly Alias[]): MergePreview['equivalences_source'] {
  const approved = aliases.filter(({ statut }) => statut === 'approuvee').length;
  return {
    approuvees: approved,
    autres: aliases.length - approved,
    en_conflit: aliases.filter(({ fate }) => fate === 'en_conflit').length,
    abandonnees: aliases.filter(({ fate }) => fate === 'abandonnee').length,
  };
}

/** Once approved, the alias resolves to its tag wherever it is typed or proposed. */
export async function decide_alias(tx: FirmTransaction, id: string, is_approved: boolean) {
  // Reads only an alias that is still proposed, so a second decision on it ends in not_found. For
  // the same reason the search for approved aliases can't match the row itself.
  const alias = await tx.row<{ is_taken: boolean; is_tag: boolean }>(
    `select exists (
       select from etiquettes_equivalences as other where other.alias_norm = alias.alias_norm and statut = 'approuvee'
     ) as is_taken,
     exists (select from etiquettes where label_norm = alias_norm and etiquettes.id <> etiquette_id) as is_tag
     from etiquettes_equivalences as alias where id = $1 and statut = 'proposee'`,
    [id],
  );
  if (!alias) throw refuse('not_found', 'Cette équivalence n’attend plus de décision.');
  // Both conflicts block approval only; a proposal can be rejected even when its label is in use.
  if (is_approved && alias.is_tag) {
    throw refuse(
      'ETIQUETTE_EQUIVALENCE_CONFLIT',
      'Une Étiquette du cabinet porte déjà ce libellé : fusionnez-la avec celle que l’équivalence désigne.',
    );
  }
  if (is_approved && alias.is_taken) {
    throw refuse('ETIQUETTE_EQUIVALENCE_CONFLIT', 'Ce libellé est déjà l’équivalence approuvée d’une autre Étiquette.');
  }
  const status = is_approved ? ('approuvee' as const) : ('rejetee' as const);
  await tx.run('update etiquettes_equivalences set statut = $2, decidee_par = $3 where id = $1', [
    id,
    status,
    tx.identity.user_id,
  ]);
  return status;
}

/**
 * Skips the proposal stage: the alias is approved on insertion, with the current user as the one
 * who decided. alias_norm is lowercased by the database, as find_or_create_tags does with the
 * labels it looks up.
 */
export async function add_approved_alias(
  tx: FirmTransaction,
  { tag_id, label, justification }: { tag_id: string; label: string; justification: string },
): Promise<string> {
  const { company_id, user_id } = tx.identity;
  const added = await tx.one<{ id: string }>(
    `insert into etiquettes_equivalences
       (company_id, etiquette_id, alias, alias_norm, justification, origine, statut, decidee_par)
     values ($1, $2, $3, lower($3), $4, 'personne', 'approuvee', $5) returning id`,
    [company_id, tag_id, label, justification, user_id],
  );
  return added.id;
}
