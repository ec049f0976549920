import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { NotebookCreateRowRequest, NotebookListRowsRequest, NotebookRow, NotebookUpdateRowRequest } from './rows.ts';
import {
  NotebookAddColumnRequest,
  NotebookAddListValueRequest,
  NotebookCreateTableRequest,
  NotebookCreateTableResponse,
  NotebookSchema,
} from './schema.ts';

const ID = '11111111-1111-1111-1111-111111111111';
const PROVENANCE = {
  created_via: 'agent',
  created_credential: 'zmcp_0123456789abcdef',
  source_kind: null,
  source_id: null,
};
const NEW_TABLE = { table_kind: 'simple', label: ' Audiences ', description: 'Les audiences du cabinet' };
const TABLE_PREVIEW = {
  status: 'preview',
  table: { code: 'audiences', label: 'Audiences', description: 'Du cabinet', icon: null, table_kind: 'simple' },
  matches: [],
  quota: { tables_used: 3, tables_limit: 20 },
};
const STORED_COLUMN = {
  id: ID,
  attribute_id: ID,
  code: 'montant',
  label: 'Montant 2024',
  description: null,
  field_type: 'number',
  cardinality: 'unique',
  value_list_id: null,
  is_required: false,
  position: 0,
  ...PROVENANCE,
};
const NOW = '2026-01-31T10:00:00Z';
const STORED = { id: ID, created_at: NOW, updated_at: NOW, deleted_at: null, ...PROVENANCE };
const ROW = { ...STORED, table_id: ID, payload: { montant: 5 }, updated_via: null, updated_credential: null };

test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['a table without a description', NotebookCreateTableRequest, NEW_TABLE, { description: ' ' }],
  ['a classification named twice', NotebookCreateTableRequest, NEW_TABLE, { classification_types: ['a', 'a'] }],
  ['three classifications', NotebookCreateTableRequest, NEW_TABLE, { classification_types: ['a', 'b', 'c'] }],
  [
    'an icon of 41 characters',
    NotebookCreateTableRequest,
    { ...NEW_TABLE, icon: 'I'.repeat(40) },
    { icon: 'I'.repeat(41) },
  ],
  [
    'an accepted match without its kind',
    NotebookCreateTableRequest,
    { ...NEW_TABLE, acknowledged_matches: ['nature:fr.societe'] },
    { acknowledged_matches: ['societe'] },
  ],
  [
    'a preview of a table of entities',
    NotebookCreateTableResponse,
    TABLE_PREVIEW,
    { table: { ...TABLE_PREVIEW.table, table_kind: 'entity' } },
  ],
  [
    'a default cap above the highest one',
    NotebookCreateTableResponse,
    { ...TABLE_PREVIEW, table: { ...TABLE_PREVIEW.table, classification: [classification(10)] } },
    { table: { ...TABLE_PREVIEW.table, classification: [classification(11)] } },
  ],
  ['a far position', NotebookAddColumnRequest, { table_id: ID, position: 10_000 }, { position: 10_001 }],
  [
    'a value of 201 characters',
    NotebookAddListValueRequest,
    { value_list_id: ID, label: 'v'.repeat(200), description: 'd'.repeat(4000) },
    { label: 'v'.repeat(201) },
  ],
  ['a far page', NotebookListRowsRequest, { table_id: ID, offset: 100_000, filter_value: [5] }, { offset: 100_001 }],
  ['a credential of another form', NotebookRow, ROW, { created_credential: 'zmcp_0123456789ABCDEF' }],
])('refuses %s', (_, schema, accepted, change) => {
  expect(issues_of(schema, accepted)).toEqual([]);
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

function classification(plafond_defaut: number) {
  return { code: 'categories', plafond_defaut, plafond_max: 10, obligatoire: false, description: '' };
}

test('requests are sent trimmed and with their defaults', () => {
  expect(NotebookCreateTableRequest.parse(NEW_TABLE)).toEqual({
    ...NEW_TABLE,
    label: 'Audiences',
    classification_types: [],
    acknowledged_matches: [],
    preview: false,
  });
  expect(NotebookAddColumnRequest.parse({ table_id: ID })).toMatchObject({ cardinality: 'unique', is_required: false });
  expect(NotebookListRowsRequest.parse({ table_id: ID })).toMatchObject({ limit: 50, offset: 0, sort_desc: false });
});

const fields = (count: number, value: unknown = 0) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => [`c${index}`, value]));
/** The JSON text around one value under the key "a" takes 8 bytes. */
const text_of_bytes = (bytes: number) => ({ a: 'x'.repeat(bytes - 8) });
const endless: Record<string, unknown> = {};
endless['itself'] = endless;

test.each<[string, payload: object, accepted: boolean]>([
  ['no field', {}, true],
  ['60 fields', fields(60), true],
  ['61 fields', fields(61), false],
  ['a key of 65 characters', { ['k'.repeat(65)]: 0 }, false],
  ['65,536 bytes', text_of_bytes(65_536), true],
  ['65,537 bytes', text_of_bytes(65_537), false],
  ['40,000 characters of two bytes', { a: 'é'.repeat(40_000) }, false],
  ['a value that holds itself', endless, false],
])('a new row with %s is accepted: %s', (_, payload, accepted) => {
  expect(issues_of(NotebookCreateRowRequest, { table_id: ID, payload })).toHaveLength(accepted ? 0 : 1);
});

test('an update of a row must change something', () => {
  expect(issues_of(NotebookUpdateRowRequest, { row_id: ID, set: { a: null } })).toEqual([]);
  expect(issues_of(NotebookUpdateRowRequest, { row_id: ID, set: {} })).toHaveLength(1);
});

test('the schema can be read with the module off, and with a column whose code holds a digit', () => {
  expect(issues_of(NotebookSchema, { module_active: false, tables: [], value_lists: [] })).toEqual([]);

  const column = {
    ...STORED_COLUMN,
    code: 'montant_2024',
    deprecated_at: null,
    is_notebook_attribute: true,
  };
  const table = {
    ...STORED,
    code: 'firm.audiences',
    label: 'Audiences',
    description: null,
    icon: null,
    table_kind: 'simple',
    schema_version: 1,
    columns: [column],
  };
  const limits = {
    tables: 20,
    trashed_tables: 20,
    agent_daily_tables: 5,
    agent_daily_creations: 50,
    columns_per_table: 60,
    value_lists: 100,
    values_per_list: 200,
    rows_per_table: 10_000,
  };
  const schema = {
    module_active: true,
    field_types: ['text'],
    table_kinds: ['simple'],
    limits,
    tables: [table],
    trashed_tables: [{ id: ID, code: 'a', label: 'A', deleted_at: NOW }],
    value_lists: [],
  };
  expect(issues_of(NotebookSchema, schema)).toEqual([]);
});
