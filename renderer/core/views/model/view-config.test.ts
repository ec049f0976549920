/*
 * Checks that stored view configurations are read, repaired, limited, converted and cloned as
 * expected. `FULL` is the reference: it must come through the parser unchanged, and single keys
 * are then replaced with junk to show that the damage stays local. The later tests feed partial
 * records to the parser, so keys that are not given take their defaults.
 */
import { expect, test } from 'vitest';
import { DEFAULT_DATE_PATTERN } from './date-patterns.ts';
import { count_filter_nodes } from './filter-tree.ts';
import { condition } from './sample-fields.ts';
import type { ViewConfig } from './types.ts';
import { clone_view_config, DEFAULT_VIEW_CONFIG, parse_view_config } from './view-config.ts';
import { DEFAULT_TABLE_DISPLAY } from './view-settings.ts';

/**
 * `keys(3)` gives k0, k1 and k2. The names are distinct, so a shorter result comes from a limit
 * and not from the removal of duplicates.
 */
const keys = (count: number) => Array.from({ length: count }, (_, index) => `k${index}`);
const root = (...children: unknown[]) => ({ id: 'root', conjunction: 'and', children });
/**
 * It has no color or scope, so a rule that loses both in repair becomes equal to it.
 */
const RULE = { fieldKey: 'a', op: 'is', value: null, tone: 'info' } as const;

/**
 * Values must already be in the form that the parser returns, such as the group name `price`, or
 * the round trip fails. Zero sticky columns shows that a falsy count is kept and not replaced by
 * the default of 1.
 */
const FULL: ViewConfig = {
  template: 'kanban',
  globalFilter: 'bail',
  columnVisibility: { a: false },
  columnSizing: { a: 120 },
  expandedFieldFamilies: ['relations'],
  unmergedFieldKeys: ['a'],
  hiddenIconFieldKeys: ['b'],
  familyColumnSizing: { processes: 40 },
  columnOrder: ['b', 'a'],
  column_layout: [
    { column: 'a', format: 'text' },
    { group: 'price', label: 'Prix', columns: ['b'] },
  ],
  relation_mode: 'relationship_type',
  pivotKey: 'p',
  calendarGrain: 'week',
  groupKeys: [{ key: 'a', grain: 'custom', interval: 3 }],
  stickyColumnCount: 0,
  filterTree: {
    id: 'root',
    conjunction: 'or',
    children: [
      condition('is_any_of', ['x']),
      {
        id: 'g',
        conjunction: 'not',
        children: [condition('is', { relative: { anchor: 'week_start', unit: 'day', offset: -1 } }, 'd')],
      },
    ],
  },
  dateDisplay: 'datetime',
  dateFormat: { ...DEFAULT_DATE_PATTERN, relative: true },
  density: 'comfy',
  chartXKey: 'x',
  chartCategoryKey: 'c',
  chartMeasureKeys: ['m'],
  chartSplitKey: 's',
  statMeasureKey: 'n',
  statAggregate: 'avg',
  colorRules: [{ ...RULE, value: ['x'], color: '#aabbcc', scope: 'row' }],
  sorts: [{ key: 'a', desc: true }],
  tableDisplay: { ...DEFAULT_TABLE_DISPLAY, verticalBorders: true },
};

/**
 * Collects the value and the objects nested in it, by reference. Primitives give nothing, and a
 * cyclic value would never end.
 */
function objects_in(value: unknown): unknown[] {
  return typeof value === 'object' && value !== null ? [value, ...Object.values(value).flatMap(objects_in)] : [];
}

test('a full configuration survives storage, and its clone shares nothing with it', () => {
  // The extra `unknown` key has to disappear. Strict equality also fails on optional members that
  // are present but undefined.
  expect(parse_view_config(JSON.parse(JSON.stringify({ ...FULL, unknown: 1 })))).toStrictEqual(FULL);
  const clone = clone_view_config(FULL);
  expect(clone).toStrictEqual(FULL);
  const originals = objects_in(FULL);
  // `includes` compares objects by identity, so an empty result means that no nested object is
  // shared.
  expect(objects_in(clone).filter((object) => originals.includes(object))).toEqual([]);
});

test('whatever is stored under a key spoils no other key, and gives a configuration that reads back the same', () => {
  // `JSON.parse` creates an own key named `__proto__`, which an object literal would not do.
  const junk = [null, true, -1.5, 'x', [null, 1, [], {}], { a: {}, children: [] }, JSON.parse('{"__proto__": true}')];
  for (const value of junk) {
    expect(parse_view_config(value)).toEqual(DEFAULT_VIEW_CONFIG);
    for (const key of Object.keys(FULL)) {
      const parsed = parse_view_config({ ...FULL, [key]: value });
      // The key under test is set to 0 on both sides, so only the other keys are compared.
      expect({ ...parsed, [key]: 0 }).toEqual({ ...FULL, [key]: 0 });
      expect(parse_view_config(parsed)).toEqual(parsed);
    }
  }
  expect(DEFAULT_VIEW_CONFIG).toMatchObject({
    template: 'table',
    stickyColumnCount: 1,
    column_layout: null,
    filterTree: root(),
  });
});

