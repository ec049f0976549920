import { expect, test } from 'vitest';
import { apply_category_links_change, expand_category_labels } from './category-links.ts';
import { CATEGORY_LIST_FIELDS, TAG_FIELDS } from './classification-fields.ts';
import { validate_cap_input } from './vocabulary-caps.ts';

test('links are removed before others are added, and the first failure stops the rest', async () => {
  const calls: string[] = [];
  const write = (sign: string) => async (parent: string, child: string) => {
    if (child === 'F') throw new Error('refused');
    calls.push(`${sign}${parent}${child}`);
  };
  const apply = (side: 'parents' | 'children', before: string, after: string) =>
    apply_category_links_change(
      { category_id: 'X', side, before: [...before], after: [...after] },
      new Set('XABCF'),
      write('-'),
      write('+'),
    );
  expect(await apply('parents', 'AC', 'BBC')).toEqual({ added: 1, removed: 1 });
  await expect(apply('children', 'A', 'Z')).rejects.toThrow('category_unknown');
  await expect(apply('children', 'AFC', 'B')).rejects.toThrow('refused');
  expect(calls).toEqual(['-AX', '+BX', '-XA']);
});

test('a label is widened by its descendants, breadth first and without repeats', () => {
  const categories = [...'ABCD'].map((label) => ({ id: `#${label}`, label }));
  const links = ['AB', 'BD', 'AC'].map(([parent, child]) => ({ parent_id: `#${parent}`, child_id: `#${child}` }));
  expect(expand_category_labels(links, categories, ['a', 'A', 'free'])).toEqual(['a', 'free', 'B', 'C', 'D']);

  // "Old" is what B was called, and "C" was once D's name: the category that has the name now wins.
  const former = [
    { id: '#B', label: 'Old' },
    { id: '#D', label: 'C' },
  ];
  const widened = (label: string) => expand_category_labels(links, categories, [label], former).toSorted();
  expect(['B', 'Old', 'A', 'C'].map(widened)).toEqual([
    ['B', 'C', 'D', 'Old'],
    ['B', 'C', 'D', 'Old'],
    ['A', 'B', 'C', 'D', 'Old'],
    ['C'],
  ]);
});

const RANGE = 'Saisissez un nombre entier entre 1 et 10.';

test.each([
  [' 3 ', { ok: true, valeur: 3 }],
  ['', { ok: false, motif: RANGE }],
  ['abc', { ok: false, motif: RANGE }],
  [11, { ok: false, motif: `11 est hors de la plage autorisée. ${RANGE}` }],
  ['0.5', { ok: false, motif: `Le nombre de Catégories est un nombre entier. ${RANGE}` }],
])('the typed cap %j', (input, outcome) => expect(validate_cap_input(input, 10)).toEqual(outcome));

test('the presentations fit the declared columns of tags and categories', () => {
  expect(TAG_FIELDS[0]?.lockedReason).toMatch(/^Renommer une étiquette/);
  expect(CATEGORY_LIST_FIELDS.find(({ key }) => key === 'source')?.enumValues?.[0]?.label).toBe('CNB');
});
