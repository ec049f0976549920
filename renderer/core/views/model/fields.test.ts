/*
 * Pins down the rules of the field model with small descriptors and rows: editability, resolution
 * per row, visibility, choice of templates, statistics, groups, families and chips. A descriptor
 * built by `field` without a key reads the row member `v`, which is why `v` recurs in rows and
 * expected keys. Many expectations use partial matching, so they bind just the members they name.
 * The tests share no changing state and can run in any order.
 */
import { expect, test } from 'vitest';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { is_column_visible, project_field_value, resolve_descriptor_for_row } from './field-descriptor.ts';
import { clamp_family_widths, column_icon, field_family } from './field-families.ts';
import { field_group_path, group_fields } from './field-groups.ts';
import { field_editability } from './field-types.ts';
import { group_from_legacy_key, group_label, group_slug, normalize_group_path } from './group-paths.ts';
import { field, options, rows_of } from './sample-fields.ts';
import { stat_projection } from './stat.ts';
import {
  available_templates,
  default_chart_keys,
  default_pivot_key,
  pick_pivot_key,
  with_shown_keys,
} from './templates-and-pivots.ts';
import type { Row } from './types.ts';
import { value_chips } from './value-chips.ts';
import { DEFAULT_VIEW_CONFIG } from './view-config.ts';

const READ_ONLY = { editable: false, locked: false };
/**
 * A stub: the editability cases need an adder to be present, and never mount it.
 */
const adder = { monter: () => null };

// Each case gives a descriptor, whether a commit handler exists, and the members expected in the
// result. The last one shows that a restriction is reported even without a handler.
test.each([
  [field('text'), true, { editable: true }],
  [field('text'), false, READ_ONLY],
  [field('text_array', { ajoutRelation: adder }), false, { editable: true }],
  [field('record_ref'), true, READ_ONLY],
  [field('link', { readOnly: true }), true, READ_ONLY],
  [field('link'), true, { kind: 'computed', reason: 'Champ calculé — piloté par le traitement, non modifiable.' }],
  [field('timestamp', { lockedReason: 'Figé' }), true, { locked: true, reason: 'Figé' }],
  [field('enum', { editable: false }), false, { kind: 'restricted', reason: 'Champ verrouillé.' }],
])('editability of %j with a commit handler: %j', (descriptor, can_commit, expected) => {
  expect(field_editability(descriptor, can_commit)).toMatchObject(expected);
});

test('a descriptor is resolved for a row into a copy, and stays the same object when nothing depends on the row', () => {
  const lockable = field('text', { lockedFor: (row: Row) => (row.closed ? 'Clos' : null) });
  // `toBe` compares identity, so a needless copy would fail here although its content is equal.
  expect(resolve_descriptor_for_row(lockable, {})).toBe(lockable);
  expect(resolve_descriptor_for_row(lockable, { closed: true })).toMatchObject({
    editable: false,
    lockedReason: 'Clos',
  });
  // Guards against writing one row's lock into the descriptor that the other rows share.
  expect(lockable).not.toHaveProperty('editable');

  const chips = field('text_array', {
    chipsLimite: 9,
    chipsLimiteFor: (row: { limit: number | null }) => row.limit,
    ajoutRelation: adder,
    ajoutRelationFor: () => null,
  });
  // The limit given by the row replaces the fixed 9 even when it is unusable: 0, 2.5 and null
  // leave no limit at all, and 3 is kept.
  const limits = [0, 2.5, null, 3].map((limit) => resolve_descriptor_for_row(chips, { limit }).chipsLimite);
  expect(limits).toEqual([undefined, undefined, undefined, 3]);
  // A null from `ajoutRelationFor` removes the fixed adder for that row.
  expect(resolve_descriptor_for_row(chips, { limit: 1 })).not.toHaveProperty('ajoutRelation');
});

test('a conditional value shows only in rows that meet the condition, a sensitive one never', () => {
  const conditional = field('text', { condition: { attribut_code: 'forme', valeur: 'SA' } });
  // In order: the expected value, a list that contains it, a row flagged as already checked,
  // another value, and no value.
  const rows = [
    { forme: 'SA' },
    { forme: ['SAS', 'SA'] },
    { projection_conditions_verifiees: true },
    { forme: 'SAS' },
    {},
  ];
  // All rows get the same `v`, so a null can only come from the condition.
  expect(rows.map((row) => project_field_value(conditional, { ...row, v: 1 }))).toEqual([1, 1, 1, null, null]);
  expect(project_field_value(field('text', { sensible: true }), { v: 'IBAN' })).toBeNull();
});