// Each row holds a key, its stored value and the repaired one. In `groupKeys`, the empty key and
// the second `a` go first, then the limit cuts after k1; the interval 0 becomes null. In
// `colorRules`, the first rule only loses its color and scope, while a bad tone or operand drops
// the other two. In the first `filterTree` row, the text that is too long becomes null and the
// condition with a repeated id is dropped.
test.each<[keyof ViewConfig, unknown, unknown]>([
  ['columnOrder', ['a', 'b', 'a'], ['a', 'b']],
  ['columnOrder', ['a', 'x'.repeat(201)], []],
  ['columnOrder', keys(600), keys(500)],
  ['columnVisibility', { a: true, b: 'yes' }, {}],
  ['familyColumnSizing', { classification: 30, relations: 300, autre: 100 }, { relations: 300 }],
  ['expandedFieldFamilies', ['relations', 'classification', 'foo'], ['classification', 'relations']],
  ['stickyColumnCount', 1.5, 1],
  ['dateFormat', { ...DEFAULT_DATE_PATTERN, separator: '|' }, null],
  [
    'tableDisplay',
    { verticalStripes: true, horizontalBorders: 'no' },
    { ...DEFAULT_TABLE_DISPLAY, verticalStripes: true },
  ],
  ['sorts', [{ key: 'a', desc: true }, { key: 'a', desc: false }, { key: 'b' }], [{ key: 'a', desc: true }]],
  [
    'groupKeys',
    ['', 'a', 'a', ...keys(3)].map((key) => ({ key, interval: 0 })),
    ['a', ...keys(2)].map((key) => ({ key, grain: 'month', interval: null })),
  ],
  [
    'colorRules',
    [
      { ...RULE, color: 'red', scope: 'x' },
      { ...RULE, tone: 'candidate' },
      { ...RULE, value: true },
    ],
    [RULE],
  ],
  [
    'column_layout',
    [1, { column: 'a', format: 'x' }, { group: 'Prix', label: '', columns: ['b', 2] }, { group: 'g' }],
    [{ column: 'a' }, { group: 'price', label: '', columns: ['b'] }],
  ],
  [
    'filterTree',
    root(condition('is', 'x'.repeat(2001)), condition('is', 'same id'), { id: 'z' }),
    root(condition('is', null)),
  ],
  [
    'filterTree',
    root({ ...condition('is'), value: { relative: { unit: 'day', offset: 1, x: 1 } } }),
    root(condition('is', { relative: { anchor: 'today', unit: 'day', offset: 1 } })),
  ],
])('a stored %s is repaired (case %#)', (key, stored, expected) => {
  expect(parse_view_config({ [key]: stored })[key]).toEqual(expected);
});

test('long lists and large filters are cut to their limits', () => {
  let deep = root();
  // Each pass wraps the tree in one more group, which gives 20,000 levels: enough to strain a
  // reader that recurses without a limit.
  for (const id of keys(20_000)) deep = { ...root(deep), id };
  expect(count_filter_nodes(parse_view_config({ filterTree: deep }).filterTree)).toBe(8);

  const config = parse_view_config({
    filterTree: root(...keys(150).map((id) => condition('is', 'x', id))),
    sorts: keys(25).map((key) => ({ key, desc: true })),
    colorRules: Array(150).fill(RULE),
    chartMeasureKeys: keys(70),
    columnSizing: Object.fromEntries(keys(600).map((key) => [key, 80])),
  });
  const lists = [
    config.filterTree.children,
    config.sorts,
    config.colorRules,
    config.chartMeasureKeys,
    Object.keys(config.columnSizing),
  ];
  // In the order of `lists`: 99 of 150 conditions, 20 of 25 sorts, 100 of 150 rules, 64 of 70
  // measures and 500 of 600 widths.
  expect(lists.map((list) => list.length)).toEqual([99, 20, 100, 64, 500]);
});

test('the grouping and filters of older versions are converted', () => {
  const is_x = condition('is', 'x');
  // A lone condition is no valid tree, so `filters` is read instead; its two equal entries share
  // an id and become one.
  const older = { groupKey: 'k', groupGrain: 'week', filterTree: is_x, filters: [is_x, is_x], filterConjunction: 'or' };
  expect(parse_view_config(older)).toStrictEqual({
    ...DEFAULT_VIEW_CONFIG,
    groupKeys: [{ key: 'k', grain: 'week', interval: null }],
    filterTree: { ...root(is_x), conjunction: 'or' },
  });
  expect(parse_view_config({ groupKey: null, timelineGroupKey: 't' }).groupKeys).toMatchObject([{ key: 't' }]);
  // When both forms are stored, the current keys win over the older ones.
  expect(parse_view_config({ ...older, ...FULL })).toStrictEqual(FULL);
});
