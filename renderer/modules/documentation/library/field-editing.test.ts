import { QueryClient } from '@tanstack/react-query';
import { expect, test } from 'vitest';
import { firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { add_document } from '#e2e/sample-library.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { category_create } from '#renderer/app/clients/classification.ts';
import { save_vocabulary_cap } from '#renderer/app/clients/classification-limits.ts';
import { write_document_date } from '../data/document-edits.ts';
import { MATTERS_RELATION_KEY } from '../data/document-tables.ts';
import {
  documents_list_query,
  is_partial_list,
  read_all_documents,
  refresh_edited_documents,
} from '../data/documents-list.ts';
import { matters_query, rpc_creer_dossier } from '../data/matters.ts';
import { documents_writer } from './field-editing.ts';

set_up_page_firm();

test('each cell of a document is written by its own call, and a refusal changes nothing', async () => {
  const [client, keys] = [new QueryClient(), make_query_keys(firm.company_id)];
  const row = { id: await in_firm((tx) => add_document(tx, { title: 'Bail' })) };
  await client.fetchQuery(matters_query(keys));
  // Created by a colleague, after the matters were read.
  await rpc_creer_dossier(' SCI Tilleuls ');
  const { commit, optimiste } = documents_writer(client, keys, { categories: [], cap: 2 });

  await commit(row, 'title', 'Bail commercial');
  await commit(row, 'document_date', '2026-03-14');
  // Its cell showed a month, and has to show the day at once.
  expect(optimiste(row, 'document_date', '2026-03-14')).toMatchObject({ document_date_precision: null });
  await commit(row, 'tags', ['loyer']);
  await commit(row, 'description', ' Neuf ans. ');
  await commit(row, MATTERS_RELATION_KEY, ['sci tilleuls']);

  await expect(commit(row, MATTERS_RELATION_KEY, ['Morvan'])).rejects.toThrow(/Dossier inconnu\s: Morvan\./);
  await expect(commit(row, 'title', '  ')).rejects.toThrow('Le titre ne peut pas être vide');
  await expect(commit(row, 'status', 'failed')).rejects.toThrow(/pas modifiable ici/);
  const mid_month = { date: '2026-03-14', precision: 'mois' } as const;
  await expect(write_document_date({ document_id: row.id, valeur: mid_month })).rejects.toThrow('Date indisponible');

  const kept = { title: 'Bail commercial', tags: ['loyer'], description: 'Neuf ans.', dossiers: ['SCI Tilleuls'] };
  expect(await read_all_documents('active')).toMatchObject([{ ...kept, document_date: '2026-03-14' }]);
  await commit({ ...row, document_date: '2026-03-14' }, 'document_date', '');
  expect(await read_all_documents('active')).toMatchObject([{ ...kept, document_date: null }]);
});

test('what two people add to one list of a document is kept, and a removal takes only its own value', async () => {
  const [client, keys] = [new QueryClient(), make_query_keys(firm.company_id)];
  const labels = ['Ancien', 'Premier', 'Second'];
  for (const label of labels) {
    await rpc_creer_dossier(label);
    await category_create(label, '');
  }
  await save_vocabulary_cap('documents', 'categories', 3);
  const { commit } = documents_writer(client, keys, { categories: labels, cap: 3 });
  const id = await in_firm((tx) => add_document(tx, { title: 'Partagé' }));
  const read = async () => (await read_all_documents('active')).find((row) => row.id === id) ?? { id };

  const lists = { dossiers: MATTERS_RELATION_KEY, categories_primary: 'categories_primary', tags: 'tags' };
  for (const key of Object.values(lists)) await commit({ id }, key, ['Ancien']);
  const seen_by_both = await read();
  for (const [column, key] of Object.entries(lists)) {
    await Promise.all(['Premier', 'Second'].map((label) => commit(seen_by_both, key, ['Ancien', label])));
    expect(await read()).toHaveProperty(column, expect.arrayContaining(labels));
    await commit(seen_by_both, key, []);
    expect(await read()).toHaveProperty(column, ['Premier', 'Second']);
  }

  // The cap counts what the document has now, not what the person saw.
  const within_two = documents_writer(client, keys, { categories: labels, cap: 2 });
  await expect(within_two.commit({ id }, 'categories_primary', ['Ancien'])).rejects.toThrow('Au maximum 2 catégories.');
});

test('a long list shows as it is read; a later read replaces it whole and keeps the unchanged rows', async () => {
  const client = new QueryClient();
  const keys = make_query_keys(firm.company_id);
  const query = documents_list_query(keys);
  await in_firm(async (tx) => {
    await tx.run('update documents set deleted_at = now()');
    await tx.run(
      `insert into documents (company_id, title, status, created_at)
       select auth.company(), n::text, 'processed', '2020-01-01' from generate_series(1, 1005) as n`,
    );
  });
  const shown: [count: number, is_partial: boolean][] = [];
  client.getQueryCache().subscribe((event) => {
    if (event.type !== 'updated' || event.action.type !== 'success') return;
    shown.push([event.query.state.data.length, is_partial_list(event.query.state)]);
  });

  await client.fetchQuery(query);
  const before = client.getQueryData(query.queryKey) ?? [];
  await in_firm((tx) => add_document(tx, { title: 'Nouveau' }));
  await client.fetchQuery({ ...query, staleTime: 0 });

  expect(shown).toEqual([
    [100, true],
    [1000, true],
    [1005, false],
    [1006, false],
  ]);
  const known = new Set(before);
  expect(client.getQueryData(query.queryKey)?.filter((row) => !known.has(row))).toMatchObject([{ title: 'Nouveau' }]);

  // After an edit only its row is read, although the list has shifted; the whole list is when the row has gone.
  const id = before[700]?.id ?? '';
  await in_firm(async (tx) => {
    await add_document(tx, { title: 'Plus tard' });
    await tx.run(`update documents set title = 'Renommé' where id = $1`, [id]);
  });
  await refresh_edited_documents(client, keys, [id]);
  expect(client.getQueryData(query.queryKey)?.filter((row) => !known.has(row))).toMatchObject([
    { title: 'Nouveau' },
    { id, title: 'Renommé' },
  ]);
  expect(client.getQueryState(query.queryKey)?.isInvalidated).toBe(false);
  await in_firm((tx) => tx.run('update documents set deleted_at = now() where id = $1', [id]));
  await refresh_edited_documents(client, keys, [id]);
  expect(client.getQueryState(query.queryKey)?.isInvalidated).toBe(true);
});
