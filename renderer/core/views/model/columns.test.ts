import { expect, test } from 'vitest';
import {
  entry_column_keys,
  is_layout_block,
  layout_item_id,
  normalize_column_layout,
  order_columns,
  resolve_column_layout_entries,
} from './column-layout.ts';
import { type LayoutDropPosition, move_entry_by_offset, move_in_column_layout } from './column-moves.ts';
import {
  build_family_column_entries,
  column_menu_entries,
  type FamilyFoldState,
  family_fold_sources,
  gather_family_keys,
  place_member_after_anchor,
  toggle_family_fold,
  toggle_member_merge,
} from './family-columns.ts';
import { field } from './sample-fields.ts';
import type { ColorRule, ColumnLayoutItem } from './types.ts';

const texts = (keys: string) => [...keys].map((key) => field('text', { key }));

function written(layout: readonly ColumnLayoutItem[]): string {
  return layout
    .map(
      (item) =>
        (is_layout_block(item) ? `${item.group}(${item.columns})` : item.column) +
        (item.format ? `/${item.format}` : ''),
    )
    .join(' ');
}

test('the first column stays first, unknown keys are ignored and new columns follow', () => {
  expect(order_columns(texts('abcd'), ['c', 'gone', 'a', 'c']).map(({ key }) => key)).toEqual([...'acbd']);
  expect(move_entry_by_offset([...'abc'], 1, 1, 1)).toEqual([...'acb']);
  expect([move_entry_by_offset([...'abc'], 1, -1, 1), move_entry_by_offset([...'abc'], 2, 1)]).toEqual([null, null]);
});

test('a saved layout places each visible column once and reports what it drops', () => {
  const fields = [...texts('abcd'), field('text', { key: 'h', hidden: true })];
  const saved: ColumnLayoutItem[] = [
    { column: 'b', format: 'chips' },
    { column: 'b' },
    { group: 'Prix', label: 'Prix', columns: ['c', 'b', 'gone'] },
    { group: 'price', label: 'Double', columns: ['a'] },
    { group: 'empty', label: 'Vide', columns: ['h'] },
  ];
  const { layout, removed_keys } = normalize_column_layout(saved, fields);
  expect(written(layout)).toBe('b/chips price(c) a d');
  expect(removed_keys).toEqual(['b', 'gone', 'price', 'h']);
  expect(resolve_column_layout_entries(saved, fields).map(layout_item_id)).toEqual(['b', 'group:price', 'a', 'd']);
});

const LAYOUT: ColumnLayoutItem[] = [
  { column: 'a', format: 'text' },
  { column: 'b' },
  { group: 'G', label: 'G', columns: ['c', 'd'] },
  { group: 'group_b', label: 'b', columns: ['e'], format: 'chips' },
];

test.each<[string, LayoutDropPosition, string, string]>([
  ['b', 'center', 'a', 'group_a(a,b)/text G(c,d) group_b(e)/chips'],
  ['a', 'center', 'b', 'group_b_(b,a) G(c,d) group_b(e)/chips'],
  ['a', 'center', 'c', 'b G(c,d,a) group_b(e)/chips'],
  ['a', 'before', 'd', 'b G(c,a,d) group_b(e)/chips'],
  ['a', 'after', 'group:G', 'b G(c,d) a/text group_b(e)/chips'],
  ['e', 'root', 'e', 'a/text b G(c,d) e/chips'],
  ['group:G', 'before', 'a', 'G(c,d) a/text b group_b(e)/chips'],
  ['group:G', 'after', 'e', written(LAYOUT)],
  ['group:G', 'center', 'a', written(LAYOUT)],
  ['e', 'center', 'group:group_b', written(LAYOUT)],
  ['a', 'after', 'gone', written(LAYOUT)],
])('dropping %s %s %s gives %s', (source, position, target, expected) => {
  expect(written(move_in_column_layout(LAYOUT, source, target, position))).toBe(expected);
});

const member = (key: string) => field('text_array', { key, label: key, group: 'classification' });
const [A, B, C] = [member('A'), member('B'), member('C')];
const DESCRIPTORS = [...texts('x'), A, ...texts('y'), B, C];
const MERGED: FamilyFoldState = { unmergedFieldKeys: [], expandedFieldFamilies: [] };

function folds(state: FamilyFoldState, colorRules: ColorRule[] = []) {
  return family_fold_sources({
    descriptors: DESCRIPTORS,
    visibleDescriptors: DESCRIPTORS,
    state,
    colorRules,
    folding: true,
  });
}

test('a family column takes the place of its first visible member, without those that have a colour rule', () => {
  const rule: ColorRule = { fieldKey: 'C', op: 'is_empty', value: null, tone: 'error' };
  const rules: ColorRule[] = [
    rule,
    { ...rule, fieldKey: 'A', scope: 'row' },
    { ...rule, fieldKey: 'B', op: 'has_any_of' },
  ];
  const entries = build_family_column_entries(DESCRIPTORS, folds(MERGED, rules), new Set('xyBC'));
  expect(entries.map(layout_item_id)).toEqual(['x', 'y', 'folder:classification', 'C']);
  expect(entry_column_keys(entries)).toEqual([...'xyABC']);
});

test('members and whole families fold and unfold', () => {
  const expanded: FamilyFoldState = { unmergedFieldKeys: [], expandedFieldFamilies: ['classification', 'relations'] };
  const after_toggle = (state: FamilyFoldState) => folds(state).map((entry) => toggle_family_fold(entry, state));
  expect(toggle_member_merge(B, expanded, [A, B, C])).toEqual({
    unmergedFieldKeys: ['A', 'C'],
    expandedFieldFamilies: ['relations'],
  });
  expect(toggle_member_merge(B, MERGED, [A, B, C]).unmergedFieldKeys).toEqual(['B']);
  expect(after_toggle(MERGED)).toEqual([{ ...MERGED, unmergedFieldKeys: [...'ABC'] }]);
  expect(after_toggle(expanded)).toEqual([{ ...MERGED, expandedFieldFamilies: ['relations'] }]);
});

test('members are kept together in the column order', () => {
  expect(gather_family_keys([...'AxByC'], [...'ABC'], 'B')).toEqual([...'xABCy']);
  expect(gather_family_keys([...'xAyC'], [...'ABC'], 'B')).toEqual([...'xACy']);
  expect(place_member_after_anchor([...'AxBy'], 'A', [B], new Set())).toEqual([...'xBAy']);
  expect(place_member_after_anchor([...'BxA'], 'A', [B], new Set())).toEqual([...'BxA']);
});

test('the icons menu lists a family column before its first merged member', () => {
  const input = {
    descriptors: DESCRIPTORS,
    columnVisibility: { y: false },
    columnOrder: ['C'],
    unmergedFieldKeys: ['C'],
  };
  const keys = (typeDeTable?: string) => column_menu_entries({ ...input, typeDeTable }).map(({ key }) => key);
  expect(keys('entites')).toEqual(['x', 'C', '__famille_classification', 'A', 'B']);
  expect(keys()).toEqual([...'xCAB']);
});