// `non_masquable` outweighs the user's choice, and `hidden` outweighs both. `defaultHidden` gives
// way to an explicit true.
test.each([
  [{ non_masquable: true }, { v: false }, true],
  [{ hidden: true, non_masquable: true }, { v: true }, false],
  [{ defaultHidden: true }, {}, false],
  [{ defaultHidden: true }, { v: true }, true],
  [{}, { v: false }, false],
])('a column %j under the visibility %j is shown: %j', (members, visibility, shown) => {
  expect(is_column_visible(field('text', members), visibility)).toBe(shown);
});

test('templates and their starting fields follow from the visible fields', () => {
  const base = [field('text'), field('relation'), field('enum', { hidden: true })];
  const [date, number] = [field('date', { key: 'd' }), field('number', { key: 'n' })];
  // The `relation` field adds no template, since `graph` is not among those offered, and the
  // hidden `enum` does not bring its `kanban` or `bars`.
  expect(available_templates(base)).toEqual(['table']);
  expect(available_templates([...base, date])).toEqual(['table', 'calendar', 'timeline']);
  // A date field unlocks `line` in its type, yet the case above lacks it: the template appears
  // here, where a number can serve as measure.
  expect(available_templates([date, number])).toEqual(['table', 'calendar', 'timeline', 'line', 'stat']);
  // The number comes first in the list, so the horizontal axis is chosen by type and not by
  // position.
  expect(default_chart_keys([number, date], 'line')).toEqual({
    chartXKey: 'd',
    chartCategoryKey: null,
    chartMeasureKeys: ['n'],
  });

  const ranked = [
    field('text'),
    field('enum', { key: 'e' }),
    field('enum', { key: 'f' }),
    field('boolean', { key: 'b' }),
  ];
  // The boolean is preferred to both enums. Once `b` is excluded, the first enum is taken, and an
  // empty list gives null.
  expect([pick_pivot_key(ranked), pick_pivot_key(ranked, ['b']), pick_pivot_key([])]).toEqual(['b', 'e', null]);
  expect(default_pivot_key(base, 'kanban')).toBeNull();
  // A text field with declared options can serve as pivot too.
  expect(default_pivot_key([field('text', { enumValues: options({ a: 'A' }) })], 'kanban')).toBe('v');
});

test('a saved chart names the field that it was drawn by, and keeps those of other templates', () => {
  const fields = [field('enum', { key: 'state' }), field('text_array', { dynamicOptions: options({ a: 'A' }) })];
  // The bars take the `text_array` field `v` as category, although the pivot key names `state`;
  // both keys must survive side by side.
  const saved = with_shown_keys({ ...DEFAULT_VIEW_CONFIG, template: 'bars', pivotKey: 'state' }, fields);
  expect(saved).toMatchObject({ chartCategoryKey: 'v', pivotKey: 'state' });
  // The field `v` is gone from this list, and its saved key must still be kept.
  expect(with_shown_keys(saved, fields.slice(0, 1)).chartCategoryKey).toBe('v');
  const dates = [field('date', { cardinalite: 'multiple' })];
  expect(with_shown_keys({ ...DEFAULT_VIEW_CONFIG, template: 'calendar' }, dates).pivotKey).toBeNull();
});

test('a stat averages the readable numbers, and counts rows when its measure is no number', () => {
  const config = { statMeasureKey: 'v', statAggregate: 'avg' } as const;
  // Of the eight values only 2 and ' 4 ' are readable, so the average is (2 + 4) / 2 = 3. Reading
  // the empty text as 0 would give 2, and `true` as 1 would give about 2.33. `rowCount` still
  // covers all eight rows.
  const rows = rows_of(2, ' 4 ', '', null, 'x', '1,5', '0x10', true);
  expect(stat_projection(rows, [field('number')], config)).toMatchObject({ value: 3, aggregate: 'avg', rowCount: 8 });
  // Masked values leave nothing to average, and the result is null, not 0.
  expect(stat_projection(rows, [field('number', { sensible: true })], config).value).toBeNull();
  expect(stat_projection(rows, [field('text')], config)).toEqual({
    value: 8,
    aggregate: 'count',
    measure: null,
    rowCount: 8,
  });
});

