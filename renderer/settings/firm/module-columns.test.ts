import { expect, test } from 'vitest';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { module_default_columns } from './module-columns.ts';

const column = (key: string, more = {}): FieldDescriptor => ({ key, label: key, type: 'text', ...more });
const COLUMNS = [
  column('name'),
  column('note', { defaultHidden: true }),
  column('id', { hidden: true }),
  column('relation_table_a'),
  column('relation_table_b'),
];

test.each([
  [undefined, { name: true, note: false, relation_table_a: false, relation_table_b: false }],
  [['note', 'relation_table_b'], { name: false, note: true, relation_table_a: false, relation_table_b: true }],
])('with the default columns %j, an unmerged group is spread and hides the others of its source', (colonnes, shown) => {
  const relations = {
    group: 'relations',
    label_key: 'core.meta_field_groups.relations',
    labels: { fr: 'Relations', en: 'Relations' },
    columns: [],
    source: 'applicable_relations',
    merged: false,
    default_visible: false,
  } as const;
  const table = {
    id: 'contacts',
    champs_sql: ['name', 'note'].map((key) => ({ key, type: 'text' as const, label_key: key, sensitive: false })),
    disposition_colonnes: {
      layout: [{ column: 'name' }, { column: 'gone' }, relations],
      relationship_type_order: [],
      variants: [],
    },
    vue_par_defaut: colonnes && { colonnes },
  };
  expect(module_default_columns(table, COLUMNS)).toEqual({
    column_layout: ['name', 'relation_table_a', 'relation_table_b', 'note'].map((key) => ({ column: key })),
    columnVisibility: shown,
    relation_mode: 'entity_type',
  });
});
