/*
 * Checks, against a test backend, that renaming, deleting or merging categories and tags carries
 * through to whatever refers to them: assignments, saved views and the firm's specialties. Actions
 * go through the public functions as a signed-in user, while `query` reads and prepares tables
 * directly as the database owner. All tests share one firm and one client, so data from earlier
 * tests is still there and the labels and view names they look up must stay distinct.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { join_firm, open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';

let backend: TestBackend;
let client: SupabaseClient;
beforeAll(async () => {
  backend = await open_test_backend();
  client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
});

/**
 * Puts the body of a failed answer into the thrown error, so that tests can match the text of a
 * refusal with `toThrow`.
 */
async function call(path: string, body: object) {
  const { data, error } = await client.functions.invoke(`classement/${path}`, { body });
  if (error) throw new Error(await error.context.text());
  return data;
}
const query = <T>(sql: string, values: unknown[]) => backend.database.as_owner((tx) => tx.rows<T>(sql, values));

/**
 * Adds the document as the system under the client's identity, then assigns the values through
 * `remplacer` as a user would, which makes them a person's choice.
 */
async function classified_document(title: string, values: object): Promise<string> {
  const document_id = await backend.database.as_system(await identity_of(client), (tx) => add_document(tx, { title }));
  await call('remplacer', { document_id, ...values });
  return document_id;
}

test('a category can’t replace itself, even with its id in capitals', async () => {
  await call('create-category', { label: 'Baux ruraux', description: 'Fermage' });
  const document_id = await classified_document('Fermage', { categories: ['Baux ruraux'] });
  const assigned = () =>
    query<{ id: string }>('select categorie_id as id from classement_categories where noeud_id = $1', [document_id]);
  const id = (await assigned())[0]?.id ?? '';
  // The capitals give the same UUID in another spelling, which a plain comparison of strings would
  // take for a different category.
  const request = { category_id: id, reattach_to_id: id.toUpperCase(), confirmation: 'SUPPRIMER' };
  await expect(call('delete-category', request)).rejects.toThrow('une autre catégorie');
  // The refusal must also leave the assignment in place, not only report an error.
  expect(await assigned()).toEqual([{ id }]);
});

test('a label that is given again means the new category only', async () => {
  const category_id = (await call('create-category', { label: 'Construction', description: '' })).id;
  const document_id = await classified_document('Devis', { categories: ['Construction'] });
  const label = async () =>
    (
      await query<{ libelle: string }>('select libelle from classement_categories where noeud_id = $1', [document_id])
    )[0]?.libelle;
  // 'Baux' rides along in every filter to show that labels next to the renamed one are left alone.
  const filter = (...names: string[]) => ({
    field: 'categories_primary',
    operator: 'has_any_of',
    value: [...names, 'Baux'],
  });
  const stored = async () => (await query('select config from ui_views where name = $1', ['Chantiers']))[0];
  const looks_for = (...names: string[]) => ({ config: { filterTree: { children: [filter(...names)] } } });
  await query(
    `insert into ui_views (company_id, author_id, scope, resource_kind, name, config)
     select company_id, id, 'tenant', 'documents', 'Chantiers', $1 from companies_roles join auth.users on id = user_id`,
    [{ filterTree: { children: [filter('Construction')] } }],
  );
  await call('update-category', { category_id, label: 'Droit de la construction' });
  // The document keeps its label until its next analysis, and a colleague's view must not lose it.
  expect(await label()).toBe('Construction');
  // The view now looks for both labels, the new one first, since the document can still be found
  // only under the former one.
  expect(await stored()).toEqual(looks_for('Droit de la construction', 'Construction'));
  // Differs from the former label by its capital alone, which is enough to claim it. From then on
  // 'Construction' could mean the new category, so the document takes the label 'Droit de la
  // construction' and the view drops the old one.
  await call('create-category', { label: 'construction', description: '' });
  expect(await label()).toBe('Droit de la construction');
  expect(await stored()).toEqual(looks_for('Droit de la construction'));
});

// Unlike the document in the test before, the directory record takes the new label straight away,
// so the view needs the new label alone.
test('a renaming reaches directory records at once, and the views that a colleague keeps for themselves', async () => {
  const category_id = (await call('create-category', { label: 'Travail', description: '' })).id;
  const payload = { denomination: 'Voltarille' };
  const created = await client.functions.invoke('entites/creer', {
    body: { nature: 'personne_morale', chemin: 'creation', payload },
  });
  const { noeud_id } = created.data;
  await call('remplacer', { noeud_id, categories: ['Travail'] });
  // The view belongs to a second member with the scope 'perso', while the first member does the
  // renaming. This covers a view that its owner alone keeps.
  const { user } = (await (await join_firm(backend, client, 'marc@cabinet.fr')).auth.getUser()).data;
  const filter = (label: string) => ({ field: 'classification_categories', operator: 'has_any_of', value: [label] });
  await query(
    `insert into ui_views (company_id, author_id, scope, resource_kind, name, config)
     select company_id, user_id, 'perso', 'personnes_morales', 'Employeurs', $2 from companies_roles where user_id = $1`,
    [user?.id, { filterTree: { children: [filter('Travail')] } }],
  );

  await call('update-category', { category_id, label: 'Droit social' });
  expect(await query('select libelle from classement_categories where noeud_id = $1', [noeud_id])).toEqual([
    { libelle: 'Droit social' },
  ]);
  expect(await query('select config from ui_views where name = $1', ['Employeurs'])).toEqual([
    { config: { filterTree: { children: [filter('Droit social')] } } },
  ]);
});

