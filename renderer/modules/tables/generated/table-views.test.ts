import { expect, test } from 'vitest';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { sql_table_by_regime } from '#renderer/manifest/table-lookups.ts';
import { status_condition } from '../fields/generated-fields.ts';
import { module_auto_widgets, table_auto_widgets } from './auto-widgets.ts';
import { approved_rows_filter, restore_handed_off_view, table_id_from_tab } from './table-view-blocks.ts';
import { hidden_rows_note } from './views-note.ts';

const TABLE = { id: 'people', natures: ['a', 'b'], labels: { fr: 'Gens', en: 'People' } };
const FIELDS: FieldDescriptor[] = [
  { key: 'seen', label: 'Vu le', type: 'date' },
  { key: 'born', label: 'Né le', type: 'date', sensible: true },
  { key: 'job', label: 'Métier', type: 'enum' },
];

test('an entity table gets a count for each nature, then splits and timelines, never of a sensitive field', () => {
  const views = module_auto_widgets(TABLE, FIELDS, translate, new Map([['a', 'Avocats']]));
  expect(views.map(({ name }) => name)).toEqual([
    'Nombre — Avocats',
    'Nombre — b',
    'Répartition — Gens par Métier',
    'Chronologie — Gens par Vu le',
  ]);
  expect(views[1]?.config.filterTree.children).toMatchObject([{ value: 'validee' }, { field: 'nature', value: 'b' }]);
  expect(module_auto_widgets({ ...TABLE, natures: ['a'] }, [], translate)).toMatchObject([
    { name: 'Nombre — Gens', config: { template: 'stat', filterTree: approved_rows_filter() } },
  ]);
});

test('a SQL table gets no widget for its classification or for a field that is never filled', () => {
  const views = table_auto_widgets(sql_table_by_regime('documents'), ['deleted_at'], translate, 'fr');
  expect(views.map(({ name }) => name)).toContain('Répartition — Documents par Statut');
  expect(views.filter(({ id }) => /deleted_at|categories_source/.test(id))).toEqual([]);
});

test('a handed-off figure is restored as a table, and only for its own table', () => {
  const views = module_auto_widgets(TABLE, [], translate);
  const restore = (resourceKind: string) =>
    restore_handed_off_view(TABLE, { resourceKind, viewId: views[0]?.id }, views, null);
  expect(restore('people')?.config.template).toBe('table');
  expect(restore('places')).toBeUndefined();
  expect(['table:a:v:1', 'table:a', 'table:ab:v'].map((id) => table_id_from_tab(id, 'a'))).toEqual(['v:1', null, null]);
});

test('the note counts the rows that a root status condition hides', () => {
  const rows = [{ statut: 'validee' }, { statut: 'candidate' }, { statut: 'candidate' }, { statut: 'archivee' }];
  const approved = approved_rows_filter();
  const proposed = { ...approved, children: [status_condition('c', 'candidate')] };
  expect(hidden_rows_note(approved, rows, translate)).toBe('2 fiches proposées non affichées par le filtre de statut');
  expect(hidden_rows_note(proposed, rows, translate)).toBe('1 fiche approuvée non affichée par le filtre de statut');
  expect(hidden_rows_note({ ...approved, conjunction: 'or' }, rows, translate)).toBeNull();
  expect(hidden_rows_note({ ...approved, children: [approved] }, rows, translate)).toBeNull();
});
