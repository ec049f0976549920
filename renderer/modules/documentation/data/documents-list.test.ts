/*
 * Checks the incremental read of the documents list against a test back end. Each round reads the
 * active and trash lists through one query client, counts the requests for whole pages, and
 * compares the result with a full read that bypasses the cache. The rounds build on each other:
 * every change starts from the rows and revision that the previous round left in the cache, so
 * their order matters.
 */
import { QueryClient } from '@tanstack/react-query';
import { expect, test, vi } from 'vitest';
import { CHANGED_DOCUMENTS_MAX } from '#contract/documents/document-reads.ts';
import { anne, backend, firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document, insert } from '#e2e/sample-library.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { documents_list_query, read_all_documents } from './documents-list.ts';

set_up_page_firm();

test('after a change only its documents are read again, and the list is the same as if it had been read whole', async () => {
  const client = new QueryClient();
  const keys = make_query_keys(firm.company_id);
  const add = (title: string) =>
    in_firm(async (tx) => {
      // Each document gets a lot of its own, so the later update of `documents_lots` touches all
      // three.
      const lot = { company_id: firm.company_id, ouvert_le: '2026-01-01', canal: 'app' };
      return add_document(tx, { title, lot_id: await insert(tx, 'documents_lots', lot) });
    });
  // Added one after the other, not in parallel, because the list is ordered by creation and the
  // expected titles below depend on it.
  const [bail] = [await add('Bail'), await add('Courrier'), await add('Avenant')];
  const matter = await anne.rpc('creer_dossier', { p_label: 'Morvan' });
  await anne.rpc('set_document_dossiers', { p_document_id: bail, p_dossier_ids: [matter.data[0].dossier_id] });
  await anne.functions.invoke('classement/create-category', { body: { label: 'Baux', description: '' } });
  const body = { document_id: bail, categories: ['Baux'], etiquettes: ['loyer'] };
  await anne.functions.invoke('classement/remplacer', { body });

  // The spy lets requests through and only records them.
  const sent = vi.spyOn(globalThis, 'fetch');
  async function read_again() {
    sent.mockClear();
    const modes = ['active', 'trash'] as const;
    // A `staleTime` of 0 makes `fetchQuery` run the read even when the cached list still counts as
    // fresh.
    const lists = await Promise.all(
      modes.map((mode) => client.fetchQuery({ ...documents_list_query(keys, mode), staleTime: 0 })),
    );
    // Counted before the comparison below, whose full reads request pages too.
    const whole_reads = sent.mock.calls.filter(([url]) => String(url).includes('documents-page')).length;
    expect(lists).toEqual(await Promise.all(modes.map((mode) => read_all_documents(mode))));
    return { lists, whole_reads };
  }

  await read_again(); // The first rows of a short list are all of it, and name no revision.
  await read_again();
  // Between them these touch the document, its lot, its matter, the link to it, its tags and its
  // categories, then trash, restore and delete. The restore needs the document trashed just before
  // it.
  const changes = [
    `update documents set title = 'Bail signé' where title = 'Bail'`,
    `update documents_lots set libelle = 'Reprise'`,
    `update noeuds set label = 'Morvan 2' where label = 'Morvan'`,
    `update relations set date_fin = now()`,
    `update classement_etiquettes set recu_id = gen_random_uuid()`,
    'delete from classement_categories',
    `update documents set deleted_at = now() where title = 'Courrier'`,
    `update documents set deleted_at = null`,
    `delete from documents where title = 'Avenant'`,
  ];
  for (const change of changes) {
    const before = await read_again();
    // The previous change has been taken in already, so this round finds nothing that needs a
    // whole read.
    expect(before.whole_reads).toBe(0);
    await in_firm((tx) => tx.run(change));
    const after = await read_again();
    expect(after.whole_reads, change).toBe(0);
    // Without this, a statement that matched no row would pass unnoticed, since two unchanged
    // lists are equal as well.
    expect(after.lists, change).not.toEqual(before.lists);
  }
  await add('Requête');
  // The first list is the active one, latest first: Avenant is deleted, Courrier is back from the
  // trash and Bail has its new title.
  expect((await read_again()).lists[0]?.map(({ title }) => title)).toEqual(['Requête', 'Courrier', 'Bail signé']);

  // An edit of the copy in the cache doesn't outlive a read.
  client.setQueryData(documents_list_query(keys).queryKey, (held) => held?.map((row) => ({ ...row, title: 'Refusé' })));
  // The comparison inside `read_again` is what proves that the edited titles are gone; the count
  // shows that no whole read was needed for it.
  expect((await read_again()).whole_reads).toBe(0);

  // After so many changes, and after a restart, which may bring back an older copy, the list is read whole.
  await in_firm((tx) =>
    tx.run(
      `insert into documents (company_id, title, content_hash)
       select auth.company(), 'Pièce ' || piece, piece from generate_series(0, $1) as piece`,
      [CHANGED_DOCUMENTS_MAX],
    ),
  );
  // The series starts at 0, so it adds one document more than `CHANGED_DOCUMENTS_MAX`. Two whole
  // reads are one page for each of the two modes.
  expect((await read_again()).whole_reads).toBe(2);
  expect((await read_again()).whole_reads).toBe(0);
  await backend.database.as_owner((tx) => tx.run('update revisions set depuis = revision + 1'));
  // Moving `depuis` past the revision doesn't cause a whole read by itself; the next added
  // document does.
  expect((await read_again()).whole_reads).toBe(0);
  await add('Assignation');
  expect((await read_again()).whole_reads).toBe(2);
});
