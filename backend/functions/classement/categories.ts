/*
 * Manages the categories of a firm and the parent links between them. A label is unique regardless
 * of case, but it is also copied as text onto assignments and into views, so renaming or deleting
 * a category has to update those copies too. `free_label`, `rename_on_lasting_records` and
 * `replace_in_views` do so within the same transaction. Members may read the catalogue; changes
 * are reserved for admins.
 */
import {
  CATEGORY_ATTACH_CALL,
  CATEGORY_CREATE_CALL,
  CATEGORY_DELETE_CALL,
  CATEGORY_DETACH_CALL,
  CATEGORY_UPDATE_CALL,
  type CategoryLinkRow,
  type CategoryRow,
  TAXONOMY_CATALOG_CALL,
  TAXONOMY_CATALOG_PAGE,
} from '#contract/classification/categories.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { ecrire_tous } from '../../database/write.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { replace_in_views } from '../../processing/classification/labels-in-views.ts';
import { move_assignments } from '../../processing/classification/move-assignments.ts';
import type { VocabularyValue } from '../../processing/classification/vocabularies.ts';

const taxonomy_catalog = define_operation({
  ...TAXONOMY_CATALOG_CALL,
  rights: 'member',
  action: 'taxonomy_catalog_read',
}).run(async ({ request: { projection, offset }, tx }) => {
  // The table name goes into the query text, so it must stay one of the two literals below.
  // Sorting by id after the time keeps pages stable when several rows were created at once.
  const page = <R>(table: string) =>
    tx.rows<R>(`select * from ${table} order by created_at, id limit $1 offset $2`, [TAXONOMY_CATALOG_PAGE, offset]);
  return projection === 'categories'
    ? page<CategoryRow>('taxonomie_categories')
    : page<CategoryLinkRow>('taxonomie_categories_relations');
});

const create_category = define_operation({
  ...CATEGORY_CREATE_CALL,
  rights: 'admin',
  action: 'create_category',
}).run(async ({ request: { label, description }, identity, headers, tx }) => {
  // The id is fixed before the insert, so the check for a taken label can pass over a row that
  // already has it. Otherwise a repeated creation would collide with its own label.
  const id = creation_id({ identity, headers });
  const taken = 'select from taxonomie_categories where lower(label) = lower($2) and id <> $1';
  if (await tx.row(taken, [id, label])) throw label_taken();
  const values = { label, description: description || null };
  // Inserts only if `corrected_row` finds no row to return for this id.
  const created =
    (await corrected_row<CategoryRow>(tx, 'taxonomie_categories', id, values, '*')) ??
    (await tx.insert<CategoryRow>('taxonomie_categories', { id, ...values }));
  await free_label(tx, created);
  return created;
});

const label_taken = () =>
  refuse('conflit_unicite', 'Une catégorie portant ce libellé existe déjà (l’unicité ignore la casse).');
const gone = () => refuse('not_found', 'Cette catégorie n’existe plus.');

/** Documents classified under the category keep its former label until they are classified again. */
const update_category = define_operation({
  ...CATEGORY_UPDATE_CALL,
  rights: 'admin',
  action: 'update_category',
}).run(async ({ request: { category_id, label, description }, headers, tx }) => {
  // The former state serves three times: to notice a missing category, to compare it with what the
  // caller saw, and to find the old label in views.
  const before = await tx.row<CategoryRow>('select * from taxonomie_categories where id = $1', [category_id]);
  if (!before) throw gone();
  await check_replaced_members(headers, before, { label, description });
  const taken = await tx.row('select from taxonomie_categories where lower(label) = lower($2) and id <> $1', [
    category_id,
    label,
  ]);
  if (taken) throw label_taken();
  // An omitted label is kept through `coalesce`. The description needs the flag `$3` instead,
  // because null has a meaning of its own there: an empty text clears it, while an omitted one
  // leaves it alone.
  const updated = await tx.one<CategoryRow>(
    `update taxonomie_categories set label = coalesce($2, label), description = case when $3 then $4 else description end
     where id = $1 returning *`,
    [category_id, label, description !== undefined, description || null],
  );
  // An exact comparison, so that a change of case alone also reaches the copies.
  if (before.label !== updated.label) {
    // Must come before the replacement in views. Views that hold the new label at this point still
    // mean the category that had it before. Done afterwards, it would also catch the views just
    // renamed and point them to that other category.
    await free_label(tx, updated);
    await rename_on_lasting_records(tx, updated);
    await replace_in_views(tx, 'categories', { from: before.label, to: updated.label, on_documents_later: true });
  }
  return updated;
});

/** No analysis ever classifies directory records and rows of own tables again. */
async function rename_on_lasting_records(tx: FirmTransaction, { id, label }: CategoryRow): Promise<void> {
  // Selects the assignments whose `noeud_id` is not a document. `array` gives an empty list rather
  // than null when there are none.
  const { ids } = await tx.one<{ ids: string[] }>(
    `select array(
       select id from classement_categories
       where categorie_id = $1 and not exists (select from documents where documents.id = noeud_id)
     ) as ids`,
    [id],
  );
  await ecrire_tous(tx, 'classement_categories', ids, { libelle: label });
}

/**
 * Some records may still have this label from a category that was renamed since. They take that one's present label:
 * otherwise they would seem to belong to the category that has the label now.
 */
