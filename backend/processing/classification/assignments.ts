import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire, ecrire_tous, inserer } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { find_declared_cap, read_cap } from './caps.ts';
import { type Author, distinct_labels, find_categories, find_or_create_tags, same_label } from './find-values.ts';
import type { ClassifiedResource } from './resources.ts';
import { IS_PROTECTED, VOCABULARIES, type VocabularyValue } from './vocabularies.ts';

type Assignment = { id: string; value_id: string; libelle: string; est_protegee: boolean; est_refusee: boolean };

const author_of = ({ identity }: FirmTransaction): Author =>
  identity.channel === 'mcp' || identity.channel === 'system' ? 'automate' : 'personne';

/** Every value assigned to the record, and those refused for it. */
function read_assignments(tx: FirmTransaction, kind: ClassificationKind, { column, id }: ClassifiedResource) {
  const { assignments, value_id } = VOCABULARIES[kind];
  return tx.rows<Assignment>(
    `select id, ${value_id} as value_id, libelle, ${IS_PROTECTED} as est_protegee, recu_id is not null as est_refusee
     from ${assignments} where ${column} = $1`,
    [id],
  );
}

/** The record's labels in one vocabulary, without the refused ones. */
export async function read_labels(tx: FirmTransaction, kind: ClassificationKind, resource: ClassifiedResource) {
  const known = await read_assignments(tx, kind, resource);
  return known.filter(({ est_refusee }) => !est_refusee).map(({ libelle }) => libelle);
}

/**
 * Sets the record's labels to exactly these. Labels that it already has keep their origin, even if the plan or its cap
 * has changed since. Returns how many of the kept ones are not approved yet.
 */
export async function replace_values(
  tx: FirmTransaction,
  resource: ClassifiedResource,
  kind: ClassificationKind,
  labels: readonly string[],
): Promise<number> {
  const known = await read_assignments(tx, kind, resource);
  const assigned = known.filter(({ est_refusee }) => !est_refusee);
  const wanted = distinct_labels(labels);
  const kept = assigned.filter(({ libelle }) => wanted.some((label) => same_label(label, libelle)));
  const new_labels = wanted.filter((label) => !kept.some(({ libelle }) => same_label(label, libelle)));

  const values = await find_values(tx, kind, new_labels);
  const added = values.filter(({ id }) => !kept.some(({ value_id }) => value_id === id));
  await check_count(tx, resource, kind, { before: assigned.length, after: kept.length + added.length, added });

  const final_ids = new Set([...kept.map(({ value_id }) => value_id), ...added.map(({ id }) => id)]);
  const removed = assigned.filter(({ value_id }) => !final_ids.has(value_id));
  await unassign_values(tx, kind, removed);
  await assign_values(tx, resource, kind, added, known);
  return kept.filter(({ est_protegee }) => !est_protegee).length;
}

export const find_values = (tx: FirmTransaction, kind: ClassificationKind, labels: readonly string[]) =>
  kind === 'categories' ? find_categories(tx, labels) : find_or_create_tags(tx, labels, author_of(tx));

/**
 * Adds values to the record. A value that a person refused stays refused, unless a person adds it. Returns the values
 * that the record now has, and how many are new.
 */
export async function add_values(
  tx: FirmTransaction,
  resource: ClassifiedResource,
  kind: ClassificationKind,
  values: readonly VocabularyValue[],
) {
  const known = await read_assignments(tx, kind, resource);
  const assigned = known.filter(({ est_refusee }) => !est_refusee);
  const closed = new Set(
    known.filter(({ est_refusee }) => !est_refusee || author_of(tx) === 'automate').map(({ value_id }) => value_id),
  );
  const added = values.filter(({ id }) => !closed.has(id));
  await check_count(tx, resource, kind, { before: assigned.length, after: assigned.length + added.length, added });
  await assign_values(tx, resource, kind, added, known);

  const kept = assigned.filter(({ value_id }) => values.some(({ id }) => id === value_id));
  return {
    valeur_ids: [...kept.map(({ value_id }) => value_id), ...added.map(({ id }) => id)],
    nombre: added.length,
    valeurs_conservees_sans_approbation: kept.filter(({ est_protegee }) => !est_protegee).length,
  };
}

