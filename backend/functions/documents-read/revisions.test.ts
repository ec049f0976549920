import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { add_document, identity_of, insert } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';

let backend: TestBackend;
let anne: SupabaseClient;
let zoe: SupabaseClient;
let firm: { company_id: string };
let document_id: string;

beforeAll(async () => {
  backend = await open_test_backend();
  anne = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
  zoe = await open_firm(backend, 'Cabinet voisin', 'zoe@voisins.fr');
  firm = await identity_of(anne);
  document_id = await backend.database.as_system(firm, async (tx) => {
    const { company_id } = firm;
    const lot_id = await insert(tx, 'documents_lots', { company_id, ouvert_le: '2026-01-01', canal: 'app' });
    return add_document(tx, { lot_id });
  });
  await anne.functions.invoke('classement/create-category', { body: { label: 'Baux', description: '' } });
  const body = { document_id, categories: ['Baux'], etiquettes: ['loyer'] };
  expect((await anne.functions.invoke('classement/remplacer', { body })).error).toBeNull();
  const matter = await anne.rpc('creer_dossier', { p_label: 'Morvan' });
  const link = { p_document_id: document_id, p_dossier_ids: [matter.data[0].dossier_id] };
  expect((await anne.rpc('set_document_dossiers', link)).error).toBeNull();
});

/** What the list shows of all documents, and the revision that each answer names. */
async function read_list(client = anne) {
  const answers = await Promise.all(
    [
      ['documents-read/documents-page', { view_mode: 'active', offset: 0, limit: 1000 }] as const,
      [
        'classement/classification-data',
        { projection: 'classifications', node_ids: [document_id], offset: 0 },
      ] as const,
    ].map(([path, body]) => client.functions.invoke(path, { body })),
  );
  expect(answers.map(({ error }) => error)).toEqual([null, null]);
  return {
    shown: answers.map(({ data }) => data),
    revisions: answers.map(({ response }) => response?.headers.get('ETag')),
  };
}

test.each([
  ['a title', `update documents set title = 'Bail signé'`],
  ['the name of an import', `update documents_lots set libelle = 'Reprise'`],
  ['the name of a matter', `update noeuds set label = 'Morvan 2' where label = 'Morvan'`],
  ['the end of a link', 'update relations set date_fin = now()'],
  ['the approval of a tag', `update classement_etiquettes set approbation = 'refusee'`],
  ['a category that goes', 'delete from classement_categories'],
  ['a document in the trash', 'update documents set deleted_at = now()'],
])('after a change of %s, the next read shows it', async (_what, change) => {
  const before = await read_list();
  expect(await read_list()).toEqual(before);
  const neighbours = await read_list(zoe);
  await backend.database.as_system(firm, (tx) => tx.run(change));
  const after = await read_list();
  expect(after.shown).not.toEqual(before.shown);
  for (const revision of after.revisions) expect(before.revisions).not.toContain(revision);
  expect(await read_list(zoe)).toEqual(neighbours);
  expect(neighbours.shown).toEqual([[], []]);
});
