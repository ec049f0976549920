/*
 * Tests the functions that turn a comparison payload into columns, rows and the column kept for
 * each field. Every record built here has a single cell, `titre`, whose state decides whether its
 * column counts as having a value.
 */
import { expect, test } from 'vitest';
import type { ComparisonCell, ComparisonRecord } from '#contract/documents/comparison-and-duplicates.ts';
import { comparison_columns, comparison_rows, effective_choices, kept_column_index } from './comparison-rows.ts';

const TITLE = { code: 'titre', merge_mode: 'choice' } as const;

/** Without an id, the record is the new file. */
function record(record_id: string | null, state: ComparisonCell['state'] = 'value'): ComparisonRecord {
  return {
    role: record_id ? 'existing' : 'new',
    record_id,
    label: '',
    meta: { size_bytes: null, date: null },
    status: null,
    in_trash: false,
    match: null,
    revision: null,
    cells: { titre: { state, origin: null, human: false } },
  };
}
const columns_of = (records: ComparisonRecord[]) => comparison_columns({ version: 1, fields: [], records });

test('one new file comes first, then at most ten existing records', () => {
  const existing = Array.from({ length: 11 }, (_, index) => record(`id-${index}`));
  // The new records come last and twice: the first of them must still take rank 0, and the second
  // must vanish. Of the eleven existing ones, `id-10` is cut off.
  const columns = columns_of([...existing, record(null), record(null)]);
  expect(columns.map(({ rang }) => rang)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
  expect(columns.at(-1)?.record.record_id).toBe('id-9');
});

test('a field shows once and read-only, and not at all without a descriptor', () => {
  // The second `titre` repeats a code and is dropped despite its other merge mode. `constructor`
  // is inherited by every plain object, so a lookup without an own-property test would give it a
  // row.
  const fields = [TITLE, { ...TITLE, merge_mode: 'union' as const }, { ...TITLE, code: 'constructor' }];
  const descriptor = { key: 'titre', label: 'Titre', type: 'text' } as const;
  expect(
    comparison_rows({ version: 1, fields, records: [] }, { titre: { ...descriptor, provenance_valeurs: {} } }),
  ).toEqual([{ champ: TITLE, descriptor: { ...descriptor, readOnly: true } }]);
});

// Each case gives the records, the kept id, the chosen column and the expected column. In the last
// one, choice 2 points past two columns, so the default applies: the kept record `a`, at index 1.
test.each([
  ['the kept record’s', [record(null), record('a'), record('b')], 'b', undefined, 2],
  ['the first existing record’s when the kept one is unknown', [record(null), record('a')], 'x', undefined, 1],
  ['the first there is', [record(null, 'pending_processing'), record('a'), record('b', 'empty')], 'b', undefined, 1],
  ['the new file’s when none has one', [record(null, 'empty'), record('a', 'not_readable')], 'a', undefined, 0],
  ['the kept record’s when there is no new file', [record('a', 'empty'), record('b', 'empty')], 'b', undefined, 1],
  ['the chosen one', [record(null, 'empty'), record('a')], 'a', 0, 0],
  ['not one outside the columns', [record(null), record('a')], 'a', 2, 1],
])('the value kept is %s', (_name, records, kept, choice, expected) => {
  const columns = columns_of(records);
  const choices = choice === undefined ? undefined : { titre: choice };
  expect(effective_choices(columns, [TITLE], kept_column_index(columns, kept), choices)).toEqual({ titre: expected });
});
