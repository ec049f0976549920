/*
 * Runs the three editors of ranked criteria in a real browser page and checks the lists that they
 * hand back. Each test renders an editor through render_controlled, acts on it by accessible name,
 * then compares state.value with the expected list. The steps of a test build on one another, so a
 * step moved or removed changes what the later expectations should be. The announced texts are
 * compared as whole lists, which also proves that moves without effect stay silent.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { choose, drag, render_controlled } from '#e2e/component/controlled.tsx';
import { button } from '#e2e/component/find-elements.ts';
import type { ColorRule, FieldDescriptor, GroupSpec, SortSpec } from '../model/types.ts';
import { ColorRulesBuilder } from './color-rules-builder.tsx';
import { GroupingEditor } from './grouping-editor.tsx';
import { SortEditor } from './sort-editor.tsx';

/**
 * The order matters: a new line takes the first unused field, so fee comes before due. Number,
 * date and text are each there once, because the defaults depend on the type.
 */
const FIELDS: FieldDescriptor[] = [
  { key: 'fee', label: 'Honoraires', type: 'number' },
  { key: 'due', label: 'Échéance', type: 'date' },
  { key: 'title', label: 'Titre', type: 'text' },
];

test('sorts take unused fields, start dates with the most recent, and move by keyboard and pointer', async () => {
  // No candidate has the key "gone", so the first addition drops this sort and the list starts
  // again from fee.
  const state = await render_controlled<SortSpec[]>([{ key: 'gone', desc: true }], (sorts, change) => (
    <SortEditor candidates={FIELDS} sorts={sorts} onSortsChange={change} />
  ));
  // Writes the list as one string with a minus before descending keys, so that fee ascending then
  // due descending reads "fee -due".
  const order = () => state.value.map(({ key, desc }) => (desc ? `-${key}` : key)).join(' ');
  await button('Ajouter un tri').click();
  await button('Ajouter un tri').click();
  expect(order()).toBe('fee -due');
  // Choosing another field replaces the whole sort: due descending becomes title ascending. This
  // frees due for the next addition, which puts it last.
  await choose(button('Champ : Échéance'), /^Titre/);
  await expect.element(button('Champ : Titre')).toHaveFocus();
  await button('Ajouter un tri').click();
  expect(order()).toBe('fee title -due');
  // With three fields in use none is free, so the button goes away.
  await expect.element(button('Ajouter un tri')).not.toBeInTheDocument();

  const grip = button(/^Réordonner le tri par Honoraires/).element();
  grip.focus();
  // The first key press has no effect, since the line is already at the top. The other two bring
  // it to positions 2 and 3.
  await userEvent.keyboard('{ArrowUp}{ArrowDown}{ArrowDown}');
  expect(order()).toBe('title -due fee');
  // Dropping the last line on the lower part of the one above it leaves it in position 3, so this
  // drag adds no announcement. The next one takes it to position 1.
  await drag(grip, button('Champ : Échéance').element(), 0.8);
  await drag(grip, button('Champ : Titre').element(), 0.2);
  expect(order()).toBe('fee title -due');
  expect(state.announced).toEqual([2, 3, 1].map((at) => `Tri par Honoraires déplacé en position ${at} sur 3`));
});

test('a grouping keeps an interval only where one applies', async () => {
  const rules: GroupSpec[] = [
    { key: 'due', grain: 'custom', interval: 14 },
    { key: 'fee', grain: 'month', interval: null },
  ];
  const state = await render_controlled(rules, (value, change) => (
    <GroupingEditor candidates={FIELDS} groupRules={value} onGroupRulesChange={change} template="gallery" />
  ));
  await choose(button(/^Grain de date/), 'Semaine');
  // The 14 belonged to the custom grain, so choosing a week has to clear it to null.
  expect(state.value[0]).toEqual({ key: 'due', grain: 'week', interval: null });
  const size = page.getByRole('spinbutton');
  // 0 is below the minimum of 1 and gives null, the default interval, while 2.9 is rounded down to
  // 2.
  await size.fill('0');
  expect(state.value[1]?.interval).toBeNull();
  await size.fill('2.9');
  expect(state.value[1]?.interval).toBe(2);
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(size).toHaveValue('3');
  // Here the dot groups thousands, unlike the one in 2.9. The text is left as typed until the
  // field loses the focus, and then shows 3000.
  await size.fill('3.000');
  expect(state.value[1]?.interval).toBe(3000);
  await userEvent.tab();
  await expect.element(size).toHaveValue('3000');
  await expect.element(button(/^Ajouter/)).not.toBeInTheDocument();
});

test('a colour rule keeps its colour when its field changes, and choosing a tone clears the custom colour', async () => {
  const state = await render_controlled<ColorRule[]>([], (rules, change) => (
    <ColorRulesBuilder candidates={FIELDS} colorRules={rules} onColorRulesChange={change} />
  ));
  await button('Ajouter une règle').click();
  expect(state.value).toEqual([{ fieldKey: 'fee', op: 'eq', value: 0, tone: 'warning', scope: 'cell' }]);
  await choose(button(/^Peinture/), 'Bleu');
  await choose(button(/^Peinture/), 'La ligne entière');
  await choose(button(/^Champ/), 'Titre');
  const rule = { fieldKey: 'title', op: 'is', value: '', scope: 'row' };
  // The new field brings its own operator and an empty value, since "eq 0" has no meaning for a
  // text, but the colour and the scope are kept.
  expect(state.value).toEqual([{ ...rule, tone: 'warning', color: 'serie-1' }]);

  await button(/^Peinture/).click();
  await page.getByLabelText('Couleur personnalisée').fill('#1a2b3c');
  await userEvent.keyboard('{Escape}');
  await expect.element(button(/^Peinture/)).toHaveTextContent('Personnalisée (#1A2B3C) · ligne');
  await choose(button(/^Peinture/), 'Erreur (rouge)');
  // toStrictEqual, unlike toEqual, also fails on a key that is present but undefined, so this
  // proves that color was removed.
  expect(state.value).toStrictEqual([{ ...rule, tone: 'error' }]);
});

test('identical-looking rules keep their own line through removal, addition and moves', async () => {
  // The rules differ in their value alone, so they cannot be told apart by field, operator or
  // tone.
  const rules = [1, 2, 3].map((value): ColorRule => ({ fieldKey: 'fee', op: 'eq', value, tone: 'info' }));
  const state = await render_controlled(rules, (value, change) => (
    <ColorRulesBuilder candidates={FIELDS} colorRules={value} onColorRulesChange={change} />
  ));
  await button('Retirer la règle 2').click();
  await button('Ajouter une règle').click();
  button(/règle 3 sur 3/)
    .element()
    .focus();
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}');
  // After the removal and the addition the values are 1, 3, 0. Two moves up give 1, 0, 3 and then
  // 0, 1, 3; the third has no effect.
  expect(state.value.map(({ value }) => value)).toEqual([0, 1, 3]);
  const lines = [...document.querySelectorAll<HTMLElement>('[data-color-key]')];
  // The lines began as 0, 1 and 2. The added one gets 3 rather than the freed 1, so a key is not
  // reused for another line.
  expect(lines.map((line) => line.dataset.colorKey)).toEqual(['3', '0', '2']);
  expect(state.announced).toEqual([2, 1].map((at) => `Règle de couleur déplacée en position ${at} sur 3`));
});
