/*
 * Tests the mapping between a kind of universal classification and its stored code, in both
 * directions. The first test passes invented modules to produce repeated, missing and conflicting
 * codes. The second leaves the list out and so depends on the codes that the real manifest
 * declares.
 */
import { expect, test } from 'vitest';
import {
  classification_kind_of,
  require_universal_classification_code,
  rows_of_universal_classification,
  universal_classification_code,
} from './classification-lookups.ts';

/**
 * Free entry is set to the opposite of the hierarchy flag because the lookup accepts only such
 * pairs.
 */
const declares = (persisted_code: string, is_hierarchical: boolean, owner = 'universal') => ({
  classification_types: [{ persisted_code, owner, is_hierarchical, allows_free_entry: !is_hierarchical }],
});
/**
 * Two modules declare 'categories' on purpose: the same code given twice is not a conflict.
 */
const MODULES = [declares('categories', true), declares('categories', true), declares('etiquettes', false)];

test('a kind has the one code that all modules give it', () => {
  expect(universal_classification_code('hierarchique', MODULES)).toBe('categories');
  expect(['etiquettes', 'dossiers'].map((code) => classification_kind_of(code, MODULES))).toEqual([
    'entree_libre',
    null,
  ]);
  const rows = [{ code: 'categories' }, { code: 'etiquettes' }];
  expect(rows_of_universal_classification('entree_libre', rows, MODULES)).toEqual([{ code: 'etiquettes' }]);

  // 'rubriques' is a second hierarchical code and makes that kind ambiguous; 'firme' belongs to
  // the firm, so it is ignored and free entry keeps its single code.
  const ambiguous = [...MODULES, declares('rubriques', true), declares('firme', false, 'firm')];
  expect(universal_classification_code('hierarchique', ambiguous)).toBeNull();
  expect(universal_classification_code('entree_libre', ambiguous)).toBe('etiquettes');
  // An ambiguous kind has a null code, which no row carries, so the result is empty even though a
  // 'categories' row exists.
  expect(rows_of_universal_classification('hierarchique', rows, ambiguous)).toEqual([]);
  expect(() => require_universal_classification_code('hierarchique', ambiguous)).toThrow('« hierarchique » absent');
});

test('without a list of modules, the manifest is searched', () => {
  expect(universal_classification_code('hierarchique')).toBe('categories');
  expect(require_universal_classification_code('entree_libre')).toBe('etiquettes');
  expect(classification_kind_of('categories')).toBe('hierarchique');
  expect(rows_of_universal_classification('entree_libre', [{ code: 'etiquettes' }, { code: 'x' }])).toHaveLength(1);
});