// Each case gives the path as written, its normalized form, its label, and the slug of the
// normalized form. `constructor` checks that a lookup does not pick up a member that plain objects
// inherit.
test.each([
  ['Technique › IA', 'technical › ai', 'Technique › IA', 'technical-ai'],
  [' Prix ', 'price', 'Prix', 'price'],
  ['technical›Administration', 'technical › administration', 'Technique › Administration', 'technical-administration'],
  ['Pièces › Fichier', 'Pièces › file', 'Pièces › file', 'pieces-file'],
  ['constructor', 'constructor', 'constructor', 'constructor'],
  ['Technique', 'technical', 'Technique', 'technique'],
])('the group path %j', (path, normalized, label, slug) => {
  expect([normalize_group_path(path), group_label(path), group_slug(normalized)]).toEqual([normalized, label, slug]);
});

test('fields fall into the closed sections, and an improvised group is refused', () => {
  // `a` and `d` name the same place in two languages and must share a sub-group. `price` is a
  // Columns heading, so `b` follows its meta category to `technical › administration`, and `c`,
  // which has none, lands in `general`.
  const sections = group_fields([
    field('text', { key: 'a', group: 'technical › file' }),
    field('text', { key: 'b', group: 'price', metaCategory: 'admin' }),
    field('text', { key: 'c', group: 'price' }),
    field('text', { key: 'd', group: 'Technique › Fichier' }),
  ]);
  // A null title prints as `null` and keys are joined by commas. Sections without fields are
  // absent from the list.
  expect(
    sections.map(({ groupe, sousGroupes }) => [
      groupe,
      sousGroupes.map((sub) => `${sub.titre}:${sub.champs.map(({ key }) => key)}`),
    ]),
  ).toEqual([
    ['general', ['null:c']],
    ['technical', ['file:a,d', 'administration:b']],
  ]);
  expect(() => field_group_path(field('text', { group: 'divers › x' }))).toThrow('premier niveau « divers »');
  expect(() => group_from_legacy_key('x')).toThrow('clé de groupe inconnue « x »');
});

test('only list-like fields join a family, whose width stays within bounds', () => {
  // The last three are left out for different reasons: a type that cannot be merged, the `maitre`
  // flag, and an improvised group, which must give null here and not throw.
  const fields = [
    field('statut', { group: 'processes' }),
    field('text_array', { metaCategory: 'classification' }),
    field('text', { group: 'processes' }),
    field('enum', { group: 'classification', maitre: true }),
    field('enum', { group: 'divers', metaCategory: 'classification' }),
  ];
  expect(fields.map(field_family)).toEqual(['processes', 'classification', null, null, null]);
  expect(fields.slice(0, 3).map(column_icon)).toEqual([Icon.Play, Icon.Layers, Icon.Text]);
  // 90 is within bounds, but no field belongs to `relations`, so that width disappears.
  expect(clamp_family_widths({ processes: 10000, classification: 12, relations: 90 }, fields)).toEqual({
    processes: 2000,
    classification: 40,
  });
});

test('each value gives a chip, and a repeated value takes the next matching option', () => {
  const provenance = { detail: 'Proposé' };
  // Both options have the value `Durand`; the key and the prefix tell them apart.
  const parties = field('text_array', {
    dynamicOptions: ['client', 'adverse'].map((key) => ({ value: 'Durand', label: 'Durand', key, prefixe: key })),
    provenance_valeurs: { Durand: provenance },
  });
  // The blank, null and object entries give no chip. The second `Durand` takes the second option,
  // and `constructor` must find neither an option nor an inherited provenance.
  expect(value_chips(parties, ['Durand', ' ', null, {}, 'Durand', 'constructor'])).toEqual([
    { key: 'v:client', label: 'Durand', prefixe: 'client', provenance },
    { key: 'v:adverse', label: 'Durand', prefixe: 'adverse', provenance },
    { label: 'constructor' },
  ]);
  // A bare string is not split or wrapped into a list.
  expect(value_chips(parties, 'Durand')).toEqual([]);

  const level = field('enum', { icon: Icon.Tag, enumValues: [{ value: '1', label: 'Haut', tone: 'error' }] });
  const origin = { srLabel: 'Valeur :', title: 'Valeur', origine: 'v', origineLabel: 'Valeur', iconOrigine: Icon.Tag };
  // The number 1 matches the option whose value is the text `1`. The unmatched 2 shows its own
  // text with the field's icon.
  expect(value_chips(level, [1, 2], { inclureOrigine: true })).toEqual([
    { ...origin, label: 'Haut', tone: 'error', icon: null },
    { ...origin, label: '2', icon: Icon.Tag },
  ]);
});
