/*
 * Checks how a stored view of the documents table is brought up to date: where the process columns
 * are inserted, how unusable input falls back to the default, and how former keys and ids of
 * matters are replaced by the current column and its labels.
 */
import { expect, test } from 'vitest';
import type { Matter } from '../data/matters.ts';
import {
  DOCUMENTS_PROCESS_COLUMNS,
  DOCUMENTS_TABLE_DEFAULT_VIEW,
  documents_view_config,
  INGESTION_IN_PROGRESS_UNMERGED_COLUMNS,
  insert_process_columns,
} from './documents-view-config.ts';

/**
 * Taken from the declared processes, so that the expected orders follow the registry when a
 * process is added.
 */
const [FIRST = '', ...OTHERS] = DOCUMENTS_PROCESS_COLUMNS;

test('missing process columns go after the classification; those that the user placed stay', () => {
  expect(insert_process_columns([FIRST, 'tags', 'title', 'categories_primary', 'status'])).toEqual([
    ...[FIRST, 'tags', 'title', 'categories_primary'],
    ...OTHERS,
    'status',
  ]);
  expect(insert_process_columns([...OTHERS, 'title', FIRST])).toEqual([...OTHERS, 'title', FIRST]);

  // This order has no anchor column, so the declared fields are appended first. Either anchor may
  // come last among them, hence the two accepted neighbours.
  const completed = insert_process_columns(['status']);
  expect(completed[0]).toBe('status');
  expect(['tags', 'categories_primary']).toContain(completed[completed.indexOf(FIRST) - 1]);
});

test('a damaged configuration gets the default order, and the ingestion view one column for each process', () => {
  expect(documents_view_config('damaged').columnOrder).toEqual(DOCUMENTS_TABLE_DEFAULT_VIEW.columnOrder);
  expect(DOCUMENTS_TABLE_DEFAULT_VIEW.columnVisibility).toMatchObject({ title: true, description: false });
  expect(INGESTION_IN_PROGRESS_UNMERGED_COLUMNS).toEqual([FIRST, ...OTHERS]);
});

test('a view saved against a former key of the matters column names the current one', () => {
  const config = documents_view_config({
    ...DOCUMENTS_TABLE_DEFAULT_VIEW,
    columnVisibility: { relation_table_dossiers: true, dossiers: false },
    sorts: [{ key: 'relation_piece_du_dossier', desc: false }],
  });
  // Both keys map to the same column; the value under the current key, `true`, must win over the
  // `false` under the former one.
  expect(config.columnVisibility).toEqual({ relation_table_dossiers: true });
  expect(config.sorts).toEqual([{ key: 'relation_table_dossiers', desc: false }]);
});

test('a view that was saved against the id of a matter names it, once its label is known', () => {
  const condition = { id: 'c', field: 'dossier_ids', operator: 'has_any_of', value: ['m1'] };
  const filterTree = { id: 'root', conjunction: 'and', children: [condition] };
  const conditions = (matters: Matter[]) =>
    documents_view_config({ ...DOCUMENTS_TABLE_DEFAULT_VIEW, filterTree }, matters).filterTree.children;
  expect(conditions([{ id: 'm1', label: 'Bail Dupont' }])).toEqual([
    { ...condition, field: 'relation_table_dossiers', value: ['Bail Dupont'] },
  ]);
  // An id without a known matter leaves the condition whole, field included, so that it can still
  // be converted later.
  expect(conditions([{ id: 'm2', label: 'Divorce Morvan' }])).toEqual([condition]);
});
