import { expect, test } from 'vitest';
import {
  color_rule_cell_style,
  color_rule_fill,
  default_color_rule,
  match_cell_color_rule,
  match_row_color_rule,
} from './color-rules.ts';
import { make_date_context } from './date-context.ts';
import { apply_filter_tree, count_valid_conditions } from './filter-apply.ts';
import { carry_operand_on_operator_change, field_operators, filter_value_options } from './filter-operators.ts';
import {
  add_filter_node,
  count_filter_nodes,
  filter_tree_from_flat,
  map_filter_conditions,
  remove_filter_node,
  reorder_filter_node,
  set_group_conjunction,
  update_filter_condition,
} from './filter-tree.ts';
import { condition, field, options, rows_of } from './sample-fields.ts';
import type {
  ColorRule,
  DelegatedReader,
  FieldDescriptor,
  FilterCondition,
  FilterConjunction,
  FilterGroup,
  FilterNode,
} from './types.ts';

const PARIS_6_MARCH = make_date_context(new Date('2024-03-06T10:00Z'), 'Europe/Paris');
const TODAY = { relative: { anchor: 'today', unit: 'day', offset: 0 } } as const;
const enumValues = options({ a: 'Ouvert', b: 'Clos' });
const SEVERAL = { cardinalite: 'multiple' } as const;

function group(id: string, conjunction: FilterConjunction, ...children: FilterNode[]): FilterGroup {
  return { id, conjunction, children };
}

function kept(descriptor: FieldDescriptor, node: FilterNode, values: unknown[]): unknown[] {
  const tree = group('root', 'and', node);
  return apply_filter_tree(rows_of(...values), [descriptor], tree, undefined, PARIS_6_MARCH).map((row) => row.v);
}

test.each<[FieldDescriptor, FilterCondition, unknown[], unknown[]]>([
  [field('text'), condition('contains', ' é '), ['ÉTÉ'], ['ete', null]],
  [field('text'), condition('is_not', 'bail'), ['bail '], ['Bail', ' ', null]],
  [field('text'), condition('not_ends_with', 'pdf'), ['pdf.doc'], ['a.PDF', '']],
  [field('text'), condition('is_empty'), [null, '\u00a0\n', []], [0, false, {}]],
  [field('text', { enumValues }), condition('is', 'a'), ['a'], ['b', 'Ouvert']],
  [field('text', { enumValues }), condition('is_not', 'a'), ['b'], ['a']],
  [
    field('adresse'),
    condition('starts_with', '3 rue'),
    [{ pays: 'FR', label_litteral: '3 rue Basse' }],
    [{ pays: '3 rue' }],
  ],
  [field('enum', { enumValues }), condition('is_any_of', ['a', '1']), ['a', 1], ['A', 'b']],
  [field('role'), condition('is_any_of', 'Gérant'), ['Gérant'], ['Associé']],
  [field('text_array'), condition('has_all_of', ['a', 'b']), [['b', 'a', 'c']], [['a'], 'a,b']],
  [field('text_array'), condition('has_none_of', ['a']), [['b'], 'a'], [['a'], []]],
  [field('text_array', { enumValues }), condition('has_any_of', ['a']), [['a']], [['b']]],
  [
    field('text_array', { cardinalite: 'multiple' }),
    condition('has_any_of', ['a']),
    [{ valeurs: ['a'], total: 9 }],
    [{}],
  ],
  [field('number'), condition('eq', '12,5'), [12.5, '12.5'], [12, 'x', true]],
  [field('number'), condition('gte', 0), [0, 1], [-1, '1 000', null]],
  [field('number'), condition('gt', 'abc'), [], [1]],
  [field('number', SEVERAL), condition('lt', 100), [[1200, 50]], [[1200], [], null]],
  [field('number', SEVERAL), condition('neq', 50), [[1200], [7, 8]], [[1200, 50], []]],
  [field('date', SEVERAL), condition('is', '2024-03-05'), [['2024-01-01', '2024-03-05']], [['2024-01-01']]],
  [field('date', SEVERAL), condition('is_empty'), [[], null], [['2024-01-01']]],
  [field('boolean'), condition('is_true'), [true], ['true', 1]],
  [field('boolean'), condition('is_false'), [false], [null, 0]],
  [field('date'), condition('on_or_before', '2024-03-05'), ['2024-03-05', '1999-01-01'], ['2024-03-06', '2024-02-30']],
  [field('timestamp'), condition('is', '2024-03-05'), ['2024-03-05T23:30'], ['2024-03-04T23:30']],
  [field('timestamp'), condition('is', TODAY), ['2024-03-05T23:30:00Z', '2024-03-06'], ['2024-03-06T23:30:00Z']],
  [field('timestamp'), condition('before', TODAY), ['2020-01-01T00:00Z', '2024-03-05T22:30Z'], ['2024-03-05T23:30Z']],
  [field('text', { hidden: true }), condition('is', 'a'), ['a'], ['b']],
])('%j filtered by %j keeps %j and drops %j', (descriptor, node, passing, failing) => {
  expect(kept(descriptor, node, [...failing, ...passing])).toEqual(passing);
});

function reader(statut: 'pret' | 'calcul'): DelegatedReader {
  return {
    operateurs: ['is_linked_to'],
    cleDeTri: () => null,
    correspond: (row) => row.v === 'a' || undefined,
    etat: () => ({ statut }),
  };
}

