import { expect, test } from 'vitest';
import { anne, backend, firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import { read_facets } from './documentation-lists.ts';

set_up_page_firm();

async function call(path: string, body: object) {
  const { data, error } = await anne.functions.invoke(path, { body });
  if (error) throw new Error(await error.context.text());
  return data;
}

const facets = async () => (await in_firm(read_facets)).map(({ value, doc_count }) => `${value} ${doc_count}`);
const after = async (statement: string, id: string) => {
  await in_firm((tx) => tx.run(statement, [id]));
  return facets();
};

test('a category whose documents are all in its sub-categories can narrow a search, however deep they are', async () => {
  const narrow = await in_firm((tx) => add_document(tx));
  for (const label of ['Civil', 'Contrats', 'Bail commercial', 'Pénal', 'Vols']) {
    await call('classement/create-category', { label, description: '' });
  }
  await in_firm((tx) =>
    tx.run(
      `insert into taxonomie_categories_relations (company_id, parent_id, child_id)
       select auth.company(), parent.id, child.id from taxonomie_categories as parent, taxonomie_categories as child
       where (parent.label, child.label) in (('Civil', 'Contrats'), ('Contrats', 'Bail commercial'), ('Pénal', 'Vols'))`,
    ),
  );
  await call('classement/remplacer', { document_id: narrow, categories: ['Bail commercial'], etiquettes: [] });
  expect(await facets()).toEqual(['Bail commercial 1', 'Civil 0', 'Contrats 0']);
  expect(await after('update documents set deleted_at = now() where id = $1', narrow)).toEqual([]);
});

test('the facet counts follow every change to documents and to their classification', async () => {
  const add = (text: string) => in_firm((tx) => add_document(tx, { text, themes: ['Loyer'] }));
  const [first, second] = [await add('a'), await add('b')];
  await in_firm((tx) => tx.run(`insert into taxonomie_categories (company_id, label) values (auth.company(), 'Cat')`));
  const company = { nature: 'personne_morale', chemin: 'creation', payload: { denomination: 'Acme' } };
  const { noeud_id } = await call('entites/creer', company);
  for (const record of [{ document_id: first }, { document_id: second }, { noeud_id }]) {
    await call('classement/remplacer', { ...record, categories: ['Cat'], etiquettes: ['bail'] });
  }
  const BOTH = ['Cat 2', 'bail 2', 'Loyer 2'];
  const ONE = ['Cat 1', 'bail 1', 'Loyer 1'];
  expect(await facets()).toEqual(BOTH);

  expect(await after('update documents set deleted_at = now() where id = $1', first)).toEqual(ONE);
  expect(await after(`update classement_etiquettes set libelle = 'vente' where noeud_id = $1`, first)).toEqual(ONE);
  const restored = await after(`update documents set deleted_at = null, themes = '{Prix}' where id = $1`, first);
  expect(restored).toEqual(['Cat 2', 'bail 1', 'vente 1', 'Loyer 1', 'Prix 1']);

  await in_firm((tx) => tx.run(`update classement_etiquettes set provenance = 'extraite', approbation = null`));
  const { valeurs } = await call('classement/lister', { ressource: { document_id: first } });
  const { assignation_id } = valeurs.find(({ libelle }: { libelle: string }) => libelle === 'vente');
  await call('classement/refuser', { classement: 'etiquettes', assignation_ids: [assignation_id] });
  expect(await facets()).toEqual(['Cat 2', 'bail 1', 'Loyer 1', 'Prix 1']);

  expect(await after('delete from documents where id = $1', first)).toEqual(ONE);
  expect(await after('delete from taxonomie_categories where company_id = $1', firm.company_id)).toEqual(ONE.slice(1));
  await backend.database.as_owner((tx) => tx.run('delete from companies'));
  expect(await backend.database.as_owner((tx) => tx.rows('select from facettes'))).toEqual([]);
});
