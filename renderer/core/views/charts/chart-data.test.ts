/*
 * Checks the path from rows to chart data, then the limits, the data tables and the helpers for
 * ticks, colours and gauges. The first two tests share `FIELDS` and feed in untidy rows: numbers
 * as text, blanks, duplicates and missing members. The later ones build their input with `line`
 * and `times`, or list cases in a table. Expected values are written out in full, so a change of
 * order, rounding or limit shows up here.
 */
import { expect, test } from 'vitest';
import { field, options } from '../model/sample-fields.ts';
import type { Row } from '../model/types.ts';
import { bar_chart_data, EMPTY_VALUE_KEY, line_chart_data, line_exclusions, line_series } from './chart-data.ts';
import { cap_heatmap_rows, cap_line_series, cap_treemap_tree } from './chart-limits.ts';
import { gauge_table_model, heatmap_table_model, line_chart_table_model, treemap_table_model } from './chart-tables.ts';
import { gauge_range } from './gauge-range.ts';
import { integer_ticks } from './integer-ticks.ts';
import { x_positions, x_tick_indices } from './line-axis.ts';
import { series_color } from './series-colors.ts';
import type { LineSeries, TreemapNode } from './types.ts';

/**
 * `secret` is marked sensitive, so its values must not reach a chart. `tags` is no number field,
 * so naming it as a measure has no effect.
 */
const FIELDS = [
  field('date', { key: 'day' }),
  field('number', { key: 'fee', label: 'Honoraires' }),
  field('number', { key: 'cost', label: 'Frais' }),
  field('number', { key: 'secret', sensible: true }),
  field('enum', { key: 'state', enumValues: options({ a: 'Ouvert', b: 'Clos' }) }),
  field('text_array', { key: 'tags' }),
];
/**
 * The height is 1 throughout, because the tests that use this helper look at x values, counts and
 * joined texts.
 */
const line = (id: string, ...xs: (string | number)[]): LineSeries => ({
  id,
  label: id,
  points: xs.map((x) => ({ x, y: 1 })),
});
const times = <Item>(length: number, make: (index: number) => Item) =>
  Array.from({ length }, (_, index) => make(index));

test('lines: one per measure, or one per value of the split; rows left out are counted', () => {
  // The third row has a day but no readable fee, the fourth has no state and the last has no day.
  const rows = [
    { day: '2024-02-01', fee: '20', state: 'b', secret: 9 },
    { day: '2024-01-01', fee: 10, state: 'a' },
    { day: '2024-01-15', fee: {}, state: 'b' },
    { day: '2024-03-01', fee: 5 },
    { fee: 1, state: 'z' },
  ];
  const keys = (...chartMeasureKeys: string[]) => ({ chartXKey: 'day', chartSplitKey: 'state', chartMeasureKeys });
  const drawn = (...measures: string[]) =>
    line_series(rows, FIELDS, keys(...measures)).map(({ label, points }) => [label, ...points.map(({ y }) => y)]);

  // Dropping `tags` leaves one measure, so the split applies. Series follow the first appearance
  // of their value in the rows, hence b before a. Points are sorted by day, which puts the null of
  // 15 January before the 20 of 1 February.
  expect(drawn('fee', 'tags')).toEqual([
    ['Clos', null, 20],
    ['Ouvert', 10],
  ]);
  // Two measures switch the split off. The row without a state is now drawn, and the 9 in `secret`
  // comes out as null.
  expect(drawn('fee', 'secret')).toEqual([
    ['Honoraires', 10, null, 20, 5],
    ['Valeur', null, null, null, null],
  ]);
  expect(drawn('tags')).toEqual([]);
  // Four rows have a day, and one of those has no usable fee.
  expect(line_exclusions(rows, FIELDS, keys('fee'))).toEqual({ withoutAxis: 1, withoutMeasure: 1 });
});

