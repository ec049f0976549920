import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { ColumnLayoutConfig, ModuleTableRef } from './column-defaults.ts';
import { McpToolSetRequest } from './installation-and-switches.ts';
import { VocabularyAddValueRequest, VocabularyUpdateValueRequest } from './vocabulary-values.ts';

const VALUE = { table_id: 'tons', code: 'fr.cordial' };
const NEW_VALUE = { table_id: 'tons', label: ` ${'a'.repeat(200)} ` };
const LAYOUT = { column_layout: [], columnVisibility: {}, relation_mode: 'entity_type' };
const GROUP = { group: 'dates', label: 'Dates', columns: [] };

test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['a nameless tool', McpToolSetRequest, { tool_name: 'a', actif: true }, { tool_name: ' ' }],
  ['a value code of 61 characters', VocabularyUpdateValueRequest, { ...VALUE, actif: false }, { code: 'a'.repeat(61) }],
  ['a value of 201 characters', VocabularyAddValueRequest, NEW_VALUE, { label: 'a'.repeat(201) }],
  ['a vocabulary of 33 characters', VocabularyAddValueRequest, NEW_VALUE, { table_id: 'a'.repeat(33) }],
  [
    'a table of 81 characters',
    ModuleTableRef,
    { module_id: 'seo', table_id: 'a'.repeat(80) },
    { table_id: 'a'.repeat(81) },
  ],
  [
    'a column that is a group as well',
    ColumnLayoutConfig,
    { ...LAYOUT, column_layout: [{ column: 'title', format: 'chips' }, GROUP] },
    { column_layout: [{ column: 'title', ...GROUP }] },
  ],
  ['201 columns', ColumnLayoutConfig, LAYOUT, { column_layout: Array(201).fill({ column: 'title' }) }],
  ['a column key of 201 characters', ColumnLayoutConfig, LAYOUT, { columnVisibility: { ['a'.repeat(201)]: true } }],
])('refuses %s', (_, schema, accepted, change) => {
  expect(issues_of(schema, accepted)).toEqual([]);
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

test('an update of a value must change a field, even if it only clears the description', () => {
  expect(issues_of(VocabularyUpdateValueRequest, VALUE)).toMatchObject([
    { message: 'Au moins un champ doit être modifié.' },
  ]);
  expect(issues_of(VocabularyUpdateValueRequest, { ...VALUE, description: null })).toEqual([]);
});