/** Removes values from the record. Only a person can remove what a person set or approved. */
export async function remove_values(
  tx: FirmTransaction,
  resource: ClassifiedResource,
  kind: ClassificationKind,
  value_ids: readonly string[],
) {
  const assigned = (await read_assignments(tx, kind, resource)).filter(({ est_refusee }) => !est_refusee);
  const removed = assigned.filter(({ value_id }) => value_ids.includes(value_id));
  if (author_of(tx) === 'automate' && removed.some(({ est_protegee }) => est_protegee)) {
    throw refuse(
      'RETRAIT_RESERVE_AUX_PERSONNES',
      'Une valeur saisie ou approuvée par une personne ne peut être retirée que par une personne.',
    );
  }
  await check_count(tx, resource, kind, {
    before: assigned.length,
    after: assigned.length - removed.length,
    added: [],
  });
  await unassign_values(tx, kind, removed);
  return removed.map(({ value_id }) => value_id);
}

type Change = { before: number; after: number; added: readonly VocabularyValue[] };

/** A record already above its cap may keep its values, but not gain more. */
async function check_count(
  tx: FirmTransaction,
  resource: ClassifiedResource,
  kind: ClassificationKind,
  { before, after, added }: Change,
) {
  const declared = resource.table && (await find_declared_cap(tx, resource.table, kind));
  if (!resource.table || !declared) {
    if (added.length === 0) return;
    throw refuse('refus_metier', `Cet élément ne se classe pas par ${NAMES[kind]}.`);
  }
  if (declared.obligatoire && before > 0 && after === 0) {
    throw refuse('refus_metier', 'Un document classé doit garder au moins une Catégorie.');
  }
  if (added.length === 0) return;
  // The firm's cap is not enforced on tags that a person chooses.
  const is_advice = kind === 'etiquettes' && author_of(tx) === 'personne';
  const cap = is_advice ? declared.plafond_max : await read_cap(tx, resource.table, kind, declared);
  if (after <= cap) return;
  throw refuse('PLAFOND_CLASSEMENT_DEPASSE', `Plafond atteint (${NAMES[kind]}) : ${cap} au plus par élément.`);
}

const NAMES = { categories: 'Catégories', etiquettes: 'Étiquettes' } as const;

/** Updates the origin of a value that was refused or assigned under a former label; inserts the others. */
async function assign_values(
  tx: FirmTransaction,
  { column, id }: ClassifiedResource,
  kind: ClassificationKind,
  values: readonly VocabularyValue[],
  known: readonly Assignment[],
) {
  const { assignments, value_id } = VOCABULARIES[kind];
  for (const value of values) {
    const origin = {
      libelle: value.label,
      provenance: author_of(tx) === 'personne' ? 'manuelle' : 'inferee',
      run_id: tx.identity.run_id,
    };
    const former = known.find((assignment) => assignment.value_id === value.id);
    if (former) await ecrire(tx, assignments, former.id, { ...origin, ...UNDECIDED });
    else await inserer(tx, assignments, { [column]: id, [value_id]: value.id, ...origin });
  }
}

const UNDECIDED = { recu_id: null, approbation: null, approuvee_par: null, approuvee_le: null };

/** A removed proposal is kept as refused, so that no later analysis proposes it again. */
async function unassign_values(tx: FirmTransaction, kind: ClassificationKind, removed: readonly Assignment[]) {
  const { assignments } = VOCABULARIES[kind];
  const ids = removed.map(({ id }) => id);
  if (ids.length === 0) return;
  await tx.run(`delete from ${assignments} where id = any ($1) and provenance = 'manuelle'`, [ids]);
  await ecrire_tous(tx, assignments, ids, { recu_id: tx.audit_id });
}
