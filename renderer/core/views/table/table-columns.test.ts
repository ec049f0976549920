import { expect, test } from 'vitest';
import type { FieldDescriptor, FilterTree } from '../model/types.ts';
import { column_filter_candidates, column_filter_tree, merge_column_filter } from './column-filter.ts';
import { can_add_in_family, family_chips, row_identity_label } from './family-values.ts';
import {
  type ColumnSettings,
  elastic_column_key,
  pinned_field_count,
  sticky_count,
  table_columns,
} from './table-columns.ts';

const field = (key: string, more: Partial<FieldDescriptor> = {}): FieldDescriptor => ({
  key,
  label: key,
  type: 'text',
  ...more,
});
const member = (key: string) => field(key, { type: 'text_array', group: 'classification' });
const FIELDS = [field('title'), member('tags'), field('city'), member('areas')];
const FAMILY = '__famille_classification';
const BLOCK: ColumnSettings = {
  column_layout: [
    { column: 'title' },
    { group: 'gone', label: 'Vide', columns: ['unknown'] },
    { group: 'where', label: 'Lieu', columns: ['city', 'tags'] },
  ],
};

test.each<[string, ColumnSettings, string[], string[]]>([
  ['only entity tables merge families', {}, [], ['title', 'tags', 'city', 'areas']],
  ['a family stands at its first member', { typeDeTable: 'entites' }, [], ['title', FAMILY, 'city']],
  [
    'an unmerged member leaves it',
    { typeDeTable: 'entites', unmergedFieldKeys: ['tags'] },
    [],
    ['title', 'tags', 'city', FAMILY],
  ],
  [
    'an expanded family has no column',
    { typeDeTable: 'entites', expandedFieldFamilies: ['classification'] },
    [],
    ['title', 'tags', 'city', 'areas'],
  ],
  ['a block is one column, an empty one none', BLOCK, [], ['title', '__group_where', 'areas']],
  ['an expanded block gives its members', BLOCK, ['__group_where'], ['title', 'city', 'tags', 'areas']],
])('%s', (_, settings, expanded, keys) => {
  expect(table_columns(FIELDS, settings, new Set(expanded)).map(({ descriptor }) => descriptor.key)).toEqual(keys);
});

test('pinning and the elastic column go by fields, of which a merged column holds several', () => {
  const columns = table_columns(FIELDS, { typeDeTable: 'entites' }, new Set());
  expect([0, 1, 2, 3, 4, 99, Number.NaN].map((count) => sticky_count(columns, count))).toEqual([0, 1, 2, 2, 3, 3, 1]);
  expect(pinned_field_count(columns, 2)).toBe(3);
  expect(elastic_column_key(columns, 'areas')).toBe(FAMILY);
  expect(elastic_column_key(table_columns(FIELDS, BLOCK, new Set(['__group_where'])), 'city')).toBeUndefined();
});

test('a column filter edits its own conditions in place and leaves the rest of the tree alone', () => {
  const condition = (id: string, key: string, value = '') => ({ id, field: key, operator: 'is' as const, value });
  const group = { id: 'g', conjunction: 'or' as const, children: [condition('inner', 'title')] };
  const tree: FilterTree = {
    id: 'root',
    conjunction: 'and',
    children: [condition('a', 'title'), condition('b', 'tags'), group, condition('c', 'city')],
  };
  const candidates = column_filter_candidates(field('city'), FIELDS);
  expect(candidates.map(({ key }) => key)).toEqual(['city', 'title']);
  expect(column_filter_tree(tree, candidates).children.map(({ id }) => id)).toEqual(['a', 'c']);

  const [added, changed] = [condition('new', 'city'), condition('a', 'title', 'Bail')];
  expect(merge_column_filter(tree, candidates, { id: 'root', conjunction: 'or', children: [added, changed] })).toEqual({
    id: 'root',
    conjunction: 'or',
    children: [changed, condition('b', 'tags'), group, added],
  });
});

test.each<[Partial<FieldDescriptor>, unknown, boolean, boolean]>([
  [{ type: 'enum' }, ' ', true, true],
  [{ type: 'enum' }, 'a', true, false],
  [{ type: 'text_array' }, [], false, false],
  [{ type: 'text_array', ajoutRelation: { monter: () => null } }, [], false, true],
  [{ type: 'text_array', maxSelected: 1 }, ['a'], true, false],
  [{ type: 'text_array', dynamicOptions: [] }, [], true, false],
  [{ type: 'text_array', dynamicOptions: [], onCreateOption: async () => null }, [], true, true],
])('a family member %j holding %j (handler: %j) is offered: %j', (more, value, has_commit, offered) => {
  expect(can_add_in_family(field('f', more), value, has_commit)).toBe(offered);
});

test('process chips bear the name of the process, those that need attention first', () => {
  const states = ['succeeded', 'pending', 'failed'] as const;
  const enumValues = states.map((state) => ({ value: state, label: `état ${state}`, processState: state }));
  const members = ['a', 'b', 'c'].map((key) => field(key, { type: 'statut', group: 'processes', enumValues }));
  const chips = family_chips('processes', members, { a: 'succeeded', b: 'pending', c: 'failed' });
  expect(chips.map(({ label }) => label)).toEqual(['c', 'b', 'a']);
  expect(chips[0]).toMatchObject({ title: 'c — état failed', srLabel: 'état failed' });
});

test('a row is named by its first readable text, never by an identifier or a masked value', () => {
  const fields = [field('id'), field('iban', { sensible: true }), field('title')];
  const row = { id: '3f2b8c1e-5d4a-4b6f-8a7c-9e0d1f2a3b4c', iban: 'FR76 3000' };
  expect(row_identity_label(row, fields)).toBe('la ligne');
  expect(row_identity_label({ ...row, title: ` Bail \n ${'x'.repeat(200)}` }, fields)).toBe(`Bail ${'x'.repeat(115)}`);
});