test('bars: most rows first, rows without a category last, sums or counts', () => {
  const bars = (rows: Row[], chartCategoryKey: string, ...chartMeasureKeys: string[]) =>
    bar_chart_data(rows, FIELDS, { chartCategoryKey, chartMeasureKeys }).categories.map(({ label, values }) => [
      label,
      ...Object.values(values),
    ]);
  // 'constructor' is a name that plain objects inherit, so a careless lookup of labels or sums
  // would find a function. ' droit' repeats 'droit' within its row once trimmed, and 4 is no text.
  const rows = [
    { state: 'b', tags: ['droit', ' droit', 'fiscal', 4], fee: 0.1 },
    { state: 'a', tags: ['droit'], fee: 0.2, cost: 3 },
    { state: 'constructor', tags: [], fee: 7 },
    { state: 'constructor', tags: 'droit' },
    { state: ' ', tags: [' '] },
    { tags: null },
  ];
  // `tags` is no measure, so rows are counted. Open and closed tie at 1 and fall back to the order
  // of their keys, a before b.
  expect(bars(rows, 'state', 'tags')).toEqual([
    ['constructor', 2],
    ['Ouvert', 1],
    ['Clos', 1],
    ['(vide)', 1],
  ]);
  // 'droit' gets 0.1 + 0.2 without the binary rounding error. 'fiscal' has no cost in its only row
  // and shows null, not 0.
  expect(bars(rows, 'tags', 'fee', 'cost')).toEqual([
    ['droit', 0.3, 3],
    ['fiscal', 0.1, null],
    ['(vide)', 7, null],
  ]);
  // A number field cannot supply categories.
  expect(bars(rows, 'fee')).toEqual([]);
});

test('what exceeds the limits is cut and counted', () => {
  // The first row has a null state, so 2004 rows have a state of their own.
  const rows = times(2005, (index) => ({ day: `d${index}`, fee: index, state: index === 0 ? null : `s${index}` }));
  expect(line_chart_data(rows, FIELDS, { chartXKey: 'day', chartMeasureKeys: ['fee'] }).cut).toBe(5);
  // Each of the 2004 states makes a series of one point. 24 series remain, which leaves out 1980
  // points; the row without a state is not part of that count.
  expect(
    line_chart_data(rows, FIELDS, { chartXKey: 'day', chartMeasureKeys: ['fee'], chartSplitKey: 'state' }).cut,
  ).toBe(1980);
  // The 2004 states and the bar for the empty one make 2005. The empty bar stands last, so it is
  // among the 5 cut.
  const { categories, cut } = bar_chart_data(rows, FIELDS, { chartCategoryKey: 'state' });
  expect([categories.length, cut, categories.some(({ id }) => id === EMPTY_VALUE_KEY)]).toEqual([2000, 5, false]);

  const small = [line('a', 1, 2)];
  // Input within the limits must come back as the same object, not as an equal copy.
  expect(cap_line_series(small)).toBe(small);
  const cells = times(501, (index) => ({ column: `${index}`, value: index }));
  // 501 by 501 is 251,001 cells, just above what is kept.
  expect(cap_heatmap_rows(times(501, () => ({ id: '', label: '', cells }))).flatMap((row) => row.cells).length).toBe(
    250_000,
  );
});

test('a treemap is cut at 24 levels and 10,000 nodes', () => {
  const leaf = { id: 'l', label: 'l', value: 1 };
  // Builds a tree with one node per level, the leaf counting as a level.
  const chain = (levels: number): TreemapNode => (levels === 1 ? leaf : { ...leaf, children: [chain(levels - 1)] });
  const whole = chain(24);
  expect(cap_treemap_tree(whole)).toBe(whole);
  // The node at level 24 loses its children and keeps its own value, which makes the cut tree
  // equal to the one of 24 levels.
  expect(cap_treemap_tree(chain(30))).toEqual(whole);
  // The root counts as a node, so 9,999 children fit beside it.
  expect(cap_treemap_tree({ ...leaf, children: times(20_000, () => leaf) }).children).toHaveLength(9999);
});