async function free_label(tx: FirmTransaction, { id, label }: CategoryRow): Promise<void> {
  // If category A was renamed from Bail to Baux, its documents may still say Bail. When category B
  // takes the label Bail, those rows change to Baux. Grouping by the stored spelling as well lets
  // Bail and bail each be replaced in views under their own form.
  const renamed = await tx.rows<{ former: string; label: string; ids: string[] }>(
    `select libelle as former, category.label, array_agg(classement_categories.id) as ids
     from classement_categories join taxonomie_categories as category on category.id = categorie_id
     where lower(libelle) = lower($2) and categorie_id <> $1
     group by category.id, category.label, libelle`,
    [id, label],
  );
  for (const category of renamed) {
    await ecrire_tous(tx, 'classement_categories', category.ids, { libelle: category.label });
    await replace_in_views(tx, 'categories', { from: category.former, to: category.label });
  }
}

const delete_category = define_operation({
  ...CATEGORY_DELETE_CALL,
  rights: 'admin',
  action: 'delete_category_by_id',
}).run(async ({ request: { category_id, reattach_to_id, shown_uses }, tx }) => {
  // Otherwise the assignments would be moved to the very category that is deleted next.
  if (reattach_to_id === category_id) {
    throw refuse('refus_metier', 'Choisissez une autre catégorie que celle que vous supprimez.');
  }
  // `uses` must be counted in the same way as the number shown to the caller, or the comparison
  // below would refuse valid deletions.
  const category = await tx.row<VocabularyValue & { uses: number }>(
    `select id, label, (
       select count(*)::integer from classement_categories where categorie_id = $1 and recu_id is null
     ) as uses from taxonomie_categories where id = $1`,
    [category_id],
  );
  if (!category) throw gone();
  // If 12 uses were shown and there are now 13, nothing is deleted and the caller has to confirm
  // again. Without `shown_uses` the check is skipped.
  if (shown_uses !== undefined && shown_uses !== category.uses) {
    throw refuse(
      'content_conflict',
      'Le classement a changé entre-temps. Relisez combien de documents portent cette catégorie, puis confirmez.',
    );
  }
  // The assignments move while the category still exists, and a missing replacement stops the
  // deletion before anything has changed.
  if (reattach_to_id) {
    const target = await find_category(tx, reattach_to_id);
    await move_assignments(tx, 'categories', category_id, target);
    await replace_in_views(tx, 'categories', { from: category.label, to: target.label });
  }
  await tx.run('delete from taxonomie_categories where id = $1', [category_id]);
  await replace_specialty(tx, category_id, reattach_to_id ?? null);
  return { ok: true };
});

/** The firm's profile names its specialties by category, and would keep a deleted one where nobody can untick it. */
async function replace_specialty(tx: FirmTransaction, deleted_id: string, replacement_id: string | null) {
  // Replacing A by B turns `[A, C]` into `[B, C]`. If B is already there, A is only removed, so
  // `[A, B]` becomes `[B]` and not `[B, B]`. Without a replacement A is removed as well.
  await tx.run(
    `update company_settings set domaines_specialite = case
       when $2::uuid is null or $2 = any (domaines_specialite) then array_remove(domaines_specialite, $1::uuid)
       else array_replace(domaines_specialite, $1, $2) end
     where $1 = any (domaines_specialite)`,
    [deleted_id, replacement_id],
  );
}

async function find_category(tx: FirmTransaction, id: string): Promise<VocabularyValue> {
  const category = await tx.row<VocabularyValue>('select id, label from taxonomie_categories where id = $1', [id]);
  if (!category) throw refuse('not_found', 'La catégorie de remplacement n’existe plus.');
  return category;
}

/** A category can have several parents, but can never be its own ancestor. */
const attach_category = define_operation({
  ...CATEGORY_ATTACH_CALL,
  rights: 'admin',
  action: 'attach_category_relation',
}).run(async ({ request: { parent_id, child_id }, identity, tx }) => {
  // Both categories must exist. A category given as its own parent matches a single row, so it is
  // also turned away here.
  const known = await tx.rows('select from taxonomie_categories where id in ($1, $2)', [parent_id, child_id]);
  if (known.length < 2) throw gone();
  // Collects the child and everything below it; if the parent is among them, the new link would
  // close a loop. With A above B above C, putting A under C finds C below A and is refused.
  // `union` drops categories already found, so the search ends even when several paths lead to the
  // same one.
  const cycle = await tx.row(
    `with recursive below (id) as (
       select $2::uuid
       union
       select child_id from taxonomie_categories_relations join below on parent_id = below.id
     )
     select from below where id = $1`,
    [parent_id, child_id],
  );
  if (cycle) throw refuse('refus_metier', 'Cette relation créerait un cycle dans les Catégories.');
  // Attaching an existing link again changes nothing and still succeeds.
  await tx.run(
    `insert into taxonomie_categories_relations (company_id, parent_id, child_id) values ($1, $2, $3)
     on conflict do nothing`,
    [identity.company_id, parent_id, child_id],
  );
  return { ok: true };
});

const detach_category = define_operation({
  ...CATEGORY_DETACH_CALL,
  rights: 'admin',
  action: 'detach_category_relation',
}).run(async ({ request: { parent_id, child_id }, tx }) => {
  // Removes the link only, and succeeds even if there was none; both categories remain.
  await tx.run('delete from taxonomie_categories_relations where parent_id = $1 and child_id = $2', [
    parent_id,
    child_id,
  ]);
  return { ok: true };
});

export const CATEGORIES: Operation[] = [
  taxonomy_catalog,
  create_category,
  update_category,
  delete_category,
  attach_category,
  detach_category,
];
