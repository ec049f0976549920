/*
 * Checks sorting, quick search and grouping together, on small rows built by the sample helpers,
 * whose value sits under the key "v" unless a test names other fields. Tables of cases cover the
 * rules of each field type. Separate tests cover what the types have in common: stable ties,
 * masked values, delegated readers whose answers change, and values of the wrong type. Expected
 * labels are French, so the locale is shared state that has to be restored after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { apply_filter_tree } from './filter-apply.ts';
import { filter_value_options, OPERATORS_BY_TYPE } from './filter-operators.ts';
import { filter_tree_from_flat } from './filter-tree.ts';
import { compare_french, french_ranks } from './french-order.ts';
import { quick_search_rows, table_search_text } from './quick-search.ts';
import { build_row_groups, type GroupingSpec, group_rows_by } from './row-groups.ts';
import { condition, field, options, rows_of } from './sample-fields.ts';
import { row_comparator, sort_rows, sort_summary_label } from './sorting.ts';
import type { DelegatedReader, FieldDescriptor, GroupGrain, ReaderState, Row } from './types.ts';
import { value_chips } from './value-chips.ts';

const ASCENDING = [{ key: 'v', desc: false }];
const enumValues = options({ a: 'Ouvert', b: 'Clos', c: 'Suspendu' });
const values_of = (rows: readonly Row[]) => rows.map((row) => row.v);

function by(descriptor: FieldDescriptor, grain: GroupGrain = 'month', interval: number | null = null): GroupingSpec {
  return { descriptor, grain, interval };
}

// The quick search test switches to English, which would otherwise carry over into the French
// labels expected further down.
afterEach(() => set_locale('fr'));

// Each case gives the field, the direction, the values and their expected order. Unreadable values
// such as 'abc' count as empty: last when ascending, first when descending, unless
// `videsEnDernier` holds them at the end. An enum sorts by label, so "Clos" (b) precedes "Ouvert"
// (a). Timestamps sort by instant: 00:30+02:00 is 22:30 UTC the day before, hence ahead of 23:00Z.
test.each<[FieldDescriptor, boolean, unknown[], unknown[]]>([
  [field('number'), false, [10, null, '9', 'abc', ''], ['9', 10, null, 'abc', '']],
  [field('number'), true, [10, null, '9', 'abc'], [null, 'abc', 10, '9']],
  [field('number', { videsEnDernier: true }), true, [null, '9', 10, 'abc'], [10, '9', null, 'abc']],
  [
    field('text'),
    false,
    ['', 'élan', 'lot 10', 'Ecole', 'lot 9', 'eau'],
    ['eau', 'Ecole', 'élan', 'lot 9', 'lot 10', ''],
  ],
  [field('text'), true, ['été', 'a', 'ETE', 'z'], ['z', 'été', 'ETE', 'a']],
  [field('enum', { enumValues }), false, ['a', 'b', 'd'], ['b', 'd', 'a']],
  [field('boolean'), false, [null, true, 'true', false], ['true', false, true, null]],
  [field('text_array'), false, [[], ['b', 'a'], ['a', 'z']], [['a', 'z'], ['b', 'a'], []]],
  [
    field('timestamp'),
    false,
    ['?', '2024-03-05T23:00Z', '2024-03-06T00:30+02:00'],
    ['2024-03-06T00:30+02:00', '2024-03-05T23:00Z', '?'],
  ],
])('%j, descending %j, sorts %j', (descriptor, desc, values, expected) => {
  const sorts = [{ key: 'v', desc }];
  expect(values_of(sort_rows(rows_of(...values), [descriptor], sorts))).toEqual(expected);
  // The comparator must agree with `sort_rows`, which takes another route through numeric keys.
  // The rows are built again because `sort` works in place and this check has to start from the
  // original order.
  expect(values_of(rows_of(...values).sort(row_comparator(sorts, [descriptor])))).toEqual(expected);
});

test('the fast French order is exactly that of the collator', () => {
  const pieces = [
    ..."aAeEéÉèoOœŒæßsçzZ019 -_'’.,/€°…«\u00a0\n\u0301\u00ad²ǆøłяй中😀",
    '00',
    '12',
    'oe',
    'ss',
    '9'.repeat(130),
  ];
  // A fixed seed gives the same texts on each run, so a failure can be reproduced. The product
  // stays far below 2^53, so the arithmetic is exact.
  let seed = 1;
  const random = (bound: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % bound;
  };
  // Each text joins zero to five pieces, so empty texts and duplicates occur as well.
  const texts = Array.from({ length: 8000 }, () =>
    Array.from({ length: random(6) }, () => pieces[random(pieces.length)]).join(''),
  );
  // Puts each character code from 0 to 0x24F between two letters, so that none depends on being
  // drawn at random.
  for (let code = 0; code < 0x250; code += 1) texts.push(`a${String.fromCharCode(code)}b`);

  // `sort` reorders `texts` itself, so from here on each index means the same text in `texts` and
  // in `ranks`.
  const ranks = french_ranks(texts.sort(compare_french));
  // In a sorted list, comparing neighbours is enough. Ranks must rise exactly where the collator
  // sees a difference and stay equal where it sees none. The last text is compared with itself,
  // which gives 0 on both sides.
  const disagreements = texts.filter((text, index) => {
    const next = texts[index + 1] ?? text;
    return Math.sign(Number(ranks[index]) - Number(ranks[index + 1] ?? ranks[index])) !== compare_french(text, next);
  });
  // Comparing with an empty list, not a count, makes a failure print the texts concerned.
  expect(disagreements).toEqual([]);
});

test('later sorts break ties, and a sort that cannot apply is skipped', () => {
  const rows = [
    { v: 'b', n: 1 },
    { v: 'a', n: 1 },
    { v: 'b', n: 2 },
  ];
  const fields = [
    field('text', { label: 'Nom' }),
    field('number', { key: 'n' }),
    field('text', { key: 'x', sortable: false }),
  ];
  // The first sort names no field and is ignored. Then v ascending puts "a" first, and n
  // descending decides between the two "b" rows.
  const sorts = [{ key: 'gone', desc: true }, ...ASCENDING, { key: 'n', desc: true }];
  expect(sort_rows(rows, fields, sorts)).toEqual([rows[1], rows[2], rows[0]]);
  // `toBe` asks for the very same list, not an equal copy.
  expect(sort_rows(rows, fields, [{ key: 'x', desc: true }])).toBe(rows);
  // The unknown sort is neither named nor counted: "Nom" comes first and one other sort remains.
  expect(sort_summary_label(sorts, fields)).toBe('Trié : Nom ↑ +1');
  expect(sort_summary_label(sorts, [])).toBeNull();
});

test('sorts and searches follow a delegated reader as its answers arrive', () => {
  // The reader below closes over these two variables, so assigning them changes its answers while
  // the reader, the field and the rows stay the same objects.
  let statut: ReaderState['statut'] = 'calcul';
  let keys: Record<string, string> = {};
  const lectureGlobale: DelegatedReader = {
    etat: () => ({ statut }),
    cleDeTri: (row) => keys[`${row.v}`],
    correspond: () => false,
  };
  const [rows, fields] = [rows_of(1, 2), [field('text_array', { lectureGlobale })]];
  const search = () => values_of(quick_search_rows(rows, fields, 'zola', undefined, table_search_text));
  // While the reader is not ready its sort does not apply, and the list itself comes back.
  expect(sort_rows(rows, fields, ASCENDING)).toBe(rows);
  expect(search()).toEqual([]);

  [statut, keys] = ['pret', { 1: 'Zola', 2: 'Hugo' }];
  expect(values_of(sort_rows(rows, fields, ASCENDING))).toEqual([2, 1]);
  // The rows hold only 1 and 2, and `correspond` answers false, so this match comes from the
  // reader's key "Zola".
  expect(search()).toEqual([1]);
  // The same list is sorted again with a new answer. Ranks kept from the previous sort would still
  // give [2, 1].
  keys = { 1: 'Balzac', 2: 'Hugo' };
  expect(values_of(sort_rows(rows, fields, ASCENDING))).toEqual([1, 2]);
});

test('the quick search looks in display texts, field by field, and follows edits and the language', () => {
  const fields = [
    field('text', { hidden: true }),
    field('enum', { key: 'state', enumValues }),
    field('boolean', { key: 'paid' }),
    field('date_precision', { key: 'date' }),
    field('text', { key: 'note', filterable: false }),
    field('number', { key: 'fee' }),
  ];
  const row = {
    v: 'Bail d’été',
    fee: 1350.5,
    state: 'b',
    paid: true,
    date: { date: '2024-03-01', precision: 'mois' },
    note: 'interne',
  };
  const rows = [{ v: null }, row];
  // The first five match despite spaces around them, capitals or a straight apostrophe. The others
  // must fail in French: "yes" is English, "ete" lacks its accents, "interne" is in a field that
  // cannot be filtered, and the last two would need text from two fields at once.
  const queries = [' ÉTÉ ', "d'été", 'clos', 'oui', 'mars 2024', 'yes', 'ete', 'interne', 'été clos', 'étéclos'];
  const amounts = ['1 350,5', '1350,5', '1350.5'];
  // Keeps the queries that find exactly one row; the row whose only value is null should never
  // match.
  const found = (asked = queries) => asked.filter((query) => quick_search_rows(rows, fields, query).length === 1);

  expect(quick_search_rows(rows, fields, '  ')).toBe(rows);
  expect(found()).toEqual([' ÉTÉ ', "d'été", 'clos', 'oui', 'mars 2024']);
  expect(found(amounts)).toEqual(amounts);
  expect(quick_search_rows([{ ...row, v: 'Vente' }], fields, 'bail')).toEqual([]);
  set_locale('en');
  // The same row objects are searched again, so text prepared for French must not be reused: "oui"
  // gives way to "yes", and "mars 2024" no longer matches.
  expect(found()).toEqual([' ÉTÉ ', "d'été", 'clos', 'yes']);
  // The table searches a column even when its first row is empty, but no booleans.
  expect(
    ['bail', 'clos', 'yes'].map((query) => quick_search_rows(rows, fields, query, undefined, table_search_text).length),
  ).toEqual([1, 1, 0]);
});

test('the quick search finds each of several values, and amounts however they are written', () => {
  const fields = [
    field('number', { key: 'fee', label: 'Durée (h)' }),
    field('number', { key: 'paid', cardinalite: 'multiple' }),
    field('date', { key: 'hearings', cardinalite: 'multiple' }),
    field('date_precision', { key: 'signed' }),
    field('text_array', { key: 'steps', enumValues }),
  ];
  const signed = { date: '2026-04-01', precision: 'jour' };
  const row = { fee: -1234.5, paid: [1200, 50.25], hearings: ['2027-01-11', '2027-02-15'], signed, steps: ['a', 'b'] };
  const queries = [
    '1234.5',
    '1234,5',
    '1 234,5',
    '234,50',
    '1\u202f2',
    '1 200,',
    '200,00',
    '50,25',
    '1.200 €',
    '(1 234,50)',
    '50,25 h',
    '50,25 %',
    '2027-02-15',
    '1er avril 2026',
    '1 avril 2026',
    'clos',
  ];
  // Near misses: a wrong decimal part, digits grouped in the wrong place, parentheses around an
  // amount that is not negative, or another unit.
  const others = ['1 234,05', '34,00', '27,00', '1 2345', '(1 200,00)', '1.200 j'];
  for (const rule of [undefined, table_search_text]) {
    const finds = (query: string) => quick_search_rows([row], fields, query, undefined, rule).length === 1;
    // One comparison checks both lists, since each query must be found and none of the others may
    // be.
    expect([...queries, ...others].filter(finds)).toEqual(queries);
  }
});

// Each expected text is a label and its number of rows. An interval of 0 gives groups ten wide,
// with the lower bound included. With 0.1, the value 0.3 must land in 0.3 – 0.4, although 0.3 /
// 0.1 is slightly below 3 in floating point. The 30th of February is no date, and 10 March 2024 is
// a Sunday, so it belongs to the week of 4 March.
test.each<[GroupingSpec, unknown[], string[]]>([
  [by(field('date'), 'day'), ['2024-04-01', '2024-04-11'], ['1er avril 2024 1', '11 avril 2024 1']],
  [
    by(field('date', { cardinalite: 'multiple' })),
    [['2024-03-04', '2024-03-05', '2024-01-01'], [], ['2024-03-06']],
    ['Janvier 2024 1', 'Mars 2024 2', 'Sans valeur 1'],
  ],
  [
    by(field('enum', { enumValues })),
    ['z', null, 'b', 'y', 'a', ' '],
    ['Ouvert 1', 'Clos 1', 'z 1', 'y 1', 'Sans valeur 2'],
  ],
  [
    by(field('text_array', { dynamicOptions: options({ z: 'Zone' }) })),
    [['f', 'f', ' '], ['f', 'é', 'z'], 'x'],
    ['Zone 1', 'é 1', 'f 2', 'Sans valeur 1'],
  ],
  [by(field('boolean')), [0, 'yes', 'true', false], ['Oui 1', 'Non 2', 'Sans valeur 1']],
  [by(field('number'), 'month', 0), [15, -5, '12,5', ' ', '10'], ['-10 – 0 1', '10 – 20 2', 'Sans valeur 2']],
  [by(field('number'), 'month', 0.1), [0.3, 0.25], ['0.2 – 0.3 1', '0.3 – 0.4 1']],
  [by(field('timestamp'), 'day'), ['2024-03-05T23:30'], ['5 mars 2024 1']],
  [by(field('date'), 'week'), ['2024-03-11', '2024-03-10'], ['Semaine du 4 mars 2024 1', 'Semaine du 11 mars 2024 1']],
  [by(field('date')), ['2024-03-10', '2023-12-31', '2024-02-30'], ['Décembre 2023 1', 'Mars 2024 1', 'Sans valeur 1']],
  [by(field('date'), 'quarter'), ['2024-11-02', '2024-03-31'], ['T1 2024 1', 'T4 2024 1']],
  [by(field('date'), 'custom'), ['2024-03-10'], ['À partir du 7 mars 2024 1']],
  [by(field('jsonb')), [1, 2], ['Valeur 2']],
])('%j groups %j', (spec, values, expected) => {
  expect(group_rows_by(rows_of(...values), spec).map(({ label, rows }) => `${label} ${rows.length}`)).toEqual(expected);
});

test('groups nest three levels deep, each under a path of its own', () => {
  // Four rules are given on purpose: the group at depth 2 must have no children, so the fourth is
  // ignored.
  const specs = ['v', 'w', 'x', 'y'].map((key) => by(field('text', { key })));
  const [fr, with_slash] = build_row_groups([{ v: 'fr', w: 'a' }, { v: 'fr/a' }], specs);
  expect(fr?.children[0]?.children).toMatchObject([{ key: null, depth: 2, path: '/fr/a/\u0000∅', children: [] }]);
  expect(fr?.children[0]?.path).toBe('/fr/a');
  // Without escaping, the key "fr/a" would get the path of "a" under "fr".
  expect(with_slash?.path).not.toBe('/fr/a');
});

test.each<Partial<FieldDescriptor>>([
  { sensible: true },
  { write_only_secret: true },
  { condition: { attribut_code: 'forme', valeur: 'SA' } },
])('a value masked by %j shows through no search, filter, sort, group or list of choices', (mask) => {
  const secret = field('text', mask);
  const rows = rows_of('zeta', 'alpha');
  expect(quick_search_rows(rows, [secret], 'zeta')).toEqual([]);
  expect(quick_search_rows(rows, [secret], 'zeta', undefined, table_search_text)).toEqual([]);
  expect(apply_filter_tree(rows, [secret], filter_tree_from_flat([condition('contains', 'z')]))).toEqual([]);
  // An ascending sort that could read the values would put "alpha" first; the unchanged order
  // shows that both count as empty.
  expect(sort_rows(rows, [secret], ASCENDING)).toEqual(rows);
  expect(group_rows_by(rows, by(secret))).toEqual([{ key: null, label: 'Sans valeur', rows }]);
  expect(filter_value_options(field('text_array', mask), rows_of(['zeta']))).toEqual([]);
});

test('a value of the wrong type never throws and never loses its row', () => {
  const loop: unknown[] = [];
  loop.push(loop);
  // Each of these breaks a careless conversion: the first two cannot be turned into text without
  // throwing, the loop contains itself, an invalid date throws when written in ISO form, and the
  // long run of nines becomes Infinity as a number.
  const hostile = [
    { toString: 1 },
    [Object.create(null)],
    loop,
    Number.NaN,
    1e308,
    new Date(Number.NaN),
    '9'.repeat(100_000),
  ];
  // The two extreme dates are the limits of what a JavaScript `Date` can hold, so a step beyond
  // them gives an invalid date.
  const rows = rows_of(
    ...hostile,
    undefined,
    true,
    '+275760-09-13T00:00:00Z',
    '-271821-04-20T00:00:00Z',
    '2024-03-05Tx',
  );

  for (const [type, operators] of Object.entries(OPERATORS_BY_TYPE)) {
    const descriptor = field(type as FieldType);
    expect(sort_rows(rows, [descriptor], ASCENDING)).toHaveLength(rows.length);
    for (const grain of ['week', 'month', 'custom'] as const) {
      // The lists among the values hold one item each, so no row can join two groups and the total
      // must match exactly.
      expect(group_rows_by(rows, by(descriptor, grain)).flatMap((group) => group.rows)).toHaveLength(rows.length);
    }
    // The calls from here on have no expectation: the test fails if one of them throws.
    quick_search_rows(rows, [descriptor], 'x');
    for (const value of hostile) value_chips(descriptor, value);
    for (const operator of operators) {
      const conditions = ['1', ['1'], '2024-03-05'].map((value) => condition(operator, value));
      apply_filter_tree(rows, [descriptor], filter_tree_from_flat(conditions, 'or'));
    }
  }
});