test('data tables give every figure as text', () => {
  // The number 2 and the text '2' share a row. Two points of a series at the same x are joined in
  // one cell, and a series without a point there shows a dash.
  expect(line_chart_table_model([line('A', 1, 2, 2), { ...line('B', '2', 3), comparison: true }], '')).toMatchObject({
    columns: ['', 'A', 'B (comparaison)'],
    rows: [
      ['1', '1', '—'],
      ['2', '1 ; 1', '1'],
      ['3', '—', '1'],
    ],
  });
  const heat = (id: string, column: string) => ({ id, label: id, cells: [{ column, value: 0 }] });
  // Columns are gathered from all rows. A zero stays '0', so it cannot be mistaken for a missing
  // cell.
  expect(heatmap_table_model([heat('a', 'x'), heat('b', 'y')], '').rows).toEqual([
    ['a', '0', '—'],
    ['b', '—', '0'],
  ]);
  const tree = { id: '1', label: 'Tout', children: [{ id: '2', label: 'Baux', value: 12 }] };
  // Only the leaf has a row, titled with its path from the root.
  expect(treemap_table_model(tree, '').rows).toEqual([['Tout › Baux', '12']]);
  expect(gauge_table_model(7, 0, 10, undefined, '').rows).toEqual([['7', '7', '0', '10']]);
});

// A declared palette token wins over the id: 'abc' alone gives 4, with the token 2. A literal
// colour does not, and the number then comes from the id.
test.each([
  [undefined, 'abc', 4],
  [undefined, '__count', 3],
  ['#ff0000', '', 6],
  ['--color-dataviz-serie-2', 'abc', 2],
])('the colour declared as %s for %j is number %i', (declared, id, number) => {
  expect(series_color(declared, id)).toBe(`var(--color-dataviz-serie-${number})`);
});

// Fractions or no values at all give no ticks. Zero is included even when the values lie to one
// side of it, and the last tick may stay below the largest value, as 6 does for 7.
test.each([
  [[null], undefined],
  [[2.5, 3], undefined],
  [[0], [0]],
  [[7], [0, 2, 4, 6]],
  [
    [-3, 12],
    [0, 5, 10],
  ],
  [[-4], [-4, -3, -2, -1, 0]],
  [[1000], [0, 200, 400, 600, 800, 1000]],
])('the whole-number ticks of %j are %j', (values, ticks) => expect(integer_ticks(values)).toEqual(ticks));

// The first and last positions keep their ticks. With 12 values at least 3.5 apart the step is 4,
// and 8 is left out because it is only 3 away from 11.
test.each([
  [0, 0, []],
  [1, 0, [0]],
  [12, 0, [0, 2, 4, 6, 8, 10, 11]],
  [23, 0, [0, 3, 6, 9, 12, 15, 18, 22]],
  [12, 3.5, [0, 4, 11]],
])('%i x values, at least %d apart, have the ticks %j', (count, stride, indices) => {
  expect(x_tick_indices(count, stride)).toEqual(indices);
});

test('the dates of several series are merged in order; other orders are kept', () => {
  expect(x_positions([line('a', '2024-01', '2024-03'), line('b', '2024-02', '2024-03')])).toEqual([
    '2024-01',
    '2024-02',
    '2024-03',
  ]);
  // Sorted as text, 'avr.' would come first; month names keep the order in which they appear.
  expect(x_positions([line('a', 'janv.', 'févr.'), line('b', 'avr.')])).toEqual(['janv.', 'févr.', 'avr.']);
});

// Swapped bounds are put in order, so 70 lies 50 above the low of 20. Values outside are held at
// the nearest bound, equal bounds still get a span of 1, and a bound that is no number gives the
// range 0 to 1.
test.each([
  [70, 100, 20, { low: 20, high: 100, span: 80, amount: 50 }],
  [500, 0, 10, { amount: 10 }],
  [null, 5, 5, { span: 1, amount: 0 }],
  [-2, 3, Number.NaN, { low: 0, high: 1, amount: 0 }],
])('a gauge of %s from %d to %d', (value, min, max, range) =>
  expect(gauge_range(value, min, max)).toMatchObject(range),
);
