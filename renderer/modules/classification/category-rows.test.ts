/*
 * Checks the table rows and the link options against one small shared hierarchy in which a
 * category has two parents.
 */
import { expect, test } from 'vitest';
import { category_rows, hierarchy_link_options } from './category-rows.ts';

const CATEGORIES = ['Fret', 'Été', 'droit', 'Port', 'Seule'].map((label) => ({
  id: label.toLowerCase(),
  label,
  source: 'custom',
  description: null,
}));
// A diamond: "Port" lies under "droit" by two ways. The last link names a category that is gone.
const LINKS = ['droit>fret', 'droit>été', 'fret>port', 'été>port', 'gone>seule'].map((link) => {
  // The defaults satisfy the type checker; each link above has both parts.
  const [parent_id = '', child_id = ''] = link.split('>');
  return { parent_id, child_id };
});

test('rows are in French order, and a sub-category counts once however it is reached', () => {
  // Port's 3 documents count once for droit although both Fret and Été lead to them: 0 + 2 + 0 + 3
  // = 5, not 8.
  const rows = category_rows(CATEGORIES, LINKS, new Map(Object.entries({ Fret: 2, Port: 3 })));
  expect(rows.map((row) => [row.label, row.doc_count, row.rollup_count, row.parents, row.children])).toEqual([
    ['droit', 0, 5, [], ['Fret', 'Été']],
    ['Été', 0, 3, ['droit'], ['Port']],
    ['Fret', 2, 5, ['droit'], ['Port']],
    ['Port', 3, null, ['Fret', 'Été'], []],
    ['Seule', 0, null, [], []],
  ]);
});

test('an unknown usage is not shown as zero', () => {
  const counts = category_rows(CATEGORIES, LINKS, undefined).flatMap((row) => [row.doc_count, row.rollup_count]);
  expect(new Set(counts)).toEqual(new Set([null]));
});

// For fret as parents, Port is left out because it already lies below Fret; droit stays, although
// it is linked already.
test.each([
  ['droit', 'parents', ['Seule']],
  ['port', 'children', ['Seule']],
  ['fret', 'parents', ['droit', 'Été', 'Seule']],
  ['fret', 'children', ['Été', 'Port', 'Seule']],
] as const)('the options for %s as %s close no cycle', (id, side, labels) => {
  expect(hierarchy_link_options(LINKS, CATEGORIES, id, side).map(({ value }) => value)).toEqual(labels);
});