test('a deleted category leaves the firm’s specialties, to its replacement if it has one', async () => {
  const create = async (label: string) => (await call('create-category', { label, description: '' })).id;
  const [a, b, c, d] = [await create('A'), await create('B'), await create('C'), await create('D')];
  await query('update company_settings set domaines_specialite = $1', [[a, b, c]]);
  // Each step starts from the list the one before left. Replacing A by D gives D, B, C. Replacing
  // B by C, already present, gives D, C without a duplicate. Deleting D with no replacement leaves
  // C.
  for (const [category_id, reattach_to_id, left] of [
    [a, d, [d, b, c]],
    [b, c, [d, c]],
    [d, null, [c]],
  ]) {
    await call('delete-category', { category_id, reattach_to_id, confirmation: 'SUPPRIMER' });
    expect(await query('select domaines_specialite as ids from company_settings', [])).toEqual([{ ids: left }]);
  }
});

test('the views of colleagues follow a category that is deleted into another, and a tag that is merged', async () => {
  const [category_id, reattach_to_id] = [
    (await call('create-category', { label: 'Successions', description: '' })).id,
    (await call('create-category', { label: 'Famille', description: '' })).id,
  ];
  const document_id = await classified_document('Testament', {
    categories: ['Successions'],
    etiquettes: ['legs', 'don'],
  });
  const { user } = (await (await join_firm(backend, client, 'lea@cabinet.fr')).auth.getUser()).data;
  // Builds the view before and after from the same shape, so the final comparison also proves that
  // nothing else in it changed. The tag appears both in a filter and in a colour rule, and both
  // must follow the merge.
  const config = (category: string, tag: string) => ({
    filterTree: {
      children: [
        { field: 'categories_primary', operator: 'has_any_of', value: [category] },
        { field: 'tags', operator: 'has_none_of', value: [tag] },
      ],
    },
    colorRules: [{ fieldKey: 'tags', op: 'is', value: tag, tone: 'info' }],
  });
  await query(
    `insert into ui_views (company_id, author_id, scope, resource_kind, name, config)
     select company_id, user_id, 'perso', 'documents', 'Mes successions', $2 from companies_roles where user_id = $1`,
    [user?.id, config('Successions', 'legs')],
  );

  const deletion = { category_id, reattach_to_id, confirmation: 'SUPPRIMER' };
  // One document uses the category, so a caller who was shown 0 uses is refused and nothing is
  // deleted. The same request with 1 then goes through.
  await expect(call('delete-category', { ...deletion, shown_uses: 0 })).rejects.toThrow('a changé entre-temps');
  await call('delete-category', { ...deletion, shown_uses: 1 });
  const id_of = async (label: string) =>
    (await query<{ id: string }>('select id from etiquettes where label = $1', [label]))[0]?.id;
  const ids = { source_id: await id_of('legs'), cible_id: await id_of('don') };
  // The merge has to send back the `empreinte` of a preview, so the preview is always asked for
  // first.
  const { empreinte } = (await call('etiquettes-fusionner', { mode: 'apercu', ...ids })).apercu;
  await call('etiquettes-fusionner', { mode: 'fusionner', ...ids, empreinte, motif: 'Doublon' });
  expect(await query('select config from ui_views where name = $1', ['Mes successions'])).toEqual([
    { config: config('Famille', 'don') },
  ]);
  expect(await query('select libelle from classement_categories where noeud_id = $1', [document_id])).toEqual([
    { libelle: 'Famille' },
  ]);
});

// Runs once with the proposal on the tag that disappears and once with it on the tag that stays,
// because the surviving line is a different one in each case.
test.each(['source', 'cible'])('in a merge a person’s choice beats the proposal of the %s tag', async (proposed) => {
  const [source, target] = [`source ${proposed}`, `cible ${proposed}`];
  const document_id = await classified_document(proposed, { etiquettes: [source, target] });
  // The label is 'source source' in the first run and 'cible cible' in the second, so just one of
  // the document's two tags is turned into an unapproved proposal.
  await query(`update classement_etiquettes set provenance = 'extraite', approbation = null where libelle = $1`, [
    `${proposed} ${proposed}`,
  ]);
  const id_of = async (label: string) =>
    (await query<{ id: string }>('select id from etiquettes where label = $1', [label]))[0]?.id;
  const ids = { source_id: await id_of(source), cible_id: await id_of(target) };
  const { empreinte } = (await call('etiquettes-fusionner', { mode: 'apercu', ...ids })).apercu;
  await call('etiquettes-fusionner', { mode: 'fusionner', ...ids, empreinte, motif: 'Doublon' });
  // A single line remains, under the target's label and marked as a manual choice, whichever side
  // held the proposal.
  expect(
    await query('select libelle, provenance from classement_etiquettes where noeud_id = $1', [document_id]),
  ).toEqual([{ libelle: target, provenance: 'manuelle' }]);
});