test.each<[FieldDescriptor, FilterCondition]>([
  [field('text'), condition('is', ' ')],
  [field('text'), condition('is', TODAY)],
  [field('text'), condition('gt', 1)],
  [field('text', { key: 'other' }), condition('is', 'x')],
  [field('text', { filterable: false }), condition('is', 'x')],
  [field('text', { filterOperators: ['contains'] }), condition('is', 'x')],
  [field('enum', { enumValues: [] }), condition('is', 'x')],
  [field('text_array'), condition('has_any_of', [])],
  [field('text', { lectureGlobale: reader('calcul') }), condition('is_linked_to', 'x')],
])('on %j the condition %j hides no row, in any group', (descriptor, node) => {
  const rows = rows_of('a');
  const tree = group('root', 'and', node, group('g', 'or', node), group('h', 'not', node));
  expect(apply_filter_tree(rows, [descriptor], tree)).toBe(rows);
});

test('groups combine their valid conditions, down to the deepest level that counts', () => {
  const text = field('text');
  const [is_a, unfinished] = [condition('is', 'a'), condition('is', '')];
  expect(kept(text, group('g', 'or', is_a, unfinished, condition('is', 'b')), ['a', 'b', 'c'])).toEqual(['a', 'b']);
  expect(kept(text, group('g', 'not', is_a, unfinished), ['a', 'b', null])).toEqual(['b', null]);
  expect(kept(field('text', { lectureGlobale: reader('pret') }), condition('is_linked_to', 'x'), ['a', 'b'])).toEqual([
    'a',
  ]);

  const nested = (depth: number): FilterGroup => group(`g${depth}`, 'and', depth === 1 ? is_a : nested(depth - 1));
  expect([8, 9].map((depth) => count_valid_conditions([text], nested(depth)))).toEqual([1, 0]);
  expect([8, 9].map((depth) => apply_filter_tree(rows_of('a', 'b'), [text], nested(depth)).length)).toEqual([1, 2]);
});

test('editing builds a new tree, and returns the same one when nothing changes', () => {
  const [a, b, c] = [condition('is', 'a', 'a'), condition('is', 'b', 'b'), condition('is', 'c', 'c')];
  const with_inner = (inner: FilterGroup) => group('root', 'and', a, inner);
  const tree = with_inner(group('g', 'or', b, c));

  expect(reorder_filter_node(tree, 'c', 'b', true)).toEqual(with_inner(group('g', 'or', c, b)));
  expect(remove_filter_node(tree, 'b')).toEqual(with_inner(group('g', 'or', c)));
  expect(set_group_conjunction(tree, 'g', 'not')).toEqual(with_inner(group('g', 'not', b, c)));
  expect(update_filter_condition(tree, 'c', { value: 'z' })).toEqual(
    with_inner(group('g', 'or', b, { ...c, value: 'z' })),
  );
  expect(tree).toEqual(with_inner(group('g', 'or', b, c)));

  for (const [moved, target] of ['ab', 'bc', 'bb'])
    expect(reorder_filter_node(tree, `${moved}`, `${target}`, true)).toBe(tree);
  expect(map_filter_conditions(tree, (node) => node)).toBe(tree);

  const almost_full = filter_tree_from_flat(Array(98).fill(a));
  expect(count_filter_nodes(add_filter_node(almost_full, 'root', b))).toBe(100);
  expect(add_filter_node(almost_full, 'root', group('g', 'or', b))).toBe(almost_full);
});

test('editors are offered the operators, operands and choices that suit the field', () => {
  expect(field_operators(field('number', { filterOperators: ['lt', 'contains', 'eq'] }))).toEqual(['lt', 'eq']);
  expect(carry_operand_on_operator_change(field('enum'), 'is', 'is_not', 'a')).toBe('a');
  expect(carry_operand_on_operator_change(field('enum'), 'is', 'is_any_of', 'a')).toEqual([]);
  const choices = filter_value_options(field('text_array'), rows_of(['zone', ' été', ''], 'x', ['été', 'Bail']));
  expect(choices.map(({ value }) => value)).toEqual(['Bail', 'été', 'zone']);
});

test('the first matching colour rule of each scope wins', () => {
  const status = field('enum', { enumValues });
  const rule: ColorRule = { fieldKey: 'v', op: 'eq', value: 'a', tone: 'error' };
  const row_rule: ColorRule = { ...rule, scope: 'row', color: 'serie-3' };
  const rules = [
    { ...rule, value: 'b' },
    { ...rule, fieldKey: 'gone', scope: 'row' as const },
    row_rule,
    rule,
    { ...rule },
  ];

  expect(match_cell_color_rule(rules, status, { v: 'a' })).toBe(rule);
  expect(match_row_color_rule(rules, [status], { v: 'a' })).toBe(row_rule);
  expect(match_cell_color_rule(rules, { ...status, filterable: false }, { v: 'a' })).toBeNull();

  expect(color_rule_cell_style(rule)).toEqual({ tone: 'error', fill: null });
  expect(color_rule_cell_style({ ...rule, color: '#A0b1C2' })).toEqual({
    tone: null,
    fill: 'color-mix(in srgb, #A0b1C2 12%, transparent)',
  });
  expect(color_rule_fill(row_rule, 'row')).toBe(
    'color-mix(in srgb, var(--color-dataviz-serie-3) 12%, var(--color-surface-core))',
  );
  expect(color_rule_fill({ ...rule, color: 'url(//x)' }, 'cell')).toContain('var(--color-error)');
});

test.each([
  [field('boolean'), ['is_true', null]],
  [field('number'), ['eq', 0]],
  [field('date'), ['is', '']],
  [field('statut', { enumValues }), ['is', 'a']],
  [field('text_array'), ['has_any_of', []]],
  [field('text_array', { enumValues }), ['has_any_of', ['a']]],
  [field('jsonb'), null],
])('a new colour rule on %j starts as %j', (descriptor, expected) => {
  const rule = default_color_rule(descriptor);
  expect(rule && [rule.op, rule.value]).toEqual(expected);
});
